import { expect, test } from 'vitest';
import { elapsedText, loudness, memoPeaks } from './memoPeaks';

test.each([
  [-50, 0],
  [-25, 128],
  [0, 255],
  [6, 255],
  [Number.NaN, 0],
])('%s dB are drawn as %s', (decibels, value) => expect(Math.round(255 * loudness(decibels))).toBe(value));

const every50 = (from: number, count: number): { t: number; v: number }[] =>
  Array.from({ length: count }, (_, place) => ({ t: from + 50 * place, v: place }));

test('a memo has 20 peaks a second, from its own beginning on', () => {
  expect(memoPeaks(every50(1000, 70), 1100, 3000).slice(0, 3)).toEqual([2, 3, 4]);
  expect(memoPeaks(every50(1000, 70), 1000, 3000)).toHaveLength(60);
  expect(memoPeaks(every50(1000, 70), 1000, 1030)).toHaveLength(21);
  expect(memoPeaks(every50(1000, 3), 1000, 0)).toEqual([0, 1, 2]);
  expect(memoPeaks(every50(1000, 2), 9000, 100)).toEqual([0, 1]);
  expect(memoPeaks([], 1000, 3000)).toEqual([]);
});

test('minutes are not wrapped', () => expect(elapsedText(3_725_000)).toBe('62:05'));
