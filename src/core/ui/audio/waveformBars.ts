/** Peaks of 0 to 255 as so many bars of 0 to 1; where several fall into one bar, the loudest stays visible. */
export function downsample(peaks: readonly number[] | null | undefined, bars: number): number[] {
  const heights = Array.from({ length: bars }, () => 0);
  if (!peaks?.length) return heights;
  const ratio = peaks.length / bars;
  const peakAt = (index: number): number => Number(peaks[index]) || 0;
  return heights.map((_, bar) => {
    const from = Math.min(peaks.length - 1, Math.floor(bar * ratio));
    if (ratio <= 1) return peakAt(from) / 255;
    let loudest = 0;
    for (let index = from; index < Math.min(peaks.length, Math.floor((bar + 1) * ratio)); index++)
      loudest = Math.max(loudest, peakAt(index));
    return loudest / 255;
  });
}

/** So that the loudest bar fills the height, however quiet the recording is. */
export function fillHeight(bars: readonly number[]): number[] {
  const loudest = Math.max(...bars);
  return bars.map((bar) => (loudest > 0.001 ? bar / loudest : bar));
}
