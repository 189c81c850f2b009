import type { Call } from '../../nuvrartc/types';
import { negotiatedCodecs } from './negotiatedCodecs';
import { findRemoteUserAgent } from './remoteUserAgent';

/** For the call's record: with what both sides talk. A picture may join later. */
export function noteCodecs(call: Call): void {
  const descriptions = [call._pc?.remoteDescription, call._pc?.localDescription];
  const answer = descriptions.find((description) => description?.type === 'answer');
  if (answer) call._cdrCodecs = { ...call._cdrCodecs, ...negotiatedCodecs(answer.sdp) };
}

/** For the call's record, and for whoever wants to know what the other side talks with. */
export function noteUserAgent(call: Call): void {
  const isOutgoing = call.direction === 'outgoing';
  const answer = call._answerSdp ?? call._pc?.remoteDescription?.sdp;
  const found = findRemoteUserAgent({
    headers: isOutgoing ? call._acceptedHeaders : call.headers,
    descriptions: isOutgoing ? [answer, call._incomingSdp] : [call._incomingSdp, answer],
  });
  if (found) call._cdrRemoteUserAgent = found;
}
