import { FRAME_CAP, RATE_HZ } from '../../../foundation/spectrumRecord';

export interface CapturedFrame {
  /** Milliseconds. */
  t: number;
  q: Uint8Array;
}

const SLOT_MS = 1000 / RATE_HZ;

/** Frames come when they like; a record has them at equal distances, from the start of the sound on. */
export function onGrid(captured: readonly CapturedFrame[], startedAt: number, durationMs = 0): Uint8Array[] {
  const since = (start: number): CapturedFrame[] =>
    captured.map(({ t, q }) => ({ t: t - start, q })).filter(({ t }) => t >= 0);
  let frames = since(startedAt);
  // All of them came before the sound began: better a little early than no spectrum.
  if (!frames.length) frames = since(Math.min(...captured.map(({ t }) => t)));
  if (!frames.length) return [];
  frames.sort((one, other) => one.t - other.t);

  const lasts = durationMs > 0 ? durationMs : frames.at(-1)!.t + SLOT_MS;
  const slots = Math.min(FRAME_CAP, Math.max(1, Math.round(lasts / SLOT_MS)));
  let at = 0;
  return Array.from({ length: slots }, (_, slot) => {
    const time = slot * SLOT_MS;
    while (at + 1 < frames.length && frames[at + 1]!.t <= time) at += 1;
    const [here, next] = [frames[at]!, frames[at + 1]];
    return next && next.t - time < time - here.t ? next.q : here.q;
  });
}
