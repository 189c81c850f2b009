/*
 * Draws both directions of a call's media as lines of text for the log. uplink and downlink each
 * judge their direction and say where it breaks off, and buildMediaPlane places that mark in the
 * drawing and repeats the finding in words. Nothing is kept between calls.
 */
import { isConnected, isSecured } from './mediaFault';
import type { MediaState } from './mediaState';

interface Way {
  text: string;
  /** Where it breaks off; null where nothing does. */
  broken: string | null;
}

function uplink(state: MediaState): Way {
  // Packets are looked at first: once any have gone out, the direction counts as OK even if the
  // connection has dropped since. The later checks explain a zero.
  if (state.packetsSent > 0) return { text: `OK — ${state.packetsSent} pkts into the gateway`, broken: null };
  if (!isConnected(state)) return { text: 'BROKEN: no ICE path me→Janus', broken: 'me⇢Janus' };
  if (!isSecured(state))
    return { text: 'BROKEN: DTLS/SRTP to Janus incomplete (gateway has no keys)', broken: 'Janus' };
  return { text: 'BROKEN at me: emitting 0 RTP (capture / mic mute / transceiver)', broken: 'me' };
}

function downlink(state: MediaState, seconds: number, isEarly: boolean): Way {
  if (state.packetsReceived > 0) return { text: `OK — ${state.packetsReceived} pkts from the gateway`, broken: null };
  if (!isConnected(state)) return { text: 'BROKEN: no ICE path Janus→me', broken: 'Janus⇢me' };
  if (!isSecured(state)) return { text: 'BROKEN: DTLS/SRTP to Janus incomplete', broken: 'Janus⇢me' };
  // Early in a call silence is no fault yet, so broken stays null and no cross is drawn.
  if (isEarly) return { text: `pending — no RTP yet (call only ${seconds}s old)`, broken: null };
  return {
    text: 'BROKEN upstream of me: 0 RTP returned (Janus / Pellax / far leg not relaying)',
    broken: 'upstream',
  };
}

/** The way of the media through the server, drawn for the log. */
export function buildMediaPlane(state: MediaState, callId: string, age: number, isEarly: boolean): string[] {
  const seconds = Math.round(age / 1000);
  const [up, down] = [uplink(state), downlink(state, seconds, isEarly)];
  const sent = `▲ sent=${state.packetsSent}p ─▶`;
  const whole = 'Janus ─▶ Pellax ─▶ Janus ─▶ 📱peer';
  // A break at "me" puts the cross before the arrow, as nothing leaves the phone. Any other break
  // puts it after the arrow with its name, so "Janus" gives "✗Janus ─ Pellax ─ Janus ─ 📱peer".
  const upPath =
    up.broken === 'me'
      ? `📱me ✗${sent} ${whole}`
      : `📱me ${sent} ${up.broken ? `✗${up.broken} ─ Pellax ─ Janus ─ 📱peer` : whole}`;
  // The cross stands in the same place for every break on the way back; the last line's text tells
  // them apart.
  const downPath = `📱me ${down.broken ? '◀─✗ ' : ''}▼ recv=${state.packetsReceived}p ◀─ Janus ◀─ Pellax ◀─ Janus ◀─ 📱peer`;
  const { dtlsState, iceState, pairState, rttMs, srtpCipher } = state;
  return [
    `media-plane callid=${callId} age=${seconds}s  (▲ me→peer  ▼ peer→me)`,
    `  ${upPath}`,
    `  ${downPath}`,
    `  transport: ice=${pairState}/${iceState} dtls=${dtlsState}${srtpCipher ? '(srtp)' : ''} rtt=${rttMs}ms`,
    `  ▲ me→peer : ${up.text}`,
    `  ▼ peer→me : ${down.text}`,
  ];
}
