import { expect, test } from 'vitest';
import { whatFits } from './whatFits';

const pieces = [
  { name: 'peer', height: 180 },
  { name: 'status', height: 60, worth: 1 },
  { name: 'gauge', height: 130, worth: 2 },
  { name: 'lock', height: 60 },
  { name: 'levels', height: 80, worth: 3 },
];

test.each([
  [600, ['peer', 'status', 'gauge', 'lock', 'levels']],
  [460, ['peer', 'gauge', 'lock', 'levels']],
  [400, ['peer', 'status', 'lock', 'levels']],
  [200, ['peer', 'lock']],
])('%d points have room for %j', (room, names) => {
  const fitting = whatFits(room, pieces);
  expect(pieces.map(({ name }) => name).filter((name) => fitting.has(name))).toEqual(names);
});
