import type { AnyCall, Call, ConferenceCall } from '../nuvrartc/types';

/** Only a conference keeps a list of participants. */
export const isConferenceCall = (call: AnyCall): call is ConferenceCall => '_participants' in call;
export const isTwoPersonCall = (call: AnyCall): call is Call => !isConferenceCall(call);

export const sendsVideo = (call: AnyCall): boolean => Boolean(call.getLocalStreams()[0]?.getVideoTracks().length);
