import { expect, test } from 'vitest';
import { isPgpEncryptedBody } from './messageBody';

test.each([
  ['\n -----BEGIN PGP MESSAGE-----\nabc\n-----END PGP MESSAGE-----\n', true],
  ['-----BEGIN PGP MESSAGE-----\nabc', false],
  ['> -----BEGIN PGP MESSAGE-----\nabc\n-----END PGP MESSAGE-----', false],
  [null, false],
])('%j is an encrypted body: %s', (body, expected) => expect(isPgpEncryptedBody(body)).toBe(expected));
