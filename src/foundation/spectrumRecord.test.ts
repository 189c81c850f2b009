import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { usePhone } from '../platform/phone';
import { decodeSpectrum, encodeSpectrum, quantizeFrame } from './spectrumRecord';

usePhone(startRun(memoryPhone('alice')).phone);

const frame = (level: number): number[] => Array.from({ length: 16 }, () => level);

test.each([
  [-100, 0],
  [0, 255],
  [-50, 128],
  [3, 255],
  [-120, 0],
  [Number.NaN, 0],
])('a level of %s dB is stored as %s', (level, byte) => {
  expect(quantizeFrame([level])[0]).toBe(byte);
});

test('a long memo keeps the spectrum of its first three minutes, and finds a frame by time or by share', () => {
  const frames = Array.from({ length: 2000 }, (_, index) => frame(index === 50 ? -20 : -80));
  const record = encodeSpectrum(frames, { fLow: 1000, ticks: [1, 2] })!;
  expect(record).toMatchObject({ v: 1, rate: 10, bands: 16, count: 1800, lo: -100, hi: 0, fLow: 1000, ticks: [1, 2] });
  expect(record).not.toHaveProperty('fHigh');

  // As it may come back from another program: broken into lines, and without a count.
  const { count: _, ...rest } = record;
  const spectrum = decodeSpectrum({ ...rest, data: record.data.replace(/(.{76})/g, '$1\r\n') })!;
  expect(spectrum.count).toBe(1800);
  const levelOf = ([level]: readonly number[]): number => Math.round(level!);
  expect(levelOf(spectrum.frameAtTime(5.04))).toBe(-20);
  expect(levelOf(spectrum.frameAtProgress(0.5, 10))).toBe(-20);
  expect(levelOf(spectrum.frameAtProgress(1))).toBe(-80);
  expect(levelOf(spectrum.frameAtTime(-1))).toBe(-80);
  expect(levelOf(spectrum.frameAtTime(9999))).toBe(-80);
});

test('what a peer claims sizes no list', () => {
  const { data } = encodeSpectrum([frame(-30)])!;
  expect(decodeSpectrum({ data, bands: 1_000_000_000 })).toBeNull();
  expect(decodeSpectrum({ data: '' })).toBeNull();
  expect(decodeSpectrum({ data, count: 1_000_000_000 })!.frameAt(999_999_999)[0]).toBeNaN();
  expect(decodeSpectrum({ data, ticks: Array.from({ length: 100_000 }, (_, kHz) => kHz) })!.ticks).toHaveLength(16);
});
