import { expect, test } from 'vitest';
import { asOnServer, NO_FACTS, type SharedFacts, withOwnChanges } from './sharedFacts';

const [DAV, DAVE, WORK, HOME] = ['dav@a.test', 'dave@a.test', 'dave@work.test', 'dave@home.test'];
const dave: SharedFacts = {
  name: 'Dave',
  organization: 'Bakery',
  email: 'd@mail.test',
  main: DAVE!,
  addresses: [DAVE!, WORK!],
  flags: ['muted'],
};
type Change = Partial<SharedFacts>;

test.each<[string, Change, Change, Change]>([
  ['different things', { name: 'David' }, { organization: '' }, { name: 'David', organization: '' }],
  ['different flags', { flags: ['muted', 'noread'] }, { flags: [] }, { flags: ['noread'] }],
  ['different addresses', { addresses: [DAVE!, WORK!, HOME!] }, { addresses: [DAVE!] }, { addresses: [DAVE!, HOME!] }],
  ['the same thing', { name: 'David' }, { name: 'Davy' }, { name: 'David' }],
  ['the main address', {}, { main: WORK! }, { main: WORK! }],
])('when the user and another device change %s, both hold', (_, here, there, result) => {
  expect(withOwnChanges(dave, { ...dave, ...here }, { ...dave, ...there })).toEqual({ ...dave, ...result });
});

test('a changed card that was never on the server keeps what it says, and takes over the rest', () => {
  const card = { ...NO_FACTS, name: 'Dave', main: DAVE!, addresses: [DAVE!] };
  const server = { ...dave, name: 'David', addresses: [WORK!, DAVE!], main: WORK! };
  const result = { ...dave, name: 'Dave', main: DAVE!, addresses: [WORK!, DAVE!] };
  expect(withOwnChanges(null, card, server)).toEqual(result);
});

test.each<[string, SharedFacts | null, Change, Change, Change]>([
  ['a corrected address', { ...dave, main: DAV!, addresses: [DAV!] }, { main: DAV!, addresses: [DAV!] }, {}, {}],
  ['a name and flags, whatever was seen', dave, { name: 'X', flags: [] }, {}, {}],
  ['what has gone there', dave, {}, { email: '', addresses: [DAVE!] }, { email: '', addresses: [DAVE!] }],
  ['all but what only this phone knows', { ...dave, email: '' }, {}, { email: '' }, {}],
  ['what it says of somebody new', null, { name: '', organization: '' }, {}, {}],
])('another card follows the server: %s', (_, seen, here, there, result) => {
  expect(asOnServer(seen, { ...dave, ...here }, { ...dave, ...there })).toEqual({ ...dave, ...result });
});
