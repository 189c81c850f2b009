import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { textOrEmpty } from '../foundation/outsideInput';
import { withNews } from '../keys/state';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';

/** What a tapped notification left to do needs the account's screen. */
const PENDING_ACTIONS_AFTER_MS = 10;

/** What is stored of the signed-in account alone: its keys, and how far it is in step with its other devices. */
export const accountRow = operations({
  async loadAccount(): Promise<void> {
    const { accountId } = this.state;
    const session = this._session;
    if (!accountId || this.signOut) return;
    void logStoredMessages(this, accountId);
    try {
      const [row] = rowsOf(
        await this.ExecuteQuery(
          `select public_key, private_key, last_sync_id, last_sync_timestamp, server_call_history
            from accounts where account = ?`,
          [accountId],
        ),
      );
      if (row) await takeAccountRow(this, accountId, row);
    } catch (error) {
      console.log('SQL loadAccount error:', (error as Error).message);
    }
    if (!session.lasts) return;
    syncCursorRead(this, accountId);
    this._onContactsReady();
  },

  /** Whoever has waited for something asks this before going on. */
  _isSignedIn(account: string): boolean {
    return !this.unmounted && !this.signOut && this.state.accountId === account;
  },
});

/** The date of the last entry is lost, but the message itself is still there. */
async function recoverSyncDate(root: Nuvra, account: string, id: string): Promise<Date | null> {
  const [message] = rowsOf(
    await root.ExecuteQuery('select timestamp, unix_timestamp from messages where account = ? and msg_id = ?', [
      account,
      id,
    ]),
  );
  const seconds = Number(message?.['unix_timestamp']);
  const date = dateIn(message?.['timestamp']) ?? (seconds ? new Date(seconds * 1000) : null);
  if (!date) return null;
  timestampedLog('[account] recovered last_sync_timestamp from messages for', id, '->', date.toISOString());
  const values = [JSON.stringify(date), account];
  root
    .ExecuteQuery('update accounts set last_sync_timestamp = ? where account = ?', values)
    .catch((error: Error) => console.log('The date of the last synchronisation is not stored:', error.message));
  return date;
}

/** Dates are stored as JSON, by some earlier versions as plain text. */
function dateIn(value: unknown): Date | null {
  const date = new Date(textOrEmpty(value).replace(/^"|"$/g, ''));
  return Number.isNaN(date.getTime()) ? null : date;
}

async function takeAccountRow(root: Nuvra, account: string, row: Row): Promise<void> {
  const keys = {
    public: textOrEmpty(row['public_key']),
    // A key that is there but can't be read must not count as none: another one would take its place.
    private: await phone.secrets.reveal(textOrEmpty(row['private_key'])),
  };
  const lastSyncId = textOrEmpty(row['last_sync_id']) || null;
  const lastSyncTimestamp =
    dateIn(row['last_sync_timestamp']) ?? (lastSyncId ? await recoverSyncDate(root, account, lastSyncId) : null);
  if (!root._isSignedIn(account)) return;

  const existsLocal = Boolean(keys.public && keys.private);
  if (existsLocal) {
    root._pendingKeyModal = false;
    timestampedLog('[account] [pgp] private keys loaded');
  }
  root._keysLoadedForAccount = account;
  const calls = row['server_call_history'];
  root._takeStoredHistory(typeof calls === 'string' ? calls : null);
  const keyStatus = withNews(root.state.keyStatus, { existsLocal });
  root.setState({ keys, keyStatus, lastSyncId, lastSyncTimestamp });
  if (root._isSignedIn(account)) followAccountRow(root);
}

function followAccountRow(root: Nuvra): void {
  root._maybeTriggerPushPermissionAfterKeys('sqlLoad');
  void root._initConversationRemoveFloor();
  root._session.after(PENDING_ACTIONS_AFTER_MS, () => void root.checkPendingActions());
  const { password, serverSettingsUrl } = root.state;
  if (password && serverSettingsUrl) root.refreshAccountInfo().catch(() => undefined);
}

/** A registration may have come first: its synchronisation waits for the place to start from. */
function syncCursorRead(root: Nuvra, account: string): void {
  root._syncCursorHydratedFor = account;
  if (!root._pendingRegisteredSync) return;
  timestampedLog('[journal] SQL cursor hydrated — running deferred post-register sync');
  root._requestRegisteredJournalSync();
}

/** For that the whole history is read: the user sees the contacts first. */
async function logStoredMessages(root: Nuvra, account: string): Promise<void> {
  await root.waitForContactsLoaded();
  if (!root._isSignedIn(account)) return;
  const count = await root.ExecuteQuery('select count(*) as count from messages where account = ?', [account]).then(
    ({ rows }) => rows.item(0)['count'],
    () => '?',
  );
  timestampedLog('[storage] messages in SQL at start:', count, 'for', account);
  await root.healEmptyTextMessages(account);
}
