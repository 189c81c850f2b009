import type { AppState, Namespace } from '../foundation/appState';
import { neverStarted, openDatabase, type SqlResultSet } from '../foundation/database';
import { createTables, ensureColumn } from '../foundation/schema';
import { canonicalPeerUri } from '../messaging/peerAddresses';
import type { Value } from '../platform/database';
import { removedConversations } from '../sync/removalNotes';
import { operations } from './operations';

const DATABASE_NAME = 'nuvra.db';
const DAY_SECONDS = 24 * 60 * 60;
const now = (): number => Math.floor(Date.now() / 1000);

const queries = operations({
  /** One statement. They run in the order issued, so nobody needs to wait for one to issue the next. */
  async ExecuteQuery(text: string, values: Value[] = []): Promise<SqlResultSet> {
    if (this.db) return this.db.execute(text, values);
    throw neverStarted(new Error('The database is not open'), text);
  },

  /** For constant names only: they become part of the statement. */
  ensureColumn(table: string, column: string, type: string): void {
    if (this.db) void ensureColumn(this.db, table, column, type);
  },

  /** For the curious: fails when the database does. */
  async showTables(): Promise<void> {
    await this.ExecuteQuery(
      `select name from sqlite_master where type = 'table' and name not like 'sqlite_%' order by name`,
    );
  },
});

const store = operations({
  /** Whoever waits for `db` finds every table as it should be. */
  async initSQL(): Promise<void> {
    try {
      const db = await openDatabase(DATABASE_NAME);
      await createTables(db);
      if (this.unmounted) return await db.close();
      this.db = db;
      this._appStates.database = db;
    } catch (error) {
      // Nobody can be signed in, so the screen would stay empty.
      this._showInfo('The data on this phone cannot be opened', (error as Error).message);
      return console.log('SQL database error:', (error as Error).message);
    }
    void this.purgeExpiredMessages();
    void this._backfillMessageCategories();
    void this._backfillHasLink();
    // Lets SQLite count, now and then, so that it takes the index that leaves the fewest rows.
    void this.ExecuteQuery('pragma optimize = 0x10002').catch(() => undefined);
  },

  async closeSQL(): Promise<void> {
    // Behind what is still being stored of the accounts.
    await this._accountTurns.take('accounts', () => this._appStates.persistAll());
    await this.db?.close();
  },

  async purgeExpiredMessages(): Promise<void> {
    try {
      const { rowsAffected } = await this.ExecuteQuery('delete from messages where expire > 0 and expire < ?', [now()]);
      if (rowsAffected > 0) console.log('[expire] purged', rowsAffected, 'expired messages at startup');
    } catch (error) {
      console.log('[expire] purge failed:', (error as Error).message);
    }
  },

  /**
   * Deletes the account's messages of the last days, above a year all of them, and the journal's cursor: the server is
   * asked for them again. What it doesn't know of stays: messages that are unsent or that it refused, pinned ones, the
   * app's own notes and the chat of rooms, conversations that it was told to remove and that may have been restored here,
   * and what was stored after `lastRow`.
   */
  async resetStorage(days: number, lastRow = Number.MAX_SAFE_INTEGER): Promise<void> {
    console.log('Reset storage');
    const everything = days > 365;
    const since = everything ? -1 : Math.floor(Date.now() / 1000 - days * DAY_SECONDS);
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
});

/** The small record that each account's row carries, by namespace. */
const appState = operations({
  _readAppState(account: string): Promise<AppState> {
    return this._appStates.read(account);
  },
  _readAppStateNamespace(account: string, namespace: string): Promise<Namespace> {
    return this._appStates.readNamespace(account, namespace);
  },
  _writeAppStateNamespace(account: string, namespace: string, value: Namespace): Promise<void> {
    return this._appStates.writeNamespace(account, namespace, value);
  },
  _scheduleAppStatePersist(account: string): void {
    this._appStates.schedulePersist(account);
  },
  _flushAppStatePersist(account: string): Promise<void> {
    return this._appStates.persist(account);
  },
  /** Now, instead of a moment after the last change. */
  _forceFlushAppState(account: string): Promise<void> {
    return this._appStates.persistNow(account);
  },
});

export const databaseOperations = [queries, store, appState] as const;
