import { BANDS, type BandFrame } from '../../../foundation/spectrumRecord';

/** Decibels by which a held band falls with each frame. */
export const RELEASE_DB_PER_FRAME = 3.5;
export const SILENCE: BandFrame = Array.from({ length: BANDS }, () => -120);

/** Bars rise at once and fall slowly, so that the eye can follow. */
export function smoothBands(
  held: BandFrame | null,
  next: BandFrame | null | undefined,
  release = RELEASE_DB_PER_FRAME,
): BandFrame {
  if (!next) return held ?? SILENCE;
  if (held?.length !== next.length) return Array.from(next);
  return next.map((level, band) => Math.max(level, held[band]! - release));
}
