import type { AnyCall, Call, ConferenceCall } from '../nuvrartc/types';

/** Only a conference keeps a list of participants. */
export const isConferenceCall = (call: AnyCall): call is ConferenceCall => '_participants' in call;
export const isTwoPersonCall = (call: AnyCall): call is Call => !isConferenceCall(call);

export const sendsVideo = (call: AnyCall): boolean => Boolean(call.getLocalStreams()[0]?.getVideoTracks().length);

/** The camera may be there and turned off: then the others see nothing. */
export const showsCamera = (call: AnyCall): boolean => call.gate.lets.video && sendsVideo(call);

/** Whoever is not heard or seen in a call isn't in the one, or in the room, in which it goes on. */
export const asIn = (call: AnyCall): { muted: boolean; cameraOff: boolean } => ({
  muted: !call.gate.lets.audio,
  cameraOff: !showsCamera(call),
});

/** It began with a picture, or has got one. */
export const isVideoCall = (call: AnyCall): boolean => Boolean(call.mediaTypes?.video) || sendsVideo(call);
