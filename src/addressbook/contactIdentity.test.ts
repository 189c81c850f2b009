import { expect, test } from 'vitest';
import { create } from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';
import { canonicalServerContact, finalDisplayName, serverDisplayName } from './contactIdentity';

const rules = create({
  defaultDomain: 'alpha.test',
  defaultConferenceDomain: 'conference.alpha.test',
  pstnRules: { replacePlus: '00', replaceLeadingZero: '0031' },
});
const contact = (name: string, ...uris: (string | ServerContact['uris'][number])[]): ServerContact => ({
  id: 'c',
  name,
  uris: uris.map((uri) => (typeof uri === 'string' ? { uri } : uri)),
  attributes: {},
});

test.each([
  ['an address in capitals', contact('Anna', 'Ann@Alpha.test'), 'Anna', ['ann@alpha.test sip *']],
  [
    'a number in two spellings',
    contact('', '0031 20-1234567@alpha.test', '+31201234567'),
    '+31201234567',
    ['+31201234567 tel *'],
  ],
  [
    'a name that is the number as dialled at home',
    contact('020 1234567', '+31201234567'),
    '+31201234567',
    ['+31201234567 tel *'],
  ],
  ['a private address among others', contact('Anna', 'ann@10.0.0.1', 'ann@beta.test'), 'Anna', ['ann@beta.test sip *']],
  ['a room without a name', contact('', 'tea@conference.alpha.test'), 'tea', ['tea@conference.alpha.test sip *']],
  ['nothing to be reached at', contact('', 'ann@10.0.0.1'), 'Unknown', []],
  [
    'a chosen default',
    contact('Anna', 'a@alpha.test', { uri: 'b@beta.test', default: true, type: 'SIP' }),
    'Anna',
    ['a@alpha.test sip', 'b@beta.test sip *'],
  ],
])('%s gets its one form', (_, given, name, entries) => {
  const { default_uri, name: written, uris } = canonicalServerContact(rules, given);
  expect(written).toBe(name);
  expect(uris.map((one) => `${one.uri} ${one.type}${one.default ? ' *' : ''}`)).toEqual(entries);
  expect(default_uri?.uri).toBe(uris.find((one) => one.default)?.uri);
});

test('nobody subscribes to a room', () => {
  const room = { ...contact('Tea', 'tea@conference.alpha.test'), presence: { policy: 'allow', subscribe: true } };
  expect(canonicalServerContact(rules, room).presence).toEqual({ policy: 'allow', subscribe: false });
});

test('a name that only repeats the address is none, and the phone book may know a better one', () => {
  const root = { _abRules: rules, lookupABContacts: () => [{ name: '+31201234567' }, { name: ' Dentist ' }] as never };
  const number = { uri: '+31201234567', uris: [] };
  expect(finalDisplayName(root, { name: '0031201234567', ...number })).toBe('Dentist');
  expect(finalDisplayName(root, { name: 'Bob', uri: 'bob@alpha.test', uris: [] })).toBe('');
  expect(finalDisplayName(root, { name: 'Bobby', uri: 'bob@alpha.test', uris: [] })).toBe('Bobby');
  expect(serverDisplayName(root, contact('bob', 'bob@alpha.test'), 'bob@alpha.test')).toBe('');
  expect(serverDisplayName(root, contact('+31201234567', '+31201234567'), '+31201234567')).toBe('Dentist');
});
