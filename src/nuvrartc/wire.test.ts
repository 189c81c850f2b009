// @vitest-environment node
import { expect, test } from 'vitest';
import { parseRequest, parseServerFrame } from './wire';

/**
 * Lacks only `contact`, so it serves unchanged as the missing-argument case, while other cases
 * spread it and override what they test.
 */
const read = { nuvrartc: 'account-mark-conversation-read', transaction: '7', account: 'alice@alpha.test' };

test.each([
  ['no JSON', '{"nuvrartc"', null, '400'],
  ['a bare value', '7', null, '400'],
  ['no transaction', JSON.stringify({ nuvrartc: 'connection-ping' }), null, '400'],
  ['an unknown kind', JSON.stringify({ nuvrartc: 'toString', transaction: '7' }), '7', '501'],
  ['a missing argument', JSON.stringify(read), '7', '400 contact is no text'],
  ['a wrong address', JSON.stringify({ ...read, contact: 'bob' }), '7', '400 contact is no address'],
  [
    'a message without an id',
    JSON.stringify({ ...read, nuvrartc: 'account-send-message', receiver: 'bob@alpha.test', message_id: '' }),
    '7',
    '400 message_id is empty',
  ],
])('%s is refused', (_what, frame, transaction, error) => {
  // `transaction` is null where the frame gave none as text. `toString` gets 501 because `isKey`
  // accepts only the table's own keys, not inherited ones.
  expect(parseRequest(frame)).toMatchObject({ kind: null, transaction, error: expect.stringContaining(error) });
});

test('a request holds what its kind takes, and nothing else', () => {
  // `sender` is no argument of this kind and must be dropped; the capital in `Bob` must come out
  // in lower case.
  const frame = JSON.stringify({ ...read, contact: 'Bob@alpha.test', sender: 'mallory@alpha.test' });
  expect(parseRequest(frame)).toEqual({
    kind: 'account-mark-conversation-read',
    transaction: '7',
    arguments: { account: 'alice@alpha.test', contact: 'bob@alpha.test' },
  });
});

test('an event that is unknown or malformed is none', () => {
  // Every plain object inherits `constructor`, so a bare lookup would find a function here.
  expect(parseServerFrame('{"event":"constructor"}')).toBeNull();
  // A known event, but without `contact`: the shape throws `Malformed`, which the parser turns
  // into null.
  expect(parseServerFrame('{"event":"read-conversation","account":"alice@alpha.test"}')).toBeNull();
});
