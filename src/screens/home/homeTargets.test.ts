/*
 * A text from the search field is followed here through its repair, its display and its reading as
 * an address, up to the address that is called. The cases share one set of number rules and one
 * domain for conference rooms.
 */
import { expect, test } from 'vitest';
import { enteredAddress, getTargetUri, repairedSearchText, shownSearchText, typedAddress } from './homeTargets';

const dutch = { replaceLeadingZero: '+31' };
const ROOMS = 'rooms.home.test';

// The text before tells a key from a paste: "+31 (0)2" after "+31 (0)" has one new character and
// stays, while "020-765 43 21" replaces a whole number and loses its separators. A "tel:" link is
// unwrapped even if only its last digit is new.
test.each([
  ['tel:%2b41 44-668 18 00', '', '+41446681800'],
  ['tel:0207654321', 'tel:020765432', '0207654321'],
  ['sip:bob@alpha.test;transport=tls', '', 'bob@alpha.test'],
  ['+31 (0)20 765-43-21', '', '+31207654321'],
  ['0031 020 765 43 21@home.test', '', '0031207654321@home.test'],
  ['020-765 43 21', '+41446681800', '0207654321'],
  ['+31 (0)2', '+31 (0)', '+31 (0)2'],
  ['+31 (0)', '+31 (0)20', '+31 (0)'],
  ['0', '', '0'],
  ['Ana Lopez', '', 'Ana Lopez'],
])('"%s" after "%s" becomes "%s"', (typed, before, shown) => {
  expect(repairedSearchText(typed, before, dutch)).toBe(shown);
});

test('a name is shown as it is typed, an address in small letters', () => {
  expect(shownSearchText('Ana ')).toBe('Ana ');
  expect(shownSearchText('Bob@Home.test')).toBe('bob@home.test');
});

test.each<[string, string | null, string | null]>([
  // What is typed, what the buttons take, and what Enter takes.
  ['Bob', 'bob', 'bob'],
  [' bob@home.test ', 'bob@home.test', 'bob@home.test'],
  ['', null, null],
  ['   ', null, null],
  ['Ana Lopez', null, null],
  ['+31 20 765 43 21', null, '+31207654321'],
  ['https://other.test/call/a1b2', 'a1b2', 'a1b2'],
  ['https://other.test/conference/garden@other.test', `garden@${ROOMS}`, `garden@${ROOMS}`],
  ['https://other.test/call/a1b2/c3', 'https://other.test/call/a1b2/c3', 'https://other.test/call/a1b2/c3'],
])('"%s" is %s for the buttons and %s for Enter', (text, typed, entered) => {
  expect(typedAddress(text, ROOMS)).toBe(typed);
  expect(enteredAddress(text, ROOMS)).toBe(entered);
});

// The default domain is added only where the text has none, and the zero after +31 is dropped
// before that.
test.each([
  ['bob', 'bob@home.test'],
  ['bob@other.test', 'bob@other.test'],
  ['+310207654321', '+31207654321@home.test'],
])('%s is called as %s', (text, address) => {
  expect(getTargetUri(text, dutch, 'home.test')).toBe(address);
});
