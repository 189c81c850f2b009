/** Packets are passed on as they are, so only codecs whose key frames can be told from the others will do. */
const isKeyFrameStart: Record<string, (payload: Buffer) => boolean> = {
  VP8(payload) {
    const head = payload[0] ?? 0;
    const startsFrame = (head & 0x10) !== 0 && (head & 0x07) === 0;
    return startsFrame && ((payload[vp8HeaderLength(payload)] ?? 1) & 0x01) === 0;
  },
  VP9(payload) {
    const head = payload[0] ?? 0;
    const [isPredicted, startsFrame] = [(head & 0x40) !== 0, (head & 0x08) !== 0];
    return startsFrame && !isPredicted;
  },
  H264(payload) {
    const kind = (payload[0] ?? 0) & 0x1f;
    const isFirstFragment = ((payload[1] ?? 0) & 0x80) !== 0;
    if (kind === 24) return startsPicture((payload[3] ?? 0) & 0x1f); // several units in one packet
    if (kind === 28) return isFirstFragment && startsPicture((payload[1] ?? 0) & 0x1f);
    return startsPicture(kind);
  },
};

const startsPicture = (unit: number): boolean => unit === 5 || unit === 7; // a whole picture, or the settings before one

function vp8HeaderLength(payload: Buffer): number {
  if (((payload[0] ?? 0) & 0x80) === 0) return 1;
  const extras = payload[1] ?? 0;
  let length = 2;
  if (extras & 0x80) length += (payload[2] ?? 0) & 0x80 ? 2 : 1;
  if (extras & 0x40) length += 1;
  if (extras & 0x30) length += 1;
  return length;
}

export interface VideoCodec {
  name: string;
  /** As the publisher wrote them. */
  parameters: string | undefined;
}

export function startsKeyFrame({ name }: VideoCodec, payload: Buffer): boolean {
  return isKeyFrameStart[name]?.(payload) ?? true;
}

/**
 * Leaves one codec in the offer's video: the publisher's first choice that can be passed on. With several, everybody would
 * have to agree on the numbers that packets travel under; a wrong one shows no picture, and no error either.
 */
export function narrowVideo(offer: string): { offer: string; codec: VideoCodec | null } {
  const sections = offer.split(/(?=^m=)/m);
  const place = sections.findIndex((section) => section.startsWith('m=video'));
  const section = sections[place];
  if (!section) return { offer, codec: null };

  const offered = section.split(/\r?\n/, 1)[0]!.split(' ').slice(3);
  const nameOf = (payload: string): string =>
    new RegExp(`^a=rtpmap:${payload} ([^/]+)/`, 'm').exec(section)?.[1]?.toUpperCase() ?? '';
  const chosen = offered.find((payload) => nameOf(payload) in isKeyFrameStart);
  if (!chosen) return { offer, codec: null };

  const lines = section.split('\r\n').filter((line) => {
    const [, payload] = /^a=(?:rtpmap|fmtp|rtcp-fb):(\d+)/.exec(line) ?? [];
    return payload === undefined || payload === chosen;
  });
  lines[0] = [...lines[0]!.split(' ').slice(0, 3), chosen].join(' ');
  sections[place] = lines.join('\r\n');
  const parameters = new RegExp(`^a=fmtp:${chosen} (.*)$`, 'm').exec(section)?.[1]?.trim();
  return { offer: sections.join(''), codec: { name: nameOf(chosen), parameters } };
}
