import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { dateOrNow } from '../messaging/messageRows';

/** How far this phone has followed the server's journal. */
export const journalCursor = operations({
  /**
   * Only the journal's sync passes `persist`: live messages never move the cursor, so nothing between them is skipped.
   * Without `skipState`, later writes are also judged against this one.
   */
  async saveLastSyncId(
    id: string | null,
    persist = false,
    timestamp: Date | string | null = null,
    reset = false,
    skipState = false,
  ): Promise<void> {
    if (!persist) return;
    if (id) return this._moveCursor(id, timestamp, skipState);
    if (reset) return this._forgetCursor();
    timestampedLog('[journal] the cursor stays: no entry given');
  },

  async _moveCursor(id: string, timestamp: Date | string | null, skipState: boolean): Promise<void> {
    const { accountId, lastSyncTimestamp } = this.state;
    const at = dateOrNow(timestamp);
    if (lastSyncTimestamp && at < lastSyncTimestamp) {
      timestampedLog(`[journal] the cursor stays: ${id} of ${at.toISOString()} is older`);
      return;
    }
    const stored = await writeCursor(
      this,
      'update accounts set last_sync_id = ?, last_sync_timestamp = ? where account = ?',
      [id, JSON.stringify(at), accountId],
    );
    if (stored && !skipState && this.state.accountId === accountId) {
      this.setState({ lastSyncId: id, lastSyncTimestamp: at });
    }
  },

  async _forgetCursor(): Promise<void> {
    const { accountId } = this.state;
    const stored = await writeCursor(this, 'update accounts set last_sync_id = null where account = ?', [accountId]);
    if (stored && this.state.accountId === accountId) this.setState({ lastSyncId: null });
  },
});

async function writeCursor(root: Nuvra, text: string, values: string[]): Promise<boolean> {
  try {
    await root.ExecuteQuery(text, values);
    return true;
  } catch (error) {
    timestampedLog('[journal] the cursor was not stored:', (error as Error).message);
    return false;
  }
}
