import { expect, test } from 'vitest';
import {
  addressKey,
  firstRows,
  isRowInvalid,
  moved,
  newAddress,
  savedAddresses,
  typedAddress,
} from './contactFormRules';
import { isGroup, sanitizeTag, suggestions, tagLabel, toggled } from './tagRules';

test.each([
  ['+31 (20) 765-43-21', '+31207654321', '+3120765-43-21'],
  ['020-765_4321@my-server.test', '0207654321@my-server.test', '020-765_4321@my-server.test'],
  [' Mary-Ann_O@Alpha.test ', 'mary-ann_o@alpha.test', 'mary-ann_o@alpha.test'],
])('"%s" is a new contact at %s, and a further address %s', (typed, added, further) => {
  expect(newAddress(typed)).toBe(added);
  expect(typedAddress(typed)).toBe(further);
});

test.each([
  [
    ['+31207654321@ALPHA.test', '+31207654321', 'Bob@beta.test', 'bob@beta.test'],
    ['+31207654321', 'Bob@beta.test'],
  ],
  [['+3120@beta.test'], ['+3120@beta.test']],
  [['', ' '], ['']],
])('the addresses %j are edited as %j', (addresses, rows) => expect(firstRows(addresses, 'alpha.test')).toEqual(rows));

test('rows that become equal are one address, and the first one counts', () => {
  expect(moved(['a', 'b', 'c'], 2, 1)).toEqual(['a', 'c', 'b']);
  expect(moved(['a', 'b'], 0, -1)).toEqual(['a', 'b']);
  expect(savedAddresses(['Bob@beta.test ', '', 'bob@beta.test', '(0)20'])).toEqual(['bob@beta.test', '020']);
  expect([' +3120@Alpha.test', 'Bob@alpha.test'].map(addressKey)).toEqual(['+3120', 'bob@alpha.test']);
});

test.each([
  ['bob', false],
  ['bob@', true],
  ['@alpha.test', true],
  ['  ', false],
  ['+31207654321', false],
])('the row "%s" is marked as wrong: %s', (row, invalid) => expect(isRowInvalid(row, 'alpha.test')).toBe(invalid));

test('groups have names that can be stored, and are offered once', () => {
  expect(['Book,  club!', 'Schützenverein', 'Семья', 'परिवार'].map(sanitizeTag)).toEqual([
    'Book club',
    'Schützenverein',
    'Семья',
    'परिवार',
  ]);
  expect(['chat', 'favorite', 'work'].map(tagLabel)).toEqual(['Messages', 'Favorites', 'Work']);
  const existing = ['Work', 'family', ' work ', 'missed', 'noread', 'Favorite', ''];
  expect(suggestions(existing, ['favorite'])).toEqual(['Work', 'family']);
  expect([isGroup('noread', ['noread']), isGroup('noread', ['noread', 'test'])]).toEqual([false, true]);
});

test('only a favourite can be a caregiver', () => {
  const tags = ['favorite', 'caregiver', 'work'];
  expect(toggled(tags, 'favorite')).toEqual(['work']);
  expect(toggled(tags, 'work')).toEqual(['favorite', 'caregiver']);
  expect(toggled(['work'], 'favorite')).toEqual(['work', 'favorite']);
});
