import { useSyncExternalStore } from 'react';
import { CallRecorder } from '../call/recording/CallRecorder';
import { RoomRecording } from './RoomRecording';
import type { RoomScreen } from './RoomScreen';
import type { Stage } from './Stage';

/** Header and dialogs of one screen have one recording. */
const ofScreen = new WeakMap<Stage, RoomRecording>();

export function recordingOf({ stage, visit }: Pick<RoomScreen, 'stage' | 'visit'>): RoomRecording {
  const recording = ofScreen.get(stage) ?? new RoomRecording(visit);
  ofScreen.set(stage, recording);
  return recording;
}

/** Null where nothing can be recorded. */
export function useRecording(screen: RoomScreen): { isRunning: boolean; toggle(): void } | null {
  const recording = recordingOf(screen);
  const phase = useSyncExternalStore(recording.subscribe, recording.read);
  return CallRecorder.conferenceAvailable() ? { isRunning: phase === 'recording', toggle: recording.toggle } : null;
}
