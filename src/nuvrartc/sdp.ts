import type { MediaDirections } from './types';
import type { WireCandidate } from './wire';

/** Moves a codec to the front of a description's audio or video: the other side takes the first that it knows. */
export function preferCodec(sdp: string, kind: 'audio' | 'video', codec: string): string {
  return sdp
    .split(/(?=^m=)/m)
    .map((section) => (section.startsWith(`m=${kind} `) ? reorder(section, codec) : section))
    .join('');
}

function reorder(section: string, codec: string): string {
  const preferred = new Set(
    [...section.matchAll(/^a=rtpmap:(\d+) ([^/\s]+)/gm)]
      .filter(([, , name]) => name?.toLowerCase() === codec.toLowerCase())
      .map(([, payload]) => payload!),
  );
  return section.replace(/^(m=\S+ \S+ \S+) (.*)$/m, (_line, start: string, payloads: string) => {
    const all = payloads.trim().split(' ');
    const [first, rest] = [all.filter((one) => preferred.has(one)), all.filter((one) => !preferred.has(one))];
    return [start, ...first, ...rest].join(' ');
  });
}

interface Section {
  kind: string;
  direction: RTCRtpTransceiverDirection;
}

/** The sections that are in use. */
function sectionsOf(sdp: string): Section[] {
  const [session = '', ...media] = sdp.split(/\r?\n(?=m=)/);
  const directionIn = (lines: string): string | undefined =>
    /^a=(sendrecv|sendonly|recvonly|inactive)\s*$/m.exec(lines)?.[1];
  return media
    .filter((section) => !/^m=\w+ 0 /.test(section) || /^a=bundle-only/m.test(section))
    .map((section) => ({
      kind: /^m=(\w+)/.exec(section)?.[1] ?? '',
      direction: (directionIn(section) ?? directionIn(session) ?? 'sendrecv') as Section['direction'],
    }));
}

export const directionsIn = (sdp: string | null): MediaDirections => ({
  video: sectionsOf(sdp ?? '')
    .filter(({ kind }) => kind === 'video')
    .map(({ direction }) => direction),
});

export function offersMedia(sdp: string): { audio: boolean; video: boolean } {
  const offers = (kind: string): boolean =>
    sectionsOf(sdp).some((section) => section.kind === kind && section.direction !== 'inactive');
  return { audio: offers('audio'), video: offers('video') };
}

/** What travels of a way to reach a connection. */
export const plainCandidate = (candidate: RTCIceCandidate): WireCandidate => ({
  candidate: candidate.candidate,
  sdpMid: candidate.sdpMid ?? undefined,
  sdpMLineIndex: candidate.sdpMLineIndex ?? undefined,
  usernameFragment: candidate.usernameFragment ?? undefined,
});
