import { expect, test } from 'vitest';
import {
  _isDarkColor,
  _toRgba,
  awayDistance,
  formatDistance,
  formatRemaining,
  initialOf,
  initialsFromName,
  movedDistance,
  radiusText,
} from './mapTexts';

const MINUTE = 60_000;

test.each([
  [0.4, '<1 m'],
  [999.5, '1000 m'],
  [1000, '1.0 km'],
  [1250, '1.3 km'],
  [9999, '10.0 km'],
  [10_000, '10 km'],
  [10_500, '11 km'],
  [Infinity, null],
  [null, null],
])('%s metres are "%s"', (meters, text) => expect(formatDistance(meters)).toBe(text));

test('the three distances of the dialogs', () => {
  expect([movedDistance(12_345), awayDistance(12_345), movedDistance(950), awayDistance(950)]).toEqual([
    '12.3 km',
    '12 km',
    '950 m',
    '950 m',
  ]);
  expect([500, 2000, 1500].map(radiusText)).toEqual(['500 m', '2 km', '1.5 km']);
});

test.each([
  [0, null],
  [MINUTE - 1, '<1m'],
  [MINUTE, '1m'],
  [60 * MINUTE, '1h 0m'],
  [65 * MINUTE, '1h 5m'],
])('%s ms are left as "%s"', (ms, text) => expect(formatRemaining(ms)).toBe(text));

test.each([
  ['Ana Maria Lopez', 'AM'],
  ['ana', 'AN'],
  ['  ', '?'],
  ['sip:bob@alpha.test', 'BO'],
  ['bob@alpha.test', 'BO'],
  ['@alpha.test', '?'],
])('"%s" has the initials "%s"', (name, initials) => expect(initialsFromName(name)).toBe(initials));

test('the own pin has one letter', () =>
  expect(['alice', 'carol@alpha.test', '@nobody', ' '].map(initialOf)).toEqual(['A', 'C', '?', '?']));

test.each([
  ['#FFFFFF', false, 'rgba(255,255,255,0.7)'],
  ['#3B6EA5', true, 'rgba(59,110,165,0.7)'],
  ['#fff', false, 'rgba(255,255,255,0.7)'],
  ['rgb(17, 27, 33)', true, 'rgba(17,27,33,0.7)'],
  ['green', true, 'rgba(128,128,128,0.7)'],
  [undefined, true, 'rgba(0,0,0,0.7)'],
])('the colour %s', (color, isDark, faded) => expect([_isDarkColor(color), _toRgba(color)]).toEqual([isDark, faded]));
