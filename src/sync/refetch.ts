import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';

const DAY_MS = 24 * 60 * 60 * 1000;
/** Of a longer time everything is fetched again, however old. */
const LONGEST_DAYS = 365;
const LOOK_AGAIN_MS = 50;

export const refetching = operations({
  /** Takes the messages of the last days anew from the server. What is here stays until they come. */
  async refetchMessages(days = 30, address: string | null = null): Promise<void> {
    const { accountId } = this.state;
    const since = new Date(days > LONGEST_DAYS ? 0 : Date.now() - days * DAY_MS);
    let lastRow: number;
    try {
      do {
        while (this.syncRequested && this._isSignedIn(accountId)) await this._sleep(LOOK_AGAIN_MS);
        if (!this._isSignedIn(accountId) || !this.canSend())
          return timestampedLog('[journal] messages are fetched again only while the server can be reached');
        lastRow = await this._goBackTo(accountId, since, address);
      } while (this.syncRequested); // another sync has begun meanwhile, from where the last one had ended
    } catch (error) {
      return timestampedLog('[journal] messages are not fetched again:', (error as Error).message);
    }
    if (this._isSignedIn(accountId))
      this.requestSyncConversations(null, { since, replaced: { days, lastRow } }, address);
  },

  /** Should the connection break, the next catching up begins there too. Answers which message was stored last. */
  async _goBackTo(account: string, since: Date, address: string | null): Promise<number> {
    await this.ExecuteQuery('update accounts set last_sync_id = null, last_sync_timestamp = ? where account = ?', [
      JSON.stringify(since),
      account,
    ]);
    const [row] = rowsOf(await this.ExecuteQuery('select max(rowid) as last from messages'));
    if (this._isSignedIn(account))
      await this._changeState({ lastSyncId: null, lastSyncTimestamp: since, refetchMessagesForUri: address });
    return Number(row?.['last']);
  },

  /** The chat for whose sake it was done. */
  _showRefetched(): void {
    const { refetchMessagesForUri: address } = this.state;
    if (!address) return;
    this.setState({ refetchMessagesForUri: null });
    if (this._isOpenChat(address)) void this.getMessages(address, { origin: 'journal' });
  },
});
