import type { SqlResultSet } from '../foundation/database';
import type { Value } from '../platform/database';
import { operations } from './operations';

type Namespace = Record<string, unknown>;

const queries = operations({
  async ExecuteQuery(text: string, values: Value[] = []): Promise<SqlResultSet> {
    if (!this.db) throw new Error('The database is not open');
    return this.db.execute(text, values);
  },
  ensureColumn(_table: string, _column: string, _type: string): void {},
  async showTables(): Promise<void> {},
});

const schema = operations({
  async initSQL(): Promise<void> {},
  async createTables(): Promise<void> {},
  async upgradeSQLTables(): Promise<void> {},
  async purgeExpiredMessages(): Promise<void> {},
  async resetStorage(_days: number): Promise<void> {},
  async closeSQL(): Promise<void> {},
});

const appState = operations({
  async _readAppState(_account: string): Promise<Record<string, Namespace>> {
    return {};
  },
  async _readAppStateNamespace(_account: string, _namespace: string): Promise<Namespace> {
    return {};
  },
  async _writeAppStateNamespace(_account: string, _namespace: string, _value: Namespace): Promise<void> {},
  _scheduleAppStatePersist(_account: string): void {},
  async _flushAppStatePersist(_account: string): Promise<void> {},
  async _forceFlushAppState(_account: string): Promise<void> {},
});

export const databaseOperations = [queries, schema, appState] as const;
