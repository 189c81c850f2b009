/*
 * Turns codec parameters into short labels for display. parseFmtp makes a map of the parameter
 * text, pickMeta puts it beside clock rate and channels, and the two token builders pick from it,
 * one for pictures and one for sound. codecSpectrum goes by the codec's name alone.
 */
import type { StreamStats } from '../nuvrartc/types';

export interface CodecMeta {
  clockRate?: number | undefined;
  channels?: number | undefined;
  sdpFmtpLine: string;
  fmtp: ReadonlyMap<string, string>;
}

/** What a codec was agreed to do, by name in lower case. */
export function parseFmtp(text: string | null | undefined): Map<string, string> {
  const parameters = new Map<string, string>();
  for (const piece of (text ?? '').split(';')) {
    // Without "=" the index is -1, the name comes out empty and the piece is skipped. Later "="
    // signs stay in the value.
    const at = piece.indexOf('=');
    const name = piece.slice(0, Math.max(0, at)).trim().toLowerCase();
    if (name) parameters.set(name, piece.slice(at + 1).trim());
  }
  return parameters;
}

export function pickMeta(stream: StreamStats | undefined): CodecMeta | null {
  const { channels, clockRate, sdpFmtpLine } = stream ?? {};
  // Null says that the stream tells nothing, which lets a caller fall back with ??.
  if (!clockRate && !channels && !sdpFmtpLine) return null;
  return { clockRate, channels, sdpFmtpLine: sdpFmtpLine ?? '', fmtp: parseFmtp(sdpFmtpLine) };
}

/** "video/H264" and "H264" are one. */
export const plainCodec = (name: string): string => name.replace(/^(?:audio|video)\//i, '');

const profiles = new Map([
  [66, 'B'],
  [77, 'M'],
  [88, 'EX'],
  [100, 'H'],
  [110, 'H10'],
  [122, 'H422'],
  [244, 'H444'],
]);

/** 42e01f is "CB 3.1": constrained baseline. */
export function h264ProfileName(id: string | null | undefined): string | null {
  if (!id || id.length < 6) return null;
  // "42e01f" is read as 0x42, 0xe0 and 0x1f, that is 66, 224 and 31; the level 31 is written 3.1.
  const [profile = 0, constraints = 0, level = 0] = [0, 2, 4].map((at) => Number.parseInt(id.slice(at, at + 2), 16));
  // The bit counts for profile 66 alone: 0xe0 contains 0x40 and gives "CB", 0x00 does not and
  // gives "B". A profile outside the table is shown in hex.
  const isConstrained = profile === 66 && (constraints & 0x40) !== 0;
  const name = isConstrained ? 'CB' : (profiles.get(profile) ?? `0x${profile.toString(16)}`);
  return `${name} ${Math.floor(level / 10)}.${level % 10}`;
}

export function buildVideoFeatureTokens(codec: string, meta: CodecMeta | null, fps: number): string[] {
  // The measured rate needs no meta, so it stands first and even alone; 29.7 becomes "30fps".
  const tokens = fps > 0 ? [`${Math.round(fps)}fps`] : [];
  if (!meta) return tokens;
  const { fmtp } = meta;
  const add = (before: string, name: string, after = ''): void => {
    const value = fmtp.get(name);
    if (value) tokens.push(`${before}${value}${after}`);
  };
  // Prefix and case are levelled, so "video/h264" and "H264" reach the same branch.
  switch (plainCodec(codec).toUpperCase()) {
    case 'H264': {
      const profile = h264ProfileName(fmtp.get('profile-level-id'));
      if (profile) tokens.push(profile);
      add('pkt', 'packetization-mode');
      break;
    }
    case 'VP9':
      add('p', 'profile-id');
      break;
    case 'AV1':
      add('p', 'profile');
      add('L', 'level-idx');
  }
  // After the switch, so it holds for every codec: max-fr=30 adds "≤30fps".
  add('≤', 'max-fr', 'fps');
  return tokens;
}

const inThousands = (value: number): string => (value >= 1000 ? `${Math.round(value / 1000)}k` : String(value));

export function buildFeatureTokens(meta: CodecMeta | null): string[] {
  if (!meta) return [];
  const { channels, clockRate, fmtp } = meta;
  // A missing parameter parses to NaN, which is not above 0 and so adds no token.
  const average = Number.parseInt(fmtp.get('maxaveragebitrate') ?? '', 10);
  // 48000 Hz, two channels, usedtx=1 and maxaveragebitrate=32000 give "48k", "stereo", "DTX",
  // "32k"; the empty places are filtered out.
  return [
    clockRate ? inThousands(clockRate) : '',
    channels === 2 ? 'stereo' : channels === 1 ? 'mono' : '',
    fmtp.get('usedtx') === '1' ? 'DTX' : '',
    fmtp.get('cbr') === '1' ? 'CBR' : '',
    average > 0 ? inThousands(average) : '',
  ].filter(Boolean);
}

/** What a voice can contain in each codec. */
export function codecSpectrum(codec: string): { fLow: number; fHigh: number; ticks: readonly number[] } {
  // The name is searched, not compared, so "audio/opus" matches as well. Limits are in hertz and
  // ticks in kilohertz; an unmatched or empty name gets the last range.
  const name = codec.toLowerCase();
  if (name.includes('opus')) return { fLow: 2000, fHigh: 16_000, ticks: [2, 4, 8, 10, 12, 14] };
  if (name.includes('g722')) return { fLow: 1000, fHigh: 8000, ticks: [1, 2, 3, 4, 6, 8] };
  if (/pcm[ua]|g711/.test(name)) return { fLow: 500, fHigh: 4000, ticks: [0.5, 1, 2, 3, 4] };
  return { fLow: 1000, fHigh: 16_000, ticks: [1, 2, 4, 8, 12, 16] };
}
