/*
 * Writes a call's figures as one line of text, leaving out the parts that have nothing to tell.
 */
import type { Figures } from './gaugeFigures';

export function fmtBits(rate: number): string {
  // The limits themselves stay in the lower unit: 1000 is "1000", 1500 is "2k" and 2,500,000 is
  // "2.5M".
  if (rate > 1_000_000) return `${(rate / 1_000_000).toFixed(1)}M`;
  if (rate > 1000) return `${Math.round(rate / 1000)}k`;
  return rate > 0 ? String(Math.round(rate)) : '0';
}

/** A call's line in words: speeds, picture, delay, and losses that people notice. */
export function figuresLine({ audioLoss, down, jitter, rtt, up, videoIn, videoLoss }: Figures): string {
  const { fps, height, width } = videoIn;
  const losses = [
    ['vloss', videoLoss],
    ['aloss', audioLoss],
  ] as const;
  // A part whose condition fails is false and falls out before the join, so no double gaps remain.
  return [
    `⇡${fmtBits(up)} ⇣${fmtBits(down)}`,
    width > 0 && height > 0 && `${width}×${height}${fps > 0 ? `@${Math.round(fps)}` : ''}`,
    rtt > 0 && `${Math.round(rtt)}ms${jitter > 0 ? ` ±${Math.round(jitter)}` : ''}`,
    ...losses.map(([name, loss]) => loss !== null && loss > 1 && `${name} ${Math.round(loss)}%`),
  ]
    .filter(Boolean)
    .join('  ');
}
