import type { AnyCall, Call, JournalEntry, Message } from '../../nuvrartc/types';
import { answers, resolves, standIns } from './standIn';

/** What calls leave behind, and how they come by push. */
export const pendingCalls = standIns({
  _isPushAcceptGateActive: answers<() => boolean>(false),
  anyContactHasAutoAnswer: answers<() => void>(),
  autoAnsweredEventHandler: answers<(event: { callUUID: string }) => void>(),
  /** Turns the camera's question off for a call that nobody has picked up. */
  _isAutoAnsweredCall: answers<(call: Call | null) => boolean>(false),
  _isCaregiverCall: answers<(call: Call | null) => boolean>(false),
  cancelIncomingCall: answers<(callUUID: string) => void>(),
  getLastCallEvent: resolves<() => Promise<void>>(),
  incomingCallFromPush:
    resolves<
      (callUUID: string, caller: string, name: string, media: 'audio' | 'video', flag: boolean) => Promise<void>
    >(),
  /** True for a call that has been refused: the caller is blocked, or the user is busy. */
  autoRejectIncomingCall: answers<(callUUID: string, caller: string, room?: string) => boolean>(false),
  missedCall: answers<(data: { originator: { uri: string; displayName: string } }) => void>(),
  /** Android leaves it to the app to show a call that rings. */
  showAlertPanel: answers<(call: AnyCall, origin: string) => void>(),
  toggleAutoAnswerMode: answers<() => void>(),

  _purgeStaleRecordingTempFiles: resolves<() => Promise<void>>(),
  saveCallRecording: resolves<(recording: Record<string, unknown>) => Promise<void>>(),
  placeCallRecording: resolves<(record: Record<string, unknown>) => Promise<void>>(),
  _looksLikeCallRecording: answers<(metadata: unknown) => boolean>(false),
  _rerouteCallRecording: answers<(message: Message | JournalEntry, body?: string | null) => string | null>(null),
});
