import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';

const DAY_MS = 24 * 60 * 60 * 1000;
/** Of a longer time everything is fetched again, however old. */
const LONGEST_DAYS = 365;

export const refetching = operations({
  /** Takes the messages of the last days anew from the server. Each stays here until it has come and can be read. */
  async refetchMessages(days = 30, address: string | null = null): Promise<void> {
    const session = this._session;
    try {
      do {
        await this._waitUntil(() => !this.syncRequested || !session.lasts);
        if (!session.lasts || !this.canSend())
          return timestampedLog('[journal] messages are fetched again only while the server can be reached');
        await this.resetStorage(days);
      } while (this.syncRequested); // another sync has begun meanwhile, from where the last one had ended
    } catch (error) {
      return timestampedLog('[journal] messages are not fetched again:', (error as Error).message);
    }
    if (!session.lasts) return;
    this._renewingMessages = true;
    this.setState({ refetchMessagesForUri: address });
    this.requestSyncConversations(null, { since: this.state.lastSyncTimestamp }, address);
  },

  /**
   * Goes back in the journal by so many days, above a year to its beginning. Should the connection break, the next
   * catching up begins there too. No message goes: the server may not have it any more, or only sealed for an older key.
   */
  async resetStorage(days: number): Promise<void> {
    const { accountId } = this.state;
    const since = new Date(days > LONGEST_DAYS ? 0 : Date.now() - days * DAY_MS);
    await this.ExecuteQuery('update accounts set last_sync_id = null, last_sync_timestamp = ? where account = ?', [
      JSON.stringify(since),
      accountId,
    ]);
    this.setState({ lastSyncId: null, lastSyncTimestamp: since });
  },

  /** The chat for whose sake it was done. */
  _showRefetched(): void {
    const { refetchMessagesForUri: address } = this.state;
    if (!address) return;
    this.setState({ refetchMessagesForUri: null });
    if (this._isOpenChat(address)) void this.getMessages(address, { origin: 'journal' });
  },
});
