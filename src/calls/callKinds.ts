import type { AnyCall, Call, ConferenceCall } from '../nuvrartc/types';

/** Only a conference keeps a list of participants. */
export const isConferenceCall = (call: AnyCall): call is ConferenceCall => '_participants' in call;
export const isTwoPersonCall = (call: AnyCall): call is Call => !isConferenceCall(call);

/** The camera may be there and turned off: then the others see nothing. */
export const showsCamera = (call: AnyCall): boolean =>
  Boolean(
    call
      .getLocalStreams()[0]
      ?.getVideoTracks()
      .some(({ enabled }) => enabled),
  );

/** The user has muted the microphone. */
export const isSilent = (call: AnyCall): boolean => call.getLocalStreams()[0]?.getAudioTracks()[0]?.enabled === false;

export const sendsVideo = (call: AnyCall): boolean => Boolean(call.getLocalStreams()[0]?.getVideoTracks().length);

/** It began with a picture, or has got one. */
export const isVideoCall = (call: AnyCall): boolean => Boolean(call.mediaTypes?.video) || sendsVideo(call);
