import { expect, test } from 'vitest';
import type { Contact } from './contact';
import { ContactIndex } from './contactIndex';

const person = (id: number, ...uris: string[]): Contact =>
  ({ id: `id${id}`, uri: `${id}@a.test`, uris }) as Partial<Contact> as Contact;
/** Fewer addresses than contacts, so that many are shared. */
const addresses = Array.from({ length: 12 }, (_, number) => `${number}@b.test`);

/** Always the same numbers below `limit`. */
function dice(seed: number): (limit: number) => number {
  let state = seed;
  return (limit) => {
    state = (state * 1103515245 + 12345) % 2147483648;
    return Math.floor((state / 2147483648) * limit);
  };
}

test('after any changes the index finds what a look through the list finds', () => {
  const roll = dice(7);
  const some = (): string[] => Array.from({ length: roll(3) }, () => addresses[roll(addresses.length)]!);
  const index = new ContactIndex();
  let contacts: Contact[] = [];
  for (let made = 0; made < 2000; made += 1) {
    const place = roll(contacts.length + 1);
    const at = contacts[place];
    const change = roll(8);
    if (change < 2 || !at) contacts = contacts.toSpliced(place, 0, person(made, ...some()));
    else if (change < 4) contacts = contacts.toSpliced(place, 1 + roll(3));
    else if (change < 6) contacts = contacts.with(place, { ...at, uris: some() });
    else if (change < 7) contacts = contacts.toReversed();
    else {
      at.uris = some(); // records are shared, and changed where they are
      contacts = [...contacts];
    }
    index.follow(contacts);

    const holders = (key: string): Contact[] =>
      contacts.filter(({ id, uri, uris }) => id === key || uri === key || uris.includes(key));
    for (const key of [...addresses, `id${roll(made)}`, `${roll(made)}@a.test`])
      expect(index.getAll(key)).toEqual(holders(key));
  }
});

test('a contact that is being stored is found at once, and not after it has left the list', () => {
  const index = new ContactIndex();
  const bob = person(1);
  index.expect(bob);
  expect(index.get(bob.uri)).toBe(bob);
  index.follow([bob]);
  index.follow([]);
  expect(index.get(bob.uri)).toBeUndefined();
});
