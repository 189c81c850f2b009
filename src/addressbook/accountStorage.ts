import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { STORAGE_CHANGED } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import type { Message } from '../nuvrartc/types';
import { avatarStore } from './avatarStore';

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
    void followChangedEscrow(this, accountId);
  },
});

async function followChangedEscrow(root: Nuvra, account: string): Promise<void> {
  await root._keyStoreGet().fetch('changed on another device');
  if (!root._isSignedIn(account) || !root._abHasServerData()) return;
  await root._keyEscrowEnsure(account).catch(() => undefined);
}
