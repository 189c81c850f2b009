/*
 * Puts a place beyond the lower right corner into an upright area, then takes the result on into a
 * flat area and one whose right lies left of left.
 */
import { expect, test } from 'vitest';
import { type Area, keepIn } from './useDragged';

const upright: Area = { left: 8, top: 68, right: 262, bottom: 676 };
const onItsSide: Area = { left: 8, top: 68, right: 716, bottom: 222 };
const tooSmall: Area = { left: 8, top: 68, right: 4, bottom: 30 };

test('what was dragged stays in sight, however the phone is turned', () => {
  const place = keepIn(upright, { x: 300, y: 900 });
  expect(place).toEqual({ x: 262, y: 676 });
  expect(keepIn(onItsSide, place)).toEqual({ x: 262, y: 222 });
  expect(keepIn(tooSmall, place)).toEqual({ x: 8, y: 68 });
});
