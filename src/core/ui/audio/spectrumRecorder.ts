import {
  encodeSpectrum,
  FRAME_CAP,
  quantizeFrame,
  RATE_HZ,
  type SpectrumRange,
  type SpectrumRecord,
} from '../../../foundation/spectrumRecord';
import type { AudioBands } from '../../../platform/audioSpectrum';
import { phone } from '../../../platform/phone';
import type { Subscription } from '../../../platform/subscription';
import { AudioSpectrum } from './AudioSpectrum';
import { type CapturedFrame, onGrid } from './spectrumGrid';

const LEAST_SPACING_MS = 1000 / (RATE_HZ * 2);
const BUFFER_LIMIT = FRAME_CAP * 2;

interface Capture {
  range: SpectrumRange;
  frames: CapturedFrame[];
  startedAt: number;
  listening: Subscription;
}

let capture: Capture | null = null;

/** The spectrum of the microphone while a voice memo is recorded: one at a time. */
export const spectrumRecorder = {
  available: AudioSpectrum.available,

  async startMic(range: SpectrumRange = {}): Promise<void> {
    void spectrumRecorder.stop();
    if (!AudioSpectrum.available()) return;
    const frames: CapturedFrame[] = [];
    // First: another user's analysis may run already.
    const listening = phone.events.on<AudioBands>('NuvraAudioBands', ({ bands }) => {
      const t = Date.now();
      const last = frames.at(-1)?.t ?? 0;
      if (bands && t - last >= LEAST_SPACING_MS && frames.length < BUFFER_LIMIT)
        frames.push({ t, q: quantizeFrame(bands) });
    });
    capture = { range, frames, startedAt: Date.now(), listening };
    await AudioSpectrum.startMic().catch(() => undefined); // the memo goes without a spectrum
  },

  /** The sound itself begins now. */
  markStart(): void {
    if (capture) capture.startedAt = Date.now();
  },

  /** Null when nothing was captured. */
  async stop(durationMs?: number): Promise<SpectrumRecord | null> {
    const ended = capture;
    capture = null;
    if (!ended) return null;
    ended.listening.remove();
    await AudioSpectrum.stopMic();
    return encodeSpectrum(onGrid(ended.frames, ended.startedAt, durationMs), ended.range);
  },
};
