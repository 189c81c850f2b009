import type { Subscription } from './subscription';

export interface RecordingProgress {
  /** Decibels below full scale. */
  level: number;
  /** Milliseconds. */
  position: number;
}

export interface PlayingProgress {
  /** Milliseconds. At the end both are the same. */
  position: number;
  duration: number;
}

/** Records the microphone into a file, and plays files. One of each at a time; it reports every 50 ms. */
export interface Recorder {
  /** Resolves once it records. Rejects when it is stopped before, and without a microphone. */
  record(path: string): Promise<void>;
  onRecording(listener: (progress: RecordingProgress) => void): Subscription;
  /** Meanwhile there is silence in the file. Each recording begins with sound. */
  muteRecording(isMuted: boolean): void;
  /** Answers the path, once the file is whole. */
  stopRecording(): Promise<string>;

  /** Takes the place of what plays. */
  play(path: string): Promise<void>;
  onPlaying(listener: (progress: PlayingProgress) => void): Subscription;
  pause(): void;
  resume(): void;
  seek(ms: number): void;
  stop(): void;

  /** Seconds; without reading the whole file. */
  lengthOf(path: string): Promise<number>;
}
