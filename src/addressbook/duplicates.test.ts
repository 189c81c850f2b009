import { expect, test } from 'vitest';
import { groupedByPerson, type Listed } from './duplicates';

const LANDLINE = '+31201234567';
const listed = (id: string, name: string, ...addresses: string[]): Listed => ({
  contact: { id, name, uris: [], attributes: {} },
  name,
  addresses,
  mains: addresses.slice(0, 1),
  repeated: addresses.filter((address) => address === name.toLowerCase()),
});

test.each<[string, Listed[], string[]]>([
  [
    'a family with one landline',
    [listed('1', 'Father', 'f', LANDLINE), listed('2', 'Mother', 'm', LANDLINE), listed('3', '', 'u', LANDLINE)],
    ['1', '2', '3'],
  ],
  ['the same main address under two names', [listed('2', 'Dave', 'd'), listed('1', 'David', 'd', 'w')], ['1+2']],
  [
    'a number that has no name, and whose it is',
    [listed('1', '', LANDLINE), listed('2', 'Bob', 'b', LANDLINE)],
    ['1+2'],
  ],
  ['a landline with a name of its own', [listed('1', 'Home', LANDLINE), listed('2', 'Bob', 'b', LANDLINE)], ['1', '2']],
  [
    'a landline with a name, and somebody called as in their address',
    [listed('1', 'Office', LANDLINE), listed('2', 'Bob', 'bob', LANDLINE)],
    ['1', '2'],
  ],
  [
    'somebody called as in an address that the other one has',
    [listed('1', 'bob', 'bob', LANDLINE), listed('2', 'Bob Marley', 'b', 'bob')],
    ['1+2'],
  ],
  [
    'somebody without a name who fits two',
    [listed('2', 'Father', 'f', LANDLINE), listed('3', 'Mother', 'm', LANDLINE), listed('9', '', LANDLINE)],
    ['2+9', '3'],
  ],
  ['a chain', [listed('1', '', 'a'), listed('2', '', 'b', 'a'), listed('3', 'Bob', 'c', 'b')], ['1+2+3']],
])('%s', (_, all, people) => {
  const found = groupedByPerson(all).map((person) => person.map(({ contact }) => contact.id).join('+'));
  expect(found.toSorted()).toEqual(people);
});
