import { BANDS, type Bands } from './bands';

const LOWEST = -100;
const FRAMES_A_SECOND = 10;
/** Three minutes. */
const MOST_FRAMES = 1800;
const range = { low: 1000, high: 16_000 };

/** How a recording sounds over time, in the form in which the app draws it. */
export class SpectrumNotes {
  private readonly bytes: number[] = [];

  constructor(private readonly bands: Bands) {}

  read(): void {
    if (this.bytes.length >= MOST_FRAMES * BANDS) return;
    for (const level of this.bands.read(range))
      this.bytes.push(Math.min(255, Math.max(0, Math.round(((level - LOWEST) / -LOWEST) * 255))));
  }

  toJSON(): object | null {
    if (this.bytes.length === 0) return null;
    const about = { v: 1, rate: FRAMES_A_SECOND, bands: BANDS, count: this.bytes.length / BANDS, lo: LOWEST, hi: 0 };
    return { ...about, data: btoa(this.bytes.map((byte) => String.fromCharCode(byte)).join('')) };
  }
}
