const LOUDEST = 255;
/** Below this, in decibels, a view shows nothing. */
const FLOOR = -50;
/** An hour would bring 72,000 values, which travel with the message. */
const MOST = 1200;

const levelOf = (peak: number): number =>
  Math.round(LOUDEST * Math.min(1, Math.max(0, (20 * Math.log10(peak || 1e-9) - FLOOR) / -FLOOR)));

/** The loudest moments of one side of a recording. */
export class Loudness {
  readonly node: AnalyserNode;
  private readonly samples: Float32Array<ArrayBuffer>;
  private readonly levels: number[] = [];

  constructor(context: BaseAudioContext) {
    this.node = new AnalyserNode(context, { fftSize: 4096 });
    this.samples = new Float32Array(this.node.fftSize);
  }

  read(): void {
    this.node.getFloatTimeDomainData(this.samples);
    this.levels.push(levelOf(this.samples.reduce((loudest, sample) => Math.max(loudest, Math.abs(sample)), 0)));
  }

  get peaks(): number[] {
    return loudestOf(this.levels, MOST);
  }
}

/** At most so many values, each the loudest of its stretch. */
function loudestOf(levels: readonly number[], most: number): number[] {
  const stretch = Math.ceil(levels.length / most);
  if (stretch <= 1) return [...levels];
  return Array.from({ length: Math.ceil(levels.length / stretch) }, (_, at) =>
    Math.max(...levels.slice(at * stretch, (at + 1) * stretch)),
  );
}
