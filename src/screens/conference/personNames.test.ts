import { expect, test } from 'vitest';
import type { Contact } from '../../contacts/contact';
import { described, tileName } from './personNames';

test.each([
  ['Mario', '7f@guest.alpha.test', 'Mario'],
  ['', '7f@guest.alpha.test', 'Anonymous caller'],
  ['', 'bob@alpha.test', 'bob'],
])('"%s" at %s is called %s on a picture', (displayName, uri, shown) =>
  expect(tileName({ displayName, uri })).toBe(shown),
);

test('guests keep the names that they have given, though one contact stands for all of them', () => {
  const lookupContact = (): Contact => ({ name: 'Anonymous caller' }) as Contact;
  const nameOf = (displayName: string): string =>
    described({ displayName, uri: '7f@guest.alpha.test' }, { lookupContact }).name;
  expect(['Fritz', ''].map(nameOf)).toEqual(['Fritz', 'Anonymous caller']);
});
