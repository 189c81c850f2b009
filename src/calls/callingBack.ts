import type { Nuvra } from '../core/Nuvra';
import { timestampedLog } from '../foundation/log';
import type { AnyCall, Call } from '../nuvrartc/types';
import { callEndReasons } from '../platform/callScreen';
import { isTwoPersonCall } from './callKinds';
import type { OutgoingCallOptions } from './outgoingMedia';

/** Telephone numbers are seldom dialled as they call. */
export const isSameCaller = (root: Nuvra, one: string, other: string): boolean =>
  root._abStoredUri(one) === root._abStoredUri(other);

/** Somebody waits for an answer, whether or not the phone rings: in silence, or for longer than it does. */
export function findCallFrom(root: Nuvra, address: string): Call | null {
  const { _calls, _cancelledCalls, _rejectedCalls } = root.callKeeper!;
  const isTheirs = (call: AnyCall): call is Call =>
    isTwoPersonCall(call) &&
    call.state === 'incoming' &&
    isSameCaller(root, call.remoteIdentity.uri, address) &&
    !_cancelledCalls.has(call.id) &&
    !_rejectedCalls.has(call.id);
  return [..._calls.values()].find(isTheirs) ?? null;
}

/** Whoever calls somebody who calls them would only hear it ring: the call that is there already is enough. */
export async function answerInstead(root: Nuvra, call: Call, media: OutgoingCallOptions): Promise<void> {
  const { id } = call;
  timestampedLog('[call]', id, 'is answered: its caller was to be called');
  const { callUUID, muted = false, video } = media;
  if (callUUID) root.callKeeper!.endCall(callUUID, callEndReasons.failed); // the phone's dialler may show it already
  const recording = root._recordingAnswers.get(callUUID ?? '');
  if (recording) root._recordingAnswers.set(id, recording);
  root.callKeeper!.reopenCall(id);
  root.outgoingMedia = { ...media, callUUID: id };
  root.toggleMute(id, muted);
  root._lastAcceptPress = null; // this is another one
  offerPicture(root, call, media);
  await root.callKeepAcceptCall(id, { audio: true, video });
}

/** Whoever wanted a call with a picture, and gets one with sound alone, is asked whether to add theirs. */
export function offerPicture(root: Nuvra, call: Call, { cameraOff = false, video }: OutgoingCallOptions): void {
  if (!video || cameraOff || call.mediaTypes?.video) return;
  call.on('stateChanged', (_, state) => {
    const { _callOfTwo } = root;
    if (state === 'established' && _callOfTwo?.isInSight) void _callOfTwo.pictures.openPreview();
  });
}
