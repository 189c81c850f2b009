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
    if (id) return moveCursor(this, id, timestamp, skipState);
    if (reset) return forgetCursor(this);
    timestampedLog('[journal] the cursor stays: no entry given');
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

async function moveCursor(root: Nuvra, id: string, timestamp: Date | string | null, skipState: boolean): Promise<void> {
  const { accountId, lastSyncTimestamp } = root.state;
  const at = dateOrNow(timestamp);
  if (lastSyncTimestamp && at < lastSyncTimestamp) {
    timestampedLog(`[journal] the cursor stays: ${id} of ${at.toISOString()} is older`);
    return;
  }
  const stored = await writeCursor(
    root,
    'update accounts set last_sync_id = ?, last_sync_timestamp = ? where account = ?',
    [id, JSON.stringify(at), accountId],
  );
  if (stored && !skipState && root.state.accountId === accountId) {
    root.setState({ lastSyncId: id, lastSyncTimestamp: at });
  }
}

async function forgetCursor(root: Nuvra): Promise<void> {
  const { accountId } = root.state;
  const stored = await writeCursor(root, 'update accounts set last_sync_id = null where account = ?', [accountId]);
  if (stored && root.state.accountId === accountId) root.setState({ lastSyncId: null });
}
