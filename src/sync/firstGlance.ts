import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { phone } from '../platform/phone';
import type { Reader } from '../messaging/conversation/decryptStored';

const DATABASE_WITHIN_MS = 2000;

/** A chat that was opened from outside shows its newest messages before the app has loaded anything else. */
export const firstGlance = operations({
  async _fastLoadInitialMessages(address: string, count = 20): Promise<void> {
    if (!address || !(await this._waitUntil(() => this.db !== null, DATABASE_WITHIN_MS))) return;
    const reader = await activeReader(this);
    if (!reader) return;
    const conversation = { account: reader.account, addresses: this._addressesOf(address) };
    const page = await this._readPage(conversation, {}, count);
    // By now all of it may be there.
    if (!this._isOpenChat(address) || this._messagesFor(address).length > 0) return;
    this._showPage(address, {}, page, this.state);
    this._chatIsOpen();
    this._nativeResetUnread(address);
    if (reader.privateKey) await this._openTexts(address, page.sealed, reader);
  },
});

/** Of the account that is signed in, or is about to be. */
async function activeReader(root: Nuvra): Promise<Reader | null> {
  const [row] = rowsOf(
    await root.ExecuteQuery(
      `select account, private_key from accounts where account = ?1 or (?1 = '' and active = 1)
       order by last_active_timestamp desc limit 1`,
      [root.state.accountId],
    ),
  );
  if (!row) return null;
  return {
    account: String(row['account']),
    privateKey: await phone.secrets.reveal(String(row['private_key'] ?? '')),
  };
}
