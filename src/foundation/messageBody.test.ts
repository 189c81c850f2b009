import { expect, test } from 'vitest';
import { encodeChunkMarker, isPgpEncryptedBody, utf8ByteLength } from './messageBody';

test('a text is measured as it travels', () => {
  for (const text of ['', 'plain', 'é€😀', 'a\u{10FFFF}'])
    expect(utf8ByteLength(text)).toBe(new TextEncoder().encode(text).length);
});

test('part 0 of 2 of text 5 is marked without a visible character', () => {
  expect(encodeChunkMarker(5, 0, 2)).toBe('\u2060\u2061\u200C\u200B\u200C\u200D\u200B\u200D\u200C\u200B\u2061\u2060');
});

test.each([
  ['\n -----BEGIN PGP MESSAGE-----\nabc\n-----END PGP MESSAGE-----\n', true],
  ['-----BEGIN PGP MESSAGE-----\nabc', false],
  ['> -----BEGIN PGP MESSAGE-----\nabc\n-----END PGP MESSAGE-----', false],
  [null, false],
])('%j is an encrypted body: %s', (body, expected) => expect(isPgpEncryptedBody(body)).toBe(expected));
