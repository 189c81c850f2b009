import { expect, test } from 'vitest';
import { recipientKeys } from './sealing';

const ordinary = {
  contentType: 'text/plain',
  text: 'hello',
  again: false,
  ownKey: 'mine',
  peerKey: 'theirs',
};
const note = (action: string): object => ({
  contentType: 'application/nuvra-message-metadata',
  text: JSON.stringify({ action, value: 'x', messageId: 'm1' }),
});

test.each([
  ['a text to a peer with a key', {}, true],
  ['a peer without a key', { peerKey: null }, false],
  ['an account without a key', { ownKey: '' }, false],
  ['a note about a message', note('reply'), false],
  ['the same, on a later try', { ...note('reply'), again: true }, true],
  ['the caption of a photo', note('label'), true],
  ['the outline of a voice message', note('peaks'), true],
  ['a public key, always', { contentType: 'text/pgp-public-key', again: true }, false],
])('%s', (_what, different, isSealed) => {
  expect(recipientKeys({ ...ordinary, ...different })).toBe(isSealed ? 'mine\ntheirs' : null);
});
