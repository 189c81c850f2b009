import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { canonicalPeerUri } from '../messaging/peerAddresses';
import { removedConversations } from './removalNotes';

const DAY_MS = 24 * 60 * 60 * 1000;
/** Of a longer time everything is fetched again, however old. */
const LONGEST_DAYS = 365;

export const refetching = operations({
  /** Takes the messages of the last days anew from the server. What is here stays until they come. */
  async refetchMessages(days = 30, address: string | null = null): Promise<void> {
    const { accountId } = this.state;
    const since = new Date(days > LONGEST_DAYS ? 0 : Date.now() - days * DAY_MS);
    let lastRow: number;
    try {
      do {
        await this._waitUntil(() => !this.syncRequested || !this._isSignedIn(accountId));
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

  /**
   * Deletes the account's messages of the last days, above a year all of them, and the journal's cursor: the server is
   * asked for them again. What it doesn't know of stays: messages that are unsent or that it refused, pinned ones, the
   * app's own notes and the chat of rooms, conversations that it was told to remove and that may have been restored here,
   * and what was stored after `lastRow`.
   */
  async resetStorage(days: number, lastRow = Number.MAX_SAFE_INTEGER): Promise<void> {
    console.log('Reset storage');
    const everything = days > LONGEST_DAYS;
    const since = everything ? -1 : Math.floor((Date.now() - days * DAY_MS) / 1000);
    const { accountId } = this.state;
    try {
      const removed = [...(await removedConversations.load(accountId))];
      const removedByPeer = removed.map(([address, time]) => [canonicalPeerUri(address), Math.floor(time / 1000)]);
      const { rowsAffected } = await this.ExecuteQuery(
        `delete from messages where account = ? and ifnull(unix_timestamp, 0) > ? and rowid <= ?
          and pending is not 1 and system is not 1 and pinned is not 1 and ifnull(sender, '') = ''
          and not (direction is 'outgoing' and received is 0)
          and not exists (
            select 1 from json_each(?) where unix_timestamp <= value ->> 1
              and value ->> 0 = lower(iif(direction = 'incoming', from_uri, to_uri)))`,
        [accountId, since, lastRow, JSON.stringify(removedByPeer)],
      );
      if (rowsAffected > 0) console.log(rowsAffected, 'messages deleted');
      if (everything) {
        this.contactMessageIndex = {};
        this.setState({ contactMessages: [] });
      }
    } catch (error) {
      console.log('SQL resetStorage error:', (error as Error).message);
    }
    await this.saveLastSyncId(null, true, null, true);
  },

  /** The chat for whose sake it was done. */
  _showRefetched(): void {
    const { refetchMessagesForUri: address } = this.state;
    if (!address) return;
    this.setState({ refetchMessagesForUri: null });
    if (this._isOpenChat(address)) void this.getMessages(address, { origin: 'journal' });
  },
});
