import { phone } from '../platform/phone';
import { findBlocks, pgpKeyIds } from './armour';
import type { AccountKeys } from './state';

/** A key pair as it leaves the phone: the private key is closed with a password or a code. */
export interface SealedKeys {
  public: string;
  sealed: string;
}

export const writeSealedKeys = (keys: SealedKeys): string => `${keys.public}\n${keys.sealed}`;

/** Null for a text that holds no such pair. */
export function readSealedKeys(text: string): SealedKeys | null {
  const blocks = findBlocks(text);
  const [publicKey, ...otherKeys] = blocks.public;
  const [sealed, ...otherMessages] = blocks.message;
  const isOne = otherKeys.length + otherMessages.length === 0;
  return publicKey && sealed && isOne ? { public: publicKey, sealed } : null;
}

/** Opened once to see that it can be: nobody may find out on the next phone. */
export async function sealKeys(keys: AccountKeys, password: string): Promise<SealedKeys> {
  const sealed = await phone.pgp.encryptWithPassword(keys.private, password);
  if ((await phone.pgp.decryptWithPassword(sealed, password)) !== keys.private)
    throw new Error('The sealed private key does not open again');
  return { public: keys.public, sealed };
}

/**
 * Null when the password is wrong, or when something else was sealed. Only the one public key that belongs to the private
 * one is taken: whatever is sent would open with any other that came along.
 */
export async function openSealedKeys(keys: SealedKeys, password: string): Promise<AccountKeys | null> {
  const opened = await phone.pgp.decryptWithPassword(keys.sealed, password).catch(() => '');
  const [privateKey] = findBlocks(opened).private;
  const [publicKey, ...others] = findBlocks(keys.public).public;
  if (!privateKey || !publicKey || others.length > 0 || publicKey !== keys.public.trim()) return null;
  const [own, stated] = [pgpKeyIds(privateKey)[0], pgpKeyIds(publicKey)[0]];
  return own && own.fingerprint === stated?.fingerprint ? { public: keys.public, private: opened } : null;
}
