import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { expect, test } from 'vitest';
import { cryptoPrimitives } from './crypto';

const { hmacSha256, openBox, sealBox, x25519PublicKey, x25519SharedSecret } = cryptoPrimitives;

test('a text has the authentication code of RFC 4231', () => {
  const code = hmacSha256(utf8ToBytes('Jefe'), utf8ToBytes('what do ya want for nothing?'));
  expect(bytesToHex(code)).toBe('5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843');
});

test('two sides share the secret of RFC 7748, and none with a key that everybody could guess', () => {
  const secretKey = hexToBytes('5dab087e624a8a4b79e17f8b83800ee66f3bb1292618b6fd1c2f8b27ff88e0eb');
  const peerKey = hexToBytes('8520f0098930a754748b7ddcb43ef75a0dbf3a0d26381af4eba4a98eaa9b4e6a');
  expect([x25519PublicKey(secretKey), x25519SharedSecret(secretKey, peerKey)].map(bytesToHex)).toEqual([
    'de9edb7d7b7dc1b4d35b61c2ece435373f8343c85b78674dadfc7e146f882b4f',
    '4a5d9d5ba4ce2de1728e3bf480350f25e07e21c947d19e3376f09b3c1e161742',
  ]);
  expect(() => x25519SharedSecret(secretKey, new Uint8Array(32))).toThrow();
});

test('a box is the one that other programs make, and opens only unaltered', () => {
  const key = hexToBytes('1b27556473e985d462cd51197a9a46c76009549eac6474f206c4ee0844f68389');
  const nonce = hexToBytes('69696ee955b62b73cd62bda875fc73d68219e0036b7a0b37');
  const data = hexToBytes(
    'be075fc53c81f2d5cf141316ebeb0c7b5228c52a4c62cbd44b66849b64244ffce5ecbaaf33bd751a1ac728d45e6c',
  );
  const box = sealBox(data, nonce, key);
  // The cipher is a stream: these are the first bytes of a longer published example.
  expect(bytesToHex(box.subarray(16))).toBe(
    '8e993b9f48681273c29650ba32fc76ce48332ea7164d96a4476fb8c531a1186ac0dfc17c98dce87b4da7f011ec48',
  );
  expect(openBox(box, nonce, key)).toEqual(data);
  box[20]! ^= 1;
  expect(openBox(box, nonce, key)).toBeNull();
  expect(openBox(box.subarray(0, 10), nonce, key)).toBeNull();
});
