import { clockText } from '../../../foundation/clockTexts';

/** How loud it was at one moment: 0 to 255. */
export interface LevelSample {
  /** Milliseconds since 1970. */
  t: number;
  v: number;
}

/** Below this, in decibels, a memo is silent. */
const FLOOR = -50;
const PEAKS_A_SECOND = 20;

/** 0 to 1. */
export const loudness = (decibels: number): number =>
  Number.isFinite(decibels) ? Math.min(1, Math.max(0, (decibels - FLOOR) / -FLOOR)) : 0;

/** One value for each 50 ms, whenever the phone has reported: each the one that lies nearest. */
export function memoPeaks(samples: readonly LevelSample[], startedAt: number, durationMs: number): number[] {
  if (samples.length === 0) return [];
  const since = samples.filter(({ t }) => t >= startedAt);
  const first = since.length > 0 ? startedAt : samples[0]!.t;
  const heard = (since.length > 0 ? since : samples)
    .map(({ t, v }) => ({ at: Math.max(0, t - first), v }))
    .toSorted((a, b) => a.at - b.at);
  const step = 1000 / PEAKS_A_SECOND;
  const length = durationMs > 0 ? durationMs : heard.at(-1)!.at + step;
  let place = 0;
  return Array.from({ length: Math.max(1, Math.round(length / step)) }, (_, point) => {
    const at = point * step;
    while (place + 1 < heard.length && heard[place + 1]!.at <= at) place++;
    const [before, after] = [heard[place]!, heard[place + 1]];
    return after && after.at - at < Math.abs(at - before.at) ? after.v : before.v;
  });
}

/** "62:05" */
export const elapsedText = (ms: number): string => clockText(Math.floor(ms / 60_000), Math.floor(ms / 1000) % 60);
