import { useSyncExternalStore } from 'react';
import type { RoomVisit } from '../../conference/visit/RoomVisit';
import { CallRecorder } from '../call/recording/CallRecorder';
import { RoomRecording } from './RoomRecording';
import type { RoomScreen } from './RoomScreen';

/** It goes on while the user invites somebody, or looks at something else. */
const ofVisit = new WeakMap<RoomVisit, RoomRecording>();

export function recordingOf({ visit }: Pick<RoomScreen, 'visit'>): RoomRecording {
  const recording = ofVisit.get(visit) ?? new RoomRecording(visit);
  ofVisit.set(visit, recording);
  return recording;
}

/** Null where nothing can be recorded. */
export function useRecording(screen: RoomScreen): { isRunning: boolean; toggle(): void } | null {
  const recording = recordingOf(screen);
  const phase = useSyncExternalStore(recording.subscribe, recording.read);
  return CallRecorder.conferenceAvailable() ? { isRunning: phase === 'recording', toggle: recording.toggle } : null;
}
