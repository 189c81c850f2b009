import { fromHex, toHex } from '../foundation/hexadecimal';
import type { Continuity } from '../nuvrartc/types';
import { phone } from '../platform/phone';

/** Fixed for good, as is the order of the emoji: both phones must come to the same keys and show the same signs. */
const labels = {
  callerToCalleeKey: 'nuvra call key: caller to callee',
  calleeToCallerKey: 'nuvra call key: callee to caller',
  callerToCalleeSalt: 'nuvra call salt: caller to callee',
  calleeToCallerSalt: 'nuvra call salt: callee to caller',
  sas: 'nuvra call words to compare',
  nextSecret: 'nuvra secret for the next call',
} as const;

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567';
const EMOJI = '🐶 🐱 🐭 🐘 🐰 🦊 🐻 🐼 🐫 🐯 🦁 🐮 🐷 🐸 🐵 🐔 🐧 🦆 🦉 🦇 🦒 🐴 🦈 🐝 🦋 🐌 🐞 🐢 🐍 🐙 🦀 🐳'.split(
  ' ',
);

const NO_SECRET = new Uint8Array(32);

/** What both people read to each other. */
export interface Sas {
  chars: string;
  emojis: string;
}

/** In hexadecimal digits, as the phone wants them. */
export interface FrameKey {
  key: string;
  salt: string;
}

export interface CallKeys {
  callerToCallee: FrameKey;
  calleeToCaller: FrameKey;
  sas: Sas;
}

export function hkdf(secret: Uint8Array, salt: Uint8Array, label: string, length: number): Uint8Array {
  const pseudoRandomKey = phone.crypto.hmacSha256(salt, secret);
  const info = new TextEncoder().encode(label);
  return phone.crypto.hmacSha256(pseudoRandomKey, Uint8Array.from([...info, 1])).slice(0, length);
}

/** `retained`: the secret of an earlier call, when both sides still hold it. */
export function deriveCallKeys(sharedSecret: Uint8Array, retained: Uint8Array | null): CallKeys {
  const derive = (label: keyof typeof labels, length: number): Uint8Array =>
    hkdf(sharedSecret, retained ?? NO_SECRET, labels[label], length);
  return {
    callerToCallee: {
      key: toHex(derive('callerToCalleeKey', 16)),
      salt: toHex(derive('callerToCalleeSalt', 8)),
    },
    calleeToCaller: {
      key: toHex(derive('calleeToCallerKey', 16)),
      salt: toHex(derive('calleeToCallerSalt', 8)),
    },
    sas: sasOf(derive('sas', 8)),
  };
}

export function sasOf(bytes: Uint8Array): Sas {
  const pick = (signs: ArrayLike<string>, from: number): string =>
    Array.from(bytes.slice(from, from + 4), (byte) => signs[byte % 32]).join('');
  return { chars: pick(LETTERS, 0), emojis: pick(EMOJI, 4) };
}

/** The same on both sides, whichever secret this call has begun with. */
export const deriveNextSecret = (sharedSecret: Uint8Array): Uint8Array =>
  hkdf(sharedSecret, NO_SECRET, labels.nextSecret, 32);

/** Names a secret without giving it away. */
export const rsIdHexOf = (secret: Uint8Array | null): string | null =>
  secret?.length === 32 ? phone.crypto.sha256(secret).slice(0, 16) : null;

export const secretFrom = (digits: string | null): Uint8Array | null => (digits === null ? null : fromHex(digits));

/** What the ids of both sides' secrets say. Only "verified" means that the secret goes into the keys. */
export function compareSecrets(version: number, own: string | null, peers: string | null): Continuity {
  if (own === null) return peers === null ? 'first-time' : 'one-sided-peer';
  if (version < 2 || peers === null) return 'one-sided-local';
  return own === peers ? 'verified' : 'mismatch';
}
