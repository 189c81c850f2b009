export interface Sound {
  play(): void;
  stop(): void;
  /** Seconds. */
  duration(): number;
  release(): void;
}

export interface Sounds {
  /** The name of a bundled sound, or a file's path. */
  load(name: string): Promise<Sound>;
  playKeyTone(key: string, ms: number): void;
  stopKeyTone(): void;
  /** Milliseconds; a list begins with a pause: wait, shake, wait, shake... */
  vibrate(pattern: number | number[]): void;
  cancelVibration(): void;
}
