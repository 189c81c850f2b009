import { phone } from '../platform/phone';

export const BANDS = 16;
/** Frames a second. */
export const RATE_HZ = 10;
/** The levels that the smallest and the largest byte stand for. */
export const DB_LO = -100;
export const DB_HI = 0;
/** Three minutes. */
export const FRAME_CAP = 1800;

/** Levels in decibels below full scale, the lowest band first. */
export type BandFrame = readonly number[];

/** Which frequencies a spectrum shows, and which of them a view marks. */
export interface SpectrumRange {
  /** Hz. */
  fLow?: number;
  fHigh?: number;
  /** kHz. */
  ticks?: readonly number[];
}

/** A recorded spectrum as it travels with a voice message: a byte for each band, frame after frame. */
export interface SpectrumRecord extends SpectrumRange {
  data: string;
  v?: number;
  rate?: number;
  bands?: number;
  count?: number;
  lo?: number;
  hi?: number;
}

export interface DecodedSpectrum {
  count: number;
  rate: number;
  bands: number;
  fLow: number;
  fHigh: number;
  ticks: readonly number[] | null;
  frameAt(index: number): BandFrame;
  frameAtTime(seconds: number): BandFrame;
  /** A share between 0 and 1 of so many seconds; without them, of all frames. */
  frameAtProgress(share: number, seconds?: number): BandFrame;
}

export function quantizeFrame(frame: BandFrame): Uint8Array {
  const bytes = new Uint8Array(BANDS);
  for (let band = 0; band < BANDS; band++) {
    const level = Number.isFinite(frame[band]) ? frame[band]! : DB_LO;
    const byte = Math.round(((level - DB_LO) / (DB_HI - DB_LO)) * 255);
    bytes[band] = Math.min(255, Math.max(0, byte));
  }
  return bytes;
}

export const dequantizeByte = (byte: number, lo = DB_LO, hi = DB_HI): number => lo + (byte / 255) * (hi - lo);

export function encodeSpectrum(
  frames: readonly (Uint8Array | BandFrame)[],
  { fLow, fHigh, ticks }: SpectrumRange = {},
): SpectrumRecord | null {
  const count = Math.min(frames.length, FRAME_CAP);
  if (!count) return null;
  const bytes = new Uint8Array(count * BANDS);
  for (let index = 0; index < count; index++) {
    const frame = frames[index]!;
    bytes.set(frame instanceof Uint8Array ? frame.subarray(0, BANDS) : quantizeFrame(frame), index * BANDS);
  }
  return {
    v: 1,
    rate: RATE_HZ,
    bands: BANDS,
    count,
    lo: DB_LO,
    hi: DB_HI,
    data: phone.crypto.toBase64(bytes),
    ...(fLow ? { fLow } : {}),
    ...(fHigh ? { fHigh } : {}),
    ...(ticks ? { ticks } : {}),
  };
}

const numberOr = (value: unknown, otherwise: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise;

/** Null for what holds no spectrum, also for one that claims more bands than any phone writes: they size lists. */
export function decodeSpectrum(record: SpectrumRecord | null | undefined): DecodedSpectrum | null {
  if (typeof record?.data !== 'string' || !record.data) return null;
  const bands = numberOr(record.bands, 0) || BANDS;
  if (!Number.isInteger(bands) || bands < 1 || bands > BANDS) return null;
  const rate = numberOr(record.rate, 0) || RATE_HZ;
  const lo = numberOr(record.lo, DB_LO);
  const hi = numberOr(record.hi, DB_HI);
  const bytes = bytesOf(record.data);
  const count = numberOr(record.count, 0) || Math.floor(bytes.length / bands);

  const frameAt = (index: number): BandFrame => {
    if (count <= 0) return Array.from({ length: bands }, () => 0);
    const from = Math.min(count - 1, Math.max(0, index)) * bands;
    return Array.from({ length: bands }, (_, band) => dequantizeByte(bytes[from + band] ?? Number.NaN, lo, hi));
  };
  const frameAtTime = (seconds: number): BandFrame => frameAt(Math.floor((seconds || 0) * rate));
  return {
    count,
    rate,
    bands,
    fLow: numberOr(record.fLow, 0),
    fHigh: numberOr(record.fHigh, 0),
    ticks: Array.isArray(record.ticks)
      ? record.ticks.filter((kHz) => Number.isFinite(kHz) && kHz > 0).slice(0, BANDS)
      : null,
    frameAt,
    frameAtTime,
    frameAtProgress: (share, seconds = 0) =>
      seconds > 0 ? frameAtTime((share || 0) * seconds) : frameAt(Math.floor((share || 0) * (count - 1))),
  };
}

function bytesOf(base64: string): Uint8Array {
  const letters = base64.replace(/[^A-Za-z0-9+/]/g, '');
  return phone.crypto.fromBase64(letters.length % 4 === 1 ? letters.slice(0, -1) : letters);
}
