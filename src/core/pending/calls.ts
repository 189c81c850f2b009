import type { JournalEntry, Message } from '../../nuvrartc/types';
import { answers, resolves, standIns } from './standIn';

/** Recordings of calls. */
export const pendingCalls = standIns({
  _purgeStaleRecordingTempFiles: resolves<() => Promise<void>>(),
  saveCallRecording: resolves<(recording: Record<string, unknown>) => Promise<void>>(),
  placeCallRecording: resolves<(record: Record<string, unknown>) => Promise<void>>(),
  _looksLikeCallRecording: answers<(metadata: unknown) => boolean>(false),
  _rerouteCallRecording: answers<(message: Message | JournalEntry, body?: string | null) => string | null>(null),
});
