import { expect, test } from 'vitest';
import { nearness } from './nearness';
import type { LocationFix } from './payload';

const place = (meters: number, accuracy: number | null = null): LocationFix => ({
  latitude: 52.37 + meters / 111_195,
  longitude: 4.9,
  accuracy,
});

test.each([
  [99, 12, 'inside'],
  [101, 65, 'outside'],
  [0, 1500, 'unknown'],
  [1400, 1500, 'unknown'],
  [1600, 1500, 'outside'],
])('%d m away, give or take %d m, is %s 100 m', (meters, accuracy, answer) => {
  expect(nearness(place(0), place(meters, accuracy), 100)).toBe(answer);
  expect(nearness(place(meters, accuracy), place(0), 100)).toBe(answer);
});

test('nobody is near or far from a place that is not known', () => {
  expect(nearness(place(0), null, 100)).toBe('unknown');
});
