import { expect, test } from 'vitest';
import { tileName } from './personNames';

test.each([
  ['Mario', '7f@guest.alpha.test', 'Mario'],
  ['', '7f@guest.alpha.test', 'Anonymous caller'],
  ['', 'bob@alpha.test', 'bob'],
])('"%s" at %s is called %s on a picture', (displayName, uri, shown) =>
  expect(tileName({ displayName, uri })).toBe(shown),
);
