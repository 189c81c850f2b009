import { expect, test } from 'vitest';
import type { Os } from '../platform/device';
import { frameMargins } from './frame/frameMargins';
import { layoutFor, looksFolded } from './layout';

test.each([
  [900, 420, false, 'landscape', false],
  [1000, 700, false, 'landscape', true],
  [450, 800, false, 'portrait', true],
  [1000, 700, true, 'portrait', false],
  [1000, 700, null, 'landscape', false],
])('a window of %d x %d, folded: %s, is %s and a tablet: %s', (width, height, isFolded, orientation, isTablet) => {
  expect(layoutFor({ width, height }, isFolded)).toMatchObject({ orientation, isTablet });
});

test.each<[boolean | null, Os, number, boolean]>([
  [null, 'android', 392, true],
  [null, 'android', 450, false],
  [null, 'android', 0, false],
  [null, 'ios', 392, false],
  [false, 'android', 392, false],
  [true, 'ios', 800, true],
])('with the fold %s, a phone with %s that is %d wide looks folded: %s', (isFolded, os, width, folded) => {
  expect(looksFolded(isFolded, os, { width, height: 900 })).toBe(folded);
});

test('the frame keeps clear of the bars, except for a video and under a folded phone', () => {
  const insets = { top: 30, right: 3, bottom: 20, left: 4 };
  const plain = { insets, windowHeight: 800, isLandscape: false, isFolded: false, fullscreen: false };
  expect(frameMargins(plain)).toEqual({ marginTop: 30, marginBottom: 20 });
  expect(frameMargins({ ...plain, isLandscape: true })).toEqual({ marginTop: 30, marginLeft: 4, marginRight: 3 });
  expect(frameMargins({ ...plain, fullscreen: true })).toEqual({ marginTop: 0, height: 850 });
  expect(frameMargins({ ...plain, fullscreen: true, isLandscape: true })).toEqual({ marginTop: 0 });
  expect(frameMargins({ ...plain, isFolded: true })).toEqual({ marginTop: 30 });
});
