import { type ReactElement, useEffect, useSyncExternalStore } from 'react';
import { CallRecordingDisclosureModal } from '../../calls/history/CallRecordingDisclosureModal';
import type { RoomScreen } from './RoomScreen';
import { recordingOf } from './useRecording';

/** Lives as long as the screen: with it, its recording ends and is kept. */
export function RecordingConsent(screen: RoomScreen): ReactElement {
  const recording = recordingOf(screen);
  const phase = useSyncExternalStore(recording.subscribe, recording.read);
  useEffect(() => () => void recording.stop(), [recording]);
  return (
    <CallRecordingDisclosureModal
      kind="conference"
      show={phase === 'asking'}
      onContinue={() => void recording.agree()}
      onCancel={recording.decline}
    />
  );
}
