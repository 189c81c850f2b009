import { expect, test } from 'vitest';
import { recipientKeys } from './sealing';

const ordinary = {
  contentType: 'text/plain',
  again: false,
  ownKey: 'mine',
  peerKey: 'theirs',
};
const reply = { contentType: 'application/nuvra-message-metadata' };

test.each([
  ['a text to a peer with a key', {}, true],
  ['a peer without a key', { peerKey: null }, false],
  ['an account without a key', { ownKey: '' }, false],
  ['a note about a message', reply, false],
  ['the same, on a later try', { ...reply, again: true }, true],
  ['a public key, always', { contentType: 'text/pgp-public-key', again: true }, false],
])('%s', (_what, different, isSealed) => {
  expect(recipientKeys({ ...ordinary, ...different })).toBe(isSealed ? 'mine\ntheirs' : null);
});
