import { expect, test } from 'vitest';
import type { PhoneBookEntry } from '../../../contacts/state';
import { type PeerFacts, shownPeer } from './shownPeer';

const phoneBook = [{ uri: '+31207654321', name: 'Carol', photo: 'carol.jpg' }] as PhoneBookEntry[];
const caller = (uri: string, displayName: string): PeerFacts['identity'] => ({ uri, displayName });

test.each<[string, Partial<PeerFacts>, string, string | null]>([
  ['bob@alpha.test', { contactName: 'Bobby', identity: caller('bob@alpha.test', 'Robert') }, 'bob@alpha.test', 'Bobby'],
  ['bob@alpha.test', { contactName: 'BOB', identity: caller('bob@alpha.test', 'Robert') }, 'bob@alpha.test', 'Robert'],
  ['+31207654321@alpha.test', {}, '+31207654321', 'Carol'],
  ['+31200000000@alpha.test', {}, '+31200000000', '+31200000000'],
  [
    'anonymous@anonymous.invalid',
    { contactName: 'Anonymous', identity: caller('anonymous@anonymous.invalid', 'Eve') },
    'anonymous@anonymous.invalid',
    'Eve',
  ],
  ['x1@guest.alpha.test', { identity: caller('x1@guest.alpha.test', '') }, 'x1@guest.alpha.test', 'Anonymous caller'],
])('%s, of whom %j is known, is shown as %s under the name %s', (address, facts, uri, name) => {
  expect(shownPeer({ address, identity: null, contactName: null, phoneBook, ...facts })).toMatchObject({ uri, name });
});
