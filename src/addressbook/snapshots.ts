import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { pathSegment } from '../foundation/pathSegment';
import { phone } from '../platform/phone';
import { diffDocument, formatChanges, parseSnapshot } from './originStamp';

const WEEK_MS = 7 * 24 * 60 * 60 * 1000;

/** What this phone keeps of the server's address book, and looks up there. */
export const bookSnapshots = operations({
  /** Files that belong to the account's address book. */
  _abDumpDir(account: string): string {
    return `${phone.files.documents}/${pathSegment(account)}/addressbook`;
  },

  /** Once a week: what the server held, for the user and support. A backup of the contacts will do as well. */
  async _abDumpHistory(): Promise<void> {
    const { accountId } = this.state;
    const book = this._serverBook();
    if (!book || !accountId) return;
    try {
      const folder = `${this._abDumpDir(accountId)}/history`;
      await phone.files.makeFolder(folder).catch(() => undefined);
      const entries = await phone.files.list(folder).catch(() => []);
      if (entries.some(({ modified }) => Date.now() - modified < WEEK_MS)) return;
      if (!this._isSignedIn(accountId)) return; // the book is another account's by now
      const timestamp = new Date().toISOString();
      const { contacts, groups, policies } = book;
      const path = `${folder}/${timestamp.replace(/[:.]/g, '-')}.json`;
      const snapshot = { timestamp, account: accountId, contacts, groups, policies };
      await phone.files.writeText(path, JSON.stringify(snapshot, null, 2));
      console.log(`[ab] history snapshot ${path} (${contacts.length} contacts, ${groups.length} groups)`);
    } catch (error) {
      console.log('[ab] _abDumpHistory error', (error as Error).message);
    }
  },

  /** All files of an account that leaves this phone. */
  async _abPurgeDumpDir(account: string): Promise<void> {
    if (!account) return;
    try {
      const folder = `${phone.files.documents}/${pathSegment(account)}`;
      await phone.files.remove(folder);
      console.log('[ab] purged account dir', folder);
    } catch {}
  },

  /** Tells the log who has changed what since the last time. */
  _abLogOrigins(account: string): void {
    this._abOriginTurn = this._abOriginTurn
      .then(() => abAttributeChanges(this, account))
      .catch((error: Error) => timestampedLog('[ab] [origin] cannot attribute changes:', error.message));
  },
});

async function abAttributeChanges(root: Nuvra, account: string): Promise<void> {
  const book = root._serverBook();
  if (!book || !root._isSignedIn(account)) return;
  const key = `ab_origin_snapshot.${account}`;
  const { contacts, groups } = book;
  const before = parseSnapshot(await phone.keyValue.get(key).catch(() => null));
  const { changes, snapshot } = diffDocument({ contacts, groups }, before, root.deviceId);
  await phone.keyValue.set(key, JSON.stringify(snapshot)).catch(() => undefined);
  if (!changes)
    return timestampedLog(
      `[ab] [origin] ${account}: baseline of ${contacts.length} contact(s), ${groups.length} group(s) -- changes are attributed from the next document on`,
    );
  if (changes.length === 0) return;
  timestampedLog(`[ab] [origin] ${account}: ${changes.length} change(s) since the last document`);
  for (const line of formatChanges(changes)) timestampedLog('[ab] [origin]  ', line);
}
