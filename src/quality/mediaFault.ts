/*
 * Turns one reading of a call's connection into a verdict with a domain and a readable reason.
 * classifyMediaFault is pure and asks its questions in a fixed order: sound both ways, connection,
 * keys, then which direction is short. StallWatch adds memory: it classifies each reading first,
 * then compares the packet totals with those of the reading before, so one instance belongs to one
 * call and needs its readings in time order.
 */
import type { MediaState } from './mediaState';

export interface MediaVerdict {
  domain: 'OK' | 'ENDED' | 'ICE' | 'SERVER' | 'LOCAL' | 'DOWNLINK-STALLED';
  reason: string;
}

const FLOWING_PACKETS = 16;
const FLOWING_SHARE = 0.2;

export const isConnected = ({ iceState, pairState }: MediaState): boolean =>
  pairState === 'succeeded' || iceState === 'connected' || iceState === 'completed';
export const isSecured = ({ dtlsState, srtpCipher }: MediaState): boolean =>
  dtlsState === 'connected' || srtpCipher !== null;

/** Where the media of a call stop, as far as this phone can tell. */
export function classifyMediaFault(state: MediaState): MediaVerdict {
  const { audioReceived, audioSent, dtlsState, iceState, packetsReceived, packetsSent } = state;
  const most = Math.max(audioSent, audioReceived);
  // Both bounds must hold: with 1000 sent and 150 received the share asks for 200, so receiving
  // doesn't flow; with 15 each way the floor of 16 fails both.
  const flows = (packets: number): boolean => packets >= FLOWING_PACKETS && packets >= FLOWING_SHARE * most;
  if (flows(audioSent) && flows(audioReceived)) return { domain: 'OK', reason: 'media flowing both ways' };
  // A lost connection counts as an ended call once a single packet has gone either way; otherwise
  // it never came up.
  if (!isConnected(state))
    return packetsSent + packetsReceived > 0
      ? {
          domain: 'ENDED',
          reason: `call ended (ICE ${iceState}) — media had flowed (sent=${packetsSent} recv=${packetsReceived})`,
        }
      : { domain: 'ICE', reason: 'no connected candidate pair to the gateway' };
  if (!isSecured(state))
    return {
      domain: 'SERVER',
      reason: `DTLS/SRTP to gateway not established (dtls=${dtlsState}) — gateway has no keys to relay`,
    };
  if (!flows(audioSent))
    return {
      domain: 'LOCAL',
      reason: `we are emitting ${packetsSent} RTP packets — local capture/encode/transceiver`,
    };
  return {
    domain: 'SERVER',
    reason: `ONE-WAY: we sent ${packetsSent} pkts but received only ${packetsReceived} — nothing meaningful coming back (gateway/peer not relaying)`,
  };
}

const STALLED_AFTER = 2;

/** Notices when the other side falls silent in the middle of a call. */
export class StallWatch {
  private received = 0;
  private sent = 0;
  private stalls = 0;
  private grewAt = 0;

  /** `age`: of the call, in milliseconds. */
  judge(state: MediaState, age: number, isEarly: boolean): MediaVerdict {
    const verdict = classifyMediaFault(state);
    const { packetsReceived, packetsSent } = state;
    // Growth clears the count. Without growth, a look counts only if sending went on and something
    // had arrived before, so a call silent from the start is no stall.
    if (packetsReceived > this.received) {
      this.stalls = 0;
      this.grewAt = age;
    } else if (!isEarly && packetsSent > this.sent && packetsReceived > 0) this.stalls += 1;
    this.received = packetsReceived;
    this.sent = packetsSent;
    // ENDED, ICE and LOCAL already name a nearer cause and are kept.
    if (this.stalls < STALLED_AFTER || (verdict.domain !== 'OK' && verdict.domain !== 'SERVER')) return verdict;
    return {
      domain: 'DOWNLINK-STALLED',
      reason: `receive STOPPED ~${Math.round(this.grewAt / 1000)}s in — recv frozen at ${packetsReceived} pkts while still sending ${packetsSent} (far side or a relay stopped, or our downlink path dropped)`,
    };
  }
}
