export const BANDS = 16;
/** The default is often 44,100, which leaves out what lies near 16 kHz in wide-band calls. */
export const SAMPLE_RATE = 48_000;
const POINTS = 2048;
const HZ_PER_POINT = SAMPLE_RATE / POINTS;

export interface Range {
  /** Hz. */
  low: number;
  high: number;
}

/** How loud each of 16 bands is, the lowest first: they divide the range into steps of equal frequency ratio. */
export function bandLevels(decibels: Float32Array, { low, high }: Range): number[] {
  const edge = (band: number): number => Math.round((low * (high / low) ** (band / BANDS)) / HZ_PER_POINT);
  return Array.from({ length: BANDS }, (_, band) => {
    const from = edge(band);
    let power = 0;
    for (let point = from; point < Math.max(from + 1, edge(band + 1)); point++)
      power += 10 ** ((decibels[point] ?? -Infinity) / 10);
    return Math.max(-120, 10 * Math.log10(power));
  });
}

/** Listens to whatever is connected to its node. */
export class Bands {
  readonly node: AnalyserNode;
  private readonly decibels: Float32Array<ArrayBuffer>;

  constructor(context: BaseAudioContext) {
    this.node = new AnalyserNode(context, { fftSize: POINTS, smoothingTimeConstant: 0.3 });
    this.decibels = new Float32Array(this.node.frequencyBinCount);
  }

  read(range: Range): number[] {
    this.node.getFloatFrequencyData(this.decibels);
    return bandLevels(this.decibels, range);
  }
}
