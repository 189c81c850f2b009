import { expect, test } from 'vitest';
import { givenName } from './givenName';

test.each([
  ['two lines', 'Bob\nMarley', 'Bob Marley'],
  ['a name that is turned round', '\u202Eboby\u202C', 'boby'],
  ['millions of letters', '😀'.repeat(3_000_000), '😀'.repeat(100)],
  ['a number in a name', 'Agent 007', 'Agent 007'],
  ['a family', '👨\u200D👩\u200D👧', '👨\u200D👩\u200D👧'],
  ['years in a name', 'Team 2020-2021', 'Team 2020-2021'],
  ['nothing that can be seen', '\u3164\u200B', ''],
  ["somebody's address", ' bob@alpha.test', ''],
  ['an address and more', 'Bob (bob＠alpha.test) .', ''],
  ['an address with the thinnest of spaces', 'bob\u200A@\u200Aalpha.test', ''],
  ["somebody's number", '+41 (79) 123-45-67', ''],
  ['a number and more', 'Bob1+41\uFE0F79 123 45 67', ''],
])('%s', (_, given, shown) => expect(givenName(given)).toBe(shown));
