/** Enough of a session description for phones in memory, and complete enough for whoever reads it with real tools. */

export type Direction = 'sendrecv' | 'sendonly' | 'recvonly' | 'inactive';

export interface Section {
  mid: string;
  kind: string;
  direction: Direction;
  /** Of the first track, where the section brings one. */
  streamId: string | null;
  trackId: string | null;
  isRejected: boolean;
}

export const sends = (direction: Direction): boolean => direction === 'sendrecv' || direction === 'sendonly';
export const receives = (direction: Direction): boolean => direction === 'sendrecv' || direction === 'recvonly';

export function directionOf(isSending: boolean, isReceiving: boolean): Direction {
  if (isSending) return isReceiving ? 'sendrecv' : 'sendonly';
  return isReceiving ? 'recvonly' : 'inactive';
}

const formats: Record<string, [payload: number, lines: string[]]> = {
  audio: [111, ['a=rtpmap:111 opus/48000/2', 'a=fmtp:111 minptime=10;useinbandfec=1']],
  video: [96, ['a=rtpmap:96 VP8/90000', 'a=rtcp-fb:96 nack', 'a=rtcp-fb:96 nack pli', 'a=rtcp-fb:96 goog-remb']],
};

interface Written {
  session: string;
  version: number;
  /** Names the connection that wrote it. */
  ufrag: string;
  setup: 'actpass' | 'active';
  sections: Section[];
}

export function writeSdp({ session, version, ufrag, setup, sections }: Written): string {
  const fingerprint = Array.from({ length: 32 }, () => 'AB').join(':');
  const lines = [
    'v=0',
    `o=- ${session} ${version} IN IP4 127.0.0.1`,
    's=-',
    't=0 0',
    `a=group:BUNDLE ${sections.map(({ mid }) => mid).join(' ')}`,
    'a=msid-semantic: WMS',
    ...sections.flatMap(({ mid, kind, direction, streamId, trackId, isRejected }) => {
      const [payload, codec] = formats[kind] ?? [0, []];
      return [
        `m=${kind} ${isRejected ? 0 : 9} UDP/TLS/RTP/SAVPF ${payload}`,
        'c=IN IP4 0.0.0.0',
        `a=ice-ufrag:${ufrag}`,
        `a=ice-pwd:${ufrag.repeat(6).slice(0, 24)}`,
        `a=fingerprint:sha-256 ${fingerprint}`,
        `a=setup:${setup}`,
        `a=mid:${mid}`,
        `a=${direction}`,
        ...(trackId && sends(direction) ? [`a=msid:${streamId ?? '-'} ${trackId}`] : []),
        'a=rtcp-mux',
        ...codec,
      ];
    }),
  ];
  return `${lines.join('\r\n')}\r\n`;
}

export function readSdp(sdp: string): { ufrag: string; sections: Section[] } {
  const [session = '', ...media] = sdp.split(/\r?\n(?=m=)/);
  const ufrag = /^a=ice-ufrag:(.*)$/m.exec(sdp)?.[1]?.trim() ?? '';
  const usual = /^a=(sendrecv|sendonly|recvonly|inactive)\s*$/m.exec(session)?.[1];
  const sections = media.map((section, index) => {
    const [, kind = '', port = '0'] = /^m=(\w+) (\d+)/.exec(section) ?? [];
    const [, streamId = null, trackId = null] = /^a=msid:(\S+)(?: (\S+))?/m.exec(section) ?? [];
    const direction = /^a=(sendrecv|sendonly|recvonly|inactive)\s*$/m.exec(section)?.[1] ?? usual ?? 'sendrecv';
    return {
      kind,
      mid: /^a=mid:(\S+)/m.exec(section)?.[1] ?? String(index),
      direction: direction as Direction,
      streamId: streamId === '-' ? null : streamId,
      trackId,
      isRejected: port === '0' && !/^a=bundle-only/m.test(section),
    };
  });
  return { ufrag, sections };
}
