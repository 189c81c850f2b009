import { type ReactElement, useSyncExternalStore } from 'react';
import { CallRecordingDisclosureModal } from '../../calls/history/CallRecordingDisclosureModal';
import type { RoomScreen } from './RoomScreen';
import { recordingOf } from './useRecording';

export function RecordingConsent(screen: RoomScreen): ReactElement {
  const recording = recordingOf(screen);
  const phase = useSyncExternalStore(recording.subscribe, recording.read);
  return (
    <CallRecordingDisclosureModal
      kind="conference"
      show={phase === 'asking'}
      onContinue={() => void recording.agree()}
      onCancel={recording.decline}
    />
  );
}
