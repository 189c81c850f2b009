import { phone } from '../platform/phone';

export const KEY_LEN = 32;
export const NONCE_LEN = 24;

/** In base64. Only the user's own devices learn it. */
export const generateKey = (): string => phone.crypto.toBase64(phone.crypto.randomBytes(KEY_LEN));

function bytesOf(key: string): Uint8Array {
  let bytes: Uint8Array | null = null;
  try {
    bytes = phone.crypto.fromBase64(key);
  } catch {
    // No base64 at all.
  }
  if (bytes?.length !== KEY_LEN) throw new Error('bad key length');
  return bytes;
}

/** The nonce, and behind it the sealed box. */
export function encrypt(key: string, data: Uint8Array | string): Uint8Array {
  const plain = typeof data === 'string' ? new TextEncoder().encode(data) : data;
  const nonce = phone.crypto.randomBytes(NONCE_LEN);
  const box = phone.crypto.sealBox(plain, nonce, bytesOf(key));
  const sealed = new Uint8Array(NONCE_LEN + box.length);
  sealed.set(nonce);
  sealed.set(box, NONCE_LEN);
  return sealed;
}

export function decrypt(key: string, sealed: Uint8Array): Uint8Array {
  const secret = bytesOf(key);
  const opened =
    sealed.length < NONCE_LEN + 16
      ? null
      : phone.crypto.openBox(sealed.subarray(NONCE_LEN), sealed.subarray(0, NONCE_LEN), secret);
  if (!opened) throw new Error('decryption failed (wrong key or corrupted data)');
  return opened;
}
