import { expect, test } from 'vitest';
import { bandLevels } from './bands';

test('a tone is loud in its own band alone, and a narrow band still has a level', () => {
  const tone = new Float32Array(1024).fill(-110);
  tone[Math.round(2100 / (48_000 / 2048))] = -20;
  const levels = bandLevels(tone, { low: 1000, high: 16_000 });
  expect(levels.map((level) => level > -30)).toEqual(levels.map((_, band) => band === 4));
  expect(bandLevels(tone, { low: 300, high: 400 }).every(Number.isFinite)).toBe(true);
});
