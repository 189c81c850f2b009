/** Tells how loud which pitches are, as the event "NuvraAudioBands". One analysis of each kind runs at a time. */
export interface SpectrumAnalysis {
  /** Of a received track, within a range in Hz. A track of this phone has the `pcId` -1. */
  start(pcId: number, trackId: string, fLow: number, fHigh: number): Promise<boolean>;
  stop(): Promise<void>;
  startMic(): Promise<boolean>;
  stopMic(): Promise<void>;
}

export interface AudioBands {
  /** 16 levels in decibels below full scale, the lowest band first. */
  bands: number[];
  /** Hz. */
  sampleRate?: number;
  nyquist?: number;
}
