import type { Secrets } from '../../src/platform/secrets';
import { fromBase64, fromUtf8, toBase64, toUtf8 } from './encoding';

const MARK = 'protected:1:';
const NONCE_LENGTH = 12;

export const makeSecretKey = (): Promise<CryptoKey> =>
  crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);

export const secretsWith = (key: Promise<CryptoKey>): Secrets => ({
  async protect(text) {
    const nonce = crypto.getRandomValues(new Uint8Array(NONCE_LENGTH));
    const hidden = await crypto.subtle.encrypt({ name: 'AES-GCM', iv: nonce }, await key, toUtf8(text));
    return MARK + toBase64(new Uint8Array([...nonce, ...new Uint8Array(hidden)]));
  },
  async reveal(text) {
    if (!text.startsWith(MARK)) return text;
    const bytes = fromBase64(text.slice(MARK.length));
    const nonce = bytes.subarray(0, NONCE_LENGTH);
    const shown = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: nonce }, await key, bytes.subarray(NONCE_LENGTH));
    return fromUtf8(shown);
  },
});
