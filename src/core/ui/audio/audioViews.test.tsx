import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../../test/drawOnPhone';
import { encodeSpectrum } from '../../../foundation/spectrumRecord';
import type { SpectrumAnalysis } from '../../../platform/audioSpectrum';
import { phone } from '../../../platform/phone';
import { AudioProgressSlider } from './AudioProgressSlider';
import { AudioSpectrum } from './AudioSpectrum';
import { timeLabels } from './AudioTimeScale';
import { AudioWaveform } from './AudioWaveform';
import { levelColor } from './levelColors';
import { smoothBands } from './smoothBands';
import { bandOf, shareOfLevel } from './SpectrumBarsView';
import { SpectrumPlayback } from './SpectrumPlayback';
import { onGrid } from './spectrumGrid';
import { spectrumRecorder } from './spectrumRecorder';
import { downsample, fillHeight } from './waveformBars';

let screen: Drawn;
afterEach(() => screen?.leave());

test('short loud sounds stay visible in a waveform, and a quiet recording fills its height', () => {
  const peaks = Array.from({ length: 100 }, (_, index) => (index === 41 ? 255 : 10));
  expect(downsample(peaks, 60).filter((bar) => bar === 1)).toHaveLength(1);
  expect(downsample([51, 102], 4)).toEqual([0.2, 0.2, 0.4, 0.4]);
  expect(Math.max(...fillHeight(downsample([5, 30], 2)))).toBe(1);
  expect(fillHeight([0, 0])).toEqual([0, 0]);
});

test('a memo without peaks has a flat line', async () => {
  screen = await drawOnPhone(<AudioWaveform width={240} channel="r" label="Remote" peaks={{ l: [1, 2], r: [] }} />);
  expect(screen.text()).toBe('');
  await screen.draw(<AudioWaveform width={240} channel="l" label="Local" peaks={{ l: [1, 2], r: [] }} />);
  expect(screen.text()).toBe('Local');
});

test.each([
  [-48, 'rgba(230, 180, 0, 0.95)'],
  [-48.1, 'rgba(0, 200, 90, 0.95)'],
  [-30.5, 'rgba(220, 30, 30, 0.95)'],
])('a band at %s dB has its colour', (level, color) => expect(levelColor(shareOfLevel(level))).toBe(color));

test('the marks of a spectrum stand under their bands', () => {
  expect([1, 2, 4, 8, 12, 16].map((kHz) => bandOf(kHz, 1000, 16000))).toEqual([0, 4, 8, 12, 14, 15]);
  expect([0.5, 1, 2, 3, 4].map((kHz) => bandOf(kHz, 500, 4000))).toEqual([0, 5, 10, 13, 15]);
});

test('a recorded spectrum may come as text, and a broken one shows empty bars', async () => {
  const spectrum = JSON.stringify(encodeSpectrum([[-20], [-20]], { ticks: [3, 5] }));
  screen = await drawOnPhone(<SpectrumPlayback spectrum={spectrum} positionSec={0} />);
  expect(screen.text()).toBe('35SpectrumkHz');
  await screen.draw(<SpectrumPlayback spectrum="{" />);
  expect(screen.text()).toBe('12481216SpectrumkHz');
});

test.each([
  [5, ['0.0', '1.3', '2.5', '3.8', '5.0']],
  [61.6, ['0', '15', '31', '46', '61']],
])('%s seconds are marked at five places', (seconds, labels) => expect(timeLabels(seconds)).toEqual(labels));

test('bars rise at once and fall slowly', () => {
  expect(smoothBands([-30, -60], [-90, -20])).toEqual([-33.5, -20]);
  expect(smoothBands([-30], [-90, -20])).toEqual([-90, -20]);
});

test('frames that come when they like stand at equal distances in a record', () => {
  const frames = [0, 80, 120].map((t, index) => ({ t: 1000 + t, q: Uint8Array.of(index) }));
  expect(onGrid(frames, 1000, 200).map(([first]) => first)).toEqual([0, 1]);
  expect(onGrid(frames, 1000, 40)).toHaveLength(1);
  expect(onGrid(frames, 9000)).toHaveLength(2); // all came before the sound began
});

test('the microphone is analysed for as long as somebody needs it', async () => {
  screen = await drawOnPhone(null);
  const analysis: SpectrumAnalysis = {
    start: vi.fn(async () => true),
    stop: vi.fn(async () => undefined),
    startMic: vi.fn(async () => true),
    stopMic: vi.fn(async () => undefined),
  };
  Object.assign(phone, { audioSpectrum: analysis });
  await AudioSpectrum.startMic();
  await spectrumRecorder.startMic({ fLow: 1000 });
  phone.events.emit('NuvraAudioBands', { bands: [-20] });
  phone.events.emit('NuvraAudioBands', { bands: [-20] }); // too soon after the other
  expect(await spectrumRecorder.stop(100)).toMatchObject({ count: 1, fLow: 1000 });
  expect(analysis.stopMic).not.toHaveBeenCalled();
  await AudioSpectrum.stopMic();
  expect(analysis.startMic).toHaveBeenCalledOnce();
  expect(analysis.stopMic).toHaveBeenCalledOnce();

  const silent = { getReceivers: () => [{ track: { kind: 'video', id: 'v' } }] };
  await expect(AudioSpectrum.start(silent)).rejects.toThrow('AudioSpectrum.start: no remote audio track');
  await AudioSpectrum.start({ getReceivers: () => [{ track: { kind: 'audio', id: 'a', pcId: 3 } }] }, 300, 3400);
  expect(analysis.start).toHaveBeenCalledExactlyOnceWith(3, 'a', 300, 3400);
  await AudioSpectrum.stop();
});

test('a slider stays where it was released until the player has followed', async () => {
  const seek = vi.fn();
  const slider = (progress: number): React.ReactElement => (
    <AudioProgressSlider label="Place in the message" progress={progress} onSeek={seek} />
  );
  screen = await drawOnPhone(slider(35));
  const place = (): string | null => screen.find('Place in the message')!.getAttribute('aria-valuenow');
  await screen.settle(() =>
    screen
      .find('Place in the message')!
      .dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true })),
  );
  expect(seek).toHaveBeenCalledExactlyOnceWith(40);
  await screen.draw(slider(10));
  expect(place()).toBe('40');
  await screen.draw(slider(39));
  await screen.draw(slider(60));
  expect(place()).toBe('60');
});
