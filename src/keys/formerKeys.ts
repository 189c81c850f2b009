import { operations } from '../core/operations';
import { jsonStore } from '../foundation/jsonStore';
import { phone } from '../platform/phone';
import { findBlocks } from './armour';
import type { AccountKeys } from './state';

export const archivePrefix = (account: string): string => `keyArchive:${account}:`;

/** What was sealed before the account's key changed. */
export const formerKeys = operations({
  /** Opens something with the account's key, or with one that it had before. Fails as the present key does. */
  async _openWithOwnKeys<Opened>(
    account: string,
    privateKey: string,
    open: (privateKey: string) => Promise<Opened>,
    /** Called when it was one from before. */
    isOutdated: () => void = () => undefined,
  ): Promise<Opened> {
    try {
      return await open(privateKey);
    } catch (error) {
      if (!isForAnotherKey(error)) throw error;
      for (const former of await this._formerKeysOf(account)) {
        try {
          const opened = await open(former);
          isOutdated();
          return opened;
        } catch (failure) {
          if (!isForAnotherKey(failure)) throw failure;
        }
      }
      throw error;
    }
  },

  _openText(armour: string, account: string, privateKey: string, isOutdated?: () => void): Promise<string> {
    return this._openWithOwnKeys(account, privateKey, (key) => phone.pgp.decrypt(armour, key), isOutdated);
  },

  /** Read once: a long list may be sealed for none of them. */
  _formerKeysOf(account: string): Promise<string[]> {
    if (this._formerKeys?.account !== account) this._formerKeys = { account, keys: loadFormerKeys(account) };
    return this._formerKeys.keys;
  },
});

async function loadFormerKeys(account: string): Promise<string[]> {
  try {
    const names = (await phone.keyValue.keys()).filter((name) => name.startsWith(archivePrefix(account)));
    const pairs = await Promise.all(names.map((name) => jsonStore.get<AccountKeys>(name).catch(() => null)));
    return pairs.flatMap((pair) => findBlocks(pair?.private ?? '').private.slice(0, 1));
  } catch {
    return [];
  }
}

const isForAnotherKey = (error: unknown): boolean => (error as { code?: string }).code === 'wrong-key';
