import { expect, test } from 'vitest';
import { ringingName } from './callerRules';

const ALICE = 'alice@alpha.test';
const GUEST = 'x1@guest.alpha.test';

test.each([
  ['as the user calls them', ALICE, ['', 'Ali'], 'Alice de Vries', 'Ali'],
  [
    'as they call themselves, where the user has written the address',
    ALICE,
    ['Alice'],
    'Alice de Vries',
    'Alice de Vries',
  ],
  [
    'as the user has named them, whatever they call themselves',
    ALICE,
    [{ name: 'Alice', localProperties: { named: true } }],
    'Your Bank',
    'Alice',
  ],
  ["in the user's spelling, where nobody says more than the address", ALICE, ['Alice'], 'alice', 'Alice'],
  ['by their address', ALICE, [], '', ALICE],
  ["by nobody else's number", ALICE, [], '+31 20 765 43 21', ALICE],
  ['with an own name, though all guests are one contact', GUEST, ['Anonymous caller'], 'Jane', 'Jane'],
  ['as a guest without a name', GUEST, ['Anonymous caller'], 'X1', 'Anonymous caller'],
  ['as a guest without a name, also the first one', GUEST, [], '', 'Anonymous caller'],
])('callers ring %s', (_, address, known, ownName, shown) => {
  const people = known.map((one) => (typeof one === 'string' ? { name: one } : one));
  expect(ringingName(address, people, ownName)).toBe(shown);
});
