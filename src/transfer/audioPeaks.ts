import type { SpectrumRecord } from '../foundation/spectrumRecord';

/** How loud an audio file is over its length, left and right, and perhaps at which pitches. */
export interface AudioPeaks {
  l: number[];
  r: number[];
  spectrum?: SpectrumRecord;
}
