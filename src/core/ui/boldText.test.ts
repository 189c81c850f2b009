import { expect, test } from 'vitest';
import { boldenedFont, bolder, weightBump } from './boldText';

test.each([
  [300, 300],
  [1000, 500],
  [0, 0],
  [-300, 0],
  [1001, 0],
  ['300', 0],
  [undefined, 0],
])('a setting of %s adds %d', (adjustment, bump) => expect(weightBump(adjustment)).toBe(bump));

test.each([
  ['bold', 300, '900'],
  [undefined, 150, '600'],
  ['normal', 100, '500'],
  ['550', 500, '900'],
])('%s text that gains %d has the weight %s', (weight, bump, result) => expect(bolder(weight, bump)).toBe(result));

test('the system chooses the font when the named one lacks the weight', () => {
  expect(boldenedFont({ fontFamily: 'sans-serif-medium', fontWeight: '500' }, 100)).toEqual({ fontWeight: '600' });
  expect(boldenedFont({ fontFamily: 'Lora' }, 300)).toEqual({ fontFamily: 'Lora', fontWeight: '700' });
});
