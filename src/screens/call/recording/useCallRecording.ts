import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
import type { AnyCall, Call, CallState } from '../../../nuvrartc/types';
import type { CallScreenProps } from '../CallScreenProps';
import { RecordingDesk, type RecordingView } from './RecordingDesk';

export type RecordingControl = RecordingView & Pick<RecordingDesk, 'agree' | 'decline' | 'toggle'>;

/** A recording goes on while the user reads a chat: the next screen of the call shows it again. */
const ofCall = new WeakMap<AnyCall, RecordingDesk>();

export function useCallRecording(
  props: CallScreenProps,
  state: CallState | null,
  cancelCountdown: () => void,
): RecordingControl {
  const { call, callUUID, recordsCalls } = props;
  const [desk] = useState(() => (call && ofCall.get(call)) ?? new RecordingDesk());
  const ofContact = props.callContact?.localProperties?.enableAudioRecording;
  const follow = useEffectEvent(() => desk.follow({ ...props, state, cancelCountdown }));
  useEffect(() => follow(), [callUUID, ofContact, recordsCalls, state]);
  useEffect(() => {
    if (!call || ofCall.get(call) === desk) return;
    ofCall.set(call, desk);
    call.on('stateChanged', (_before, state) => desk.hear({ call, state }));
  }, [call, desk]);
  const view = useSyncExternalStore(desk.subscribe, desk.read);
  const { agree, decline, toggle } = desk;
  return { ...view, agree, decline, toggle };
}

/** Over a picture nothing shows that a recording runs, so it ends there, and is kept. */
export function useNoRecording(call: Call | null): void {
  useEffect(() => {
    endRecording(call);
    if (call) ofCall.delete(call);
  }, [call]);
}

/** Also while no screen of the call is there. */
export function tellRecording(call: AnyCall | null, wish: Parameters<RecordingDesk['hearWish']>[0]): void {
  if (call) ofCall.get(call)?.hearWish(wish);
}

export function endRecording(call: AnyCall | null): void {
  if (call) ofCall.get(call)?.stop();
}
