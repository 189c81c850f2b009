import { isSameAddress } from '../contacts/conversationRows';
import { operations } from '../core/operations';
import { avatarStore } from './avatarStore';
import { STORAGE_CHANGED } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import type { Message } from '../nuvrartc/types';

/** The server tells all devices of the account what one of them has changed in its storage. */
export const accountStorage = operations({
  _handleAccountStorageMessage({ content, contentType, sender }: Message, source: string): void {
    const { accountId } = this.state;
    if (!accountId || contentType !== STORAGE_CHANGED) return;
    const from = sender.uri.replace(/^sip:/i, '');
    if (from && !isSameAddress(from, accountId)) return;
    void avatarStore.handleChanged(content, accountId);
    if (!this._keyStoreGet().handleChanged(content)) return;
    timestampedLog('[keys] changed on another device:', source);
    void this._followChangedEscrow(accountId);
  },

  async _followChangedEscrow(account: string): Promise<void> {
    await this._keyStoreGet().fetch('changed on another device');
    if (!this._isSignedIn(account) || !this._abHasServerData()) return;
    await this._keyEscrowEnsure(account).catch(() => undefined);
  },
});
