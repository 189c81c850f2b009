import { xsalsa20poly1305 } from '@noble/ciphers/salsa.js';
import { x25519 } from '@noble/curves/ed25519.js';
import { hmac } from '@noble/hashes/hmac.js';
import { md5, sha1 } from '@noble/hashes/legacy.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import type { Crypto } from '../../src/platform/crypto';
import { fromBase64, toBase64 } from '../storage/encoding';

type Digest = (bytes: Uint8Array) => Uint8Array;

const hexadecimal =
  (digest: Digest) =>
  (data: string | Uint8Array): string =>
    bytesToHex(digest(typeof data === 'string' ? utf8ToBytes(data) : data));

export const cryptoPrimitives: Crypto = {
  randomBytes: (length) => {
    const bytes = new Uint8Array(length);
    const MOST_AT_ONCE = 65536; // the browser refuses more
    for (let start = 0; start < length; start += MOST_AT_ONCE) {
      crypto.getRandomValues(bytes.subarray(start, start + MOST_AT_ONCE));
    }
    return bytes;
  },
  uuid: () => crypto.randomUUID(),
  toBase64,
  fromBase64,
  md5: hexadecimal(md5),
  sha1: hexadecimal(sha1),
  sha256: hexadecimal(sha256),
  hmacSha256: (key, data) => hmac(sha256, key, data),

  x25519PublicKey: x25519.getPublicKey,
  x25519SharedSecret: x25519.getSharedSecret,

  sealBox: (data, nonce, key) => xsalsa20poly1305(key, nonce).encrypt(data),
  openBox(box, nonce, key) {
    const cipher = xsalsa20poly1305(key, nonce);
    try {
      return cipher.decrypt(box);
    } catch {
      return null;
    }
  },
};
