type Kind = 'audio' | 'video';

/**
 * The codec that a description lists first for a kind of media, in upper case. Each side sends what the other's
 * description lists first: what arrives follows the own one.
 */
export function firstCodec(description: RTCSessionDescription | null, kind: Kind): string | null {
  const section = (description?.sdp ?? '').split(/^(?=m=)/m).find((one) => one.startsWith(`m=${kind} `));
  const payload = section && /^m=\S+ \S+ \S+ (\d+)/.exec(section)?.[1];
  const codec = payload && new RegExp(`^a=rtpmap:${payload} ([^/\\s]+)`, 'm').exec(section)?.[1];
  return codec ? codec.toUpperCase() : null;
}

const clearBytesOf: Record<string, number> = { VP8: 3, VP9: 3, H264: 2, AV1: 1 };

/** How much of each picture must stay readable, for those who cut it into packets. */
export const unencryptedVideoPrefixForCodec = (codec: string): number => clearBytesOf[codec.toUpperCase()] ?? 3;

/** What a person wants to know when a picture doesn't come. */
export const describeSdp = (description: RTCSessionDescription | null): string[] => {
  if (!description?.sdp) return ['SDP: <none yet>'];
  const sections = description.sdp.split(/^(?=m=)/m).slice(1);
  return sections.flatMap((section) =>
    section
      .split(/\r?\n/)
      .filter((line) => line.startsWith('m=') || (section.startsWith('m=video') && /^a=(rtpmap|fmtp):/.test(line))),
  );
};
