import type { Nuvra } from '../core/Nuvra';
import { timestampedLog } from '../foundation/log';
import type { AnyCall, Call } from '../nuvrartc/types';
import { callEndReasons } from '../platform/callScreen';
import { isTwoPersonCall } from './callKinds';
import type { OutgoingCallOptions } from './outgoingMedia';

/** Somebody waits for an answer, whether or not the phone rings: in silence, or for longer than it does. */
export function findCallFrom({ callKeeper }: Nuvra, address: string): Call | null {
  const { _calls, _cancelledCalls, _rejectedCalls } = callKeeper!;
  const isTheirs = (call: AnyCall): call is Call =>
    isTwoPersonCall(call) &&
    call.state === 'incoming' &&
    call.remoteIdentity.uri.toLowerCase() === address.toLowerCase() &&
    !_cancelledCalls.has(call.id) &&
    !_rejectedCalls.has(call.id);
  return [..._calls.values()].find(isTheirs) ?? null;
}

/** Whoever calls somebody who calls them would only hear it ring: the call that is there already is enough. */
export async function answerInstead(root: Nuvra, { id }: Call, media: OutgoingCallOptions): Promise<void> {
  timestampedLog('[call]', id, 'is answered: its caller was to be called');
  const { callUUID, muted = false, video } = media;
  if (callUUID) root.callKeeper!.endCall(callUUID, callEndReasons.failed); // the phone's dialler may show it already
  const recording = root._recordingAnswers.get(callUUID ?? '');
  if (recording) root._recordingAnswers.set(id, recording);
  root.callKeeper!.reopenCall(id);
  root.outgoingMedia = { ...media, callUUID: id };
  root.setState({ muted });
  root._lastAcceptPress = null; // this is another one
  await root.callKeepAcceptCall(id, { audio: true, video });
}
