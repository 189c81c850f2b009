import { isPhoneNumber, normalizeAnonymousUri } from '../../foundation/addresses';
import { atDomain, userPart } from '../../foundation/addressParts';
import type { AnyCall } from '../../nuvrartc/types';
import { isConferenceCall, isTwoPersonCall, isVideoCall } from '../callKinds';
import { anonymousLabel, callDuration, callNote } from '../callTexts';
import type { CallEnd } from '../endReasons';

/** What is left of a call. */
export interface CallRecord {
  callUUID: string;
  /** The same on both phones; null for a conference. */
  callId: string | null;
  /** The other side. */
  uri: string;
  direction: 'incoming' | 'outgoing';
  media: 'audio' | 'video';
  startTime: Date | null;
  /** Null for a call that nobody has answered. */
  seconds: number | null;
  wasEstablished: boolean;
  /** Why it has ended, as the user reads it. */
  reason: string;
  needsPayment: boolean;
  /** From a room, by somebody there. */
  wasRemoved: boolean;
  /** Under what it counts as missed; null when it does not. */
  missedAs: string | null;
  /** What stands in the chat. */
  note: string;
  call: AnyCall;
}

interface Ending {
  before: string | null;
  reason: string | undefined;
  end: CallEnd;
  startTime: Date | null;
  wasDeclined(id: string): boolean;
}

export function recordOfCall(call: AnyCall, ending: Ending, now = new Date()): CallRecord {
  const { before, end, reason, startTime, wasDeclined } = ending;
  const seconds = startTime && Math.floor((now.getTime() - startTime.getTime()) / 1000);
  const callId = isTwoPersonCall(call) ? call._callId : null;
  const isMissed =
    call.direction === 'incoming' &&
    !isConferenceCall(call) &&
    before !== 'accepted' &&
    before !== 'established' &&
    // Another device of the user has answered.
    !reason?.includes('200') &&
    !wasDeclined(call.id) &&
    !(callId && wasDeclined(callId));
  const wasRemoved = reason === 'kicked';
  const record = {
    callUUID: call.id,
    callId,
    uri: peerAddress(call.remoteIdentity.uri),
    direction: call.direction,
    media: isVideoCall(call) ? ('video' as const) : ('audio' as const),
    startTime,
    seconds,
    wasEstablished: before === 'established' || startTime !== null,
    reason: seconds === null || wasRemoved ? end.text : `Call ended after ${callDuration(seconds)}`,
    wasRemoved,
    needsPayment: seconds === null && end.text.includes('Payment required'),
    missedAs: isMissed ? callId || call.id : null,
    call,
  };
  return { ...record, note: callNote({ ...record, anonymous: anonymousLabel(call.remoteIdentity) }, now) };
}

/** Numbers are kept in one form, whichever way the call came. */
function peerAddress(uri: string): string {
  const address = normalizeAnonymousUri(uri.toLowerCase());
  const user = userPart(address);
  return user.startsWith('00') && isPhoneNumber(address) ? `+${user.slice(2)}${atDomain(address)}` : address;
}
