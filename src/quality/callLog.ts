/*
 * Logs what a call has negotiated. The first request marks the call, then the local description
 * yields the proposed audio codecs, and both descriptions are printed line by line with keys and
 * passwords masked.
 */
import { timestampedLog } from '../foundation/log';
import { utils } from '../nuvrartc';
import type { Call } from '../nuvrartc/types';

/**
 * Weak, so that remembering a call does not keep it in memory.
 */
const logged = new WeakSet<Call>();

/** What both sides have agreed on: once for each call, whatever screen it is on. */
export function logNegotiation(call: Call): void {
  if (logged.has(call)) return;
  // Marked before anything is read, so the first request decides: a description absent then is not
  // logged by a later one.
  logged.add(call);
  logProposedCodec(call);
  logNegotiatedSdp(call);
}

/** Which codecs this phone has proposed, in its order. */
function logProposedCodec(call: Call): void {
  const local = call._pc?.localDescription?.sdp;
  if (!local) return;
  // A failure in the codec helpers ends as a log line, and the dump that follows still runs.
  try {
    const [audio, video] = [utils.getPreferredAudioCodec(), utils.getPreferredVideoCodec()];
    timestampedLog(`[call] codec preference at log-time: audio=${audio} video=${video}`);
    const codecs = proposedCodecs(utils.mungeSdp(local, video, false, audio));
    if (codecs) timestampedLog('[call] proposed audio codecs (offer m-line order):', codecs.join(', '));
  } catch (error) {
    timestampedLog('[call] codec parse failed:', (error as Error).message);
  }
}

/** "opus/48000/2 pt=111 (useinbandfec=1)" for each; null without sound. */
export function proposedCodecs(sdp: string): string[] | null {
  const lines = sdp.split(/\r?\n/);
  const offered = lines.find((line) => line.startsWith('m=audio'));
  if (!offered) return null;
  const about = (attribute: string): Map<string, string> =>
    new Map(
      lines.flatMap((line) => {
        // "a=rtpmap:111 opus/48000/2" gives the pair 111 and "opus/48000/2"; a line that does not
        // match gives an empty list, which flatMap drops.
        const [, pt, value] = new RegExp(`^a=${attribute}:(\\d+) (.+)$`).exec(line) ?? [];
        return pt && value ? [[pt, value]] : [];
      }),
    );
  const [names, parameters] = [about('rtpmap'), about('fmtp')];
  // "m=audio 9 RTP 111 0 8" loses its first three words and leaves 111, 0 and 8 in the offered
  // order. A payload type without an rtpmap line is named "?".
  return offered
    .split(/\s+/)
    .slice(3)
    .map((pt) => `${names.get(pt) ?? '?'} pt=${pt}${parameters.has(pt) ? ` (${parameters.get(pt)})` : ''}`);
}

/** Keys and passwords have no place in a log. */
export const withoutSecrets = (line: string): string =>
  line.replace(/^(a=crypto:\d+ \S+ ).*/, '$1<redacted>').replace(/^(a=ice-pwd:).*/, '$1<redacted>');

/** In the console alone. */
function logNegotiatedSdp(call: Call): void {
  const pc = call._pc;
  if (!pc) return console.log('[sdp-dump] no peer connection yet, skipping');
  const descriptions = { REMOTE: pc.remoteDescription, LOCAL: pc.localDescription };
  for (const [side, description] of Object.entries(descriptions)) {
    const about = `[sdp-dump] cid=${call.id} ${side}`;
    if (!description?.sdp) {
      console.log(about, '<none>');
      continue;
    }
    console.log(about, `type=${description.type}`, `len=${description.sdp.length}`);
    // Empty lines are skipped but still counted, so the printed numbers are those of the
    // description.
    description.sdp.split(/\r?\n/).forEach((line, at) => {
      if (line) console.log(about, `[${String(at + 1).padStart(3, '0')}]`, withoutSecrets(line));
    });
  }
}
