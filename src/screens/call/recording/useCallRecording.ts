import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
import type { CallState } from '../../../nuvrartc/types';
import type { CallScreenProps } from '../CallScreenProps';
import { RecordingDesk, type RecordingView } from './RecordingDesk';

export type RecordingControl = RecordingView & Pick<RecordingDesk, 'agree' | 'decline' | 'toggle'>;

/** For as long as the screen is there: a recording ends with it, and is kept. */
export function useCallRecording(
  props: CallScreenProps,
  state: CallState | null,
  cancelCountdown: () => void,
): RecordingControl {
  const [desk] = useState(() => new RecordingDesk());
  const { callUUID, recordsCalls } = props;
  const ofContact = props.callContact?.localProperties?.enableAudioRecording;
  const follow = useEffectEvent(() => desk.follow({ ...props, state, cancelCountdown }));
  useEffect(() => follow(), [callUUID, ofContact, recordsCalls, state]);
  useEffect(() => () => desk.leave(), [desk]);
  const view = useSyncExternalStore(desk.subscribe, desk.read);
  const { agree, decline, toggle } = desk;
  return { ...view, agree, decline, toggle };
}
