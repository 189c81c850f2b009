import type { AppState, Namespace } from '../foundation/appState';
import { neverStarted, openDatabase, type SqlResultSet } from '../foundation/database';
import { isNoSpace, NOT_ENOUGH_SPACE } from '../foundation/noSpace';
import { createTables, ensureColumn } from '../foundation/schema';
import type { Value } from '../platform/database';
import { operations } from './operations';

const DATABASE_NAME = 'nuvra.db';
const now = (): number => Math.floor(Date.now() / 1000);

/** By then the notice has gone. */
const TELL_AGAIN_AFTER_MS = 5000;

const queries = operations({
  /** One statement. They run in the order issued, so nobody needs to wait for one to issue the next. */
  async ExecuteQuery(text: string, values: Value[] = []): Promise<SqlResultSet> {
    if (!this.db) throw neverStarted(new Error('The database is not open'), text);
    try {
      return await this.db.execute(text, values);
    } catch (error) {
      if (isNoSpace(error)) this._tellFullPhone();
      throw error;
    }
  },

  /** Whatever the user has just changed looks changed, and is not. */
  _tellFullPhone(): void {
    if (Date.now() - this._toldFullPhoneAt < TELL_AGAIN_AFTER_MS) return;
    this._toldFullPhoneAt = Date.now();
    this.postSystemNotification(NOT_ENOUGH_SPACE, { body: 'What you change now is not kept.' });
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
      if (!this.app.owned.lasts) return await db.close();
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
