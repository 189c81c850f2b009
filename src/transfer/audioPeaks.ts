import type { SpectrumRecord } from '../foundation/spectrumRecord';

/** How loud an audio file is over its length, left and right, and perhaps at which pitches. */
export interface AudioPeaks {
  l: number[];
  r: number[];
  spectrum?: SpectrumRecord;
}

const isLevels = (value: unknown): value is number[] => Array.isArray(value) && value.every(Number.isFinite);

/** Null for what no audio view could draw. */
export function parsePeaks(value: unknown): AudioPeaks | null {
  const { l, r, spectrum } = (value ?? {}) as Partial<AudioPeaks>;
  if (!isLevels(l) || !isLevels(r)) return null;
  return typeof spectrum?.data === 'string' && spectrum.data ? { l, r, spectrum } : { l, r };
}

const QUARTERS = [100, 75, 50, 25];

/** The quarter that was reached: 0 before the first. */
export const quarterOf = (percent: number): number => QUARTERS.find((quarter) => percent >= quarter) ?? 0;
