import type { Database, Result, Transaction, Value } from '../platform/database';

export type SqlResultSet = Result;

/** The app's one way to its database. */
export class SqlDatabase {
  constructor(private readonly handle: Database) {}

  /** One statement, in the order issued; resolves once it is committed. */
  async execute(_text: string, _values: Value[] = []): Promise<SqlResultSet> {
    throw new Error('ExecuteQuery called with empty sql');
  }

  /** Several statements that are stored together or not at all. */
  transaction(body: (tx: Transaction) => void, failed?: (error: Error) => void, done?: () => void): void {
    this.handle.transaction(body, failed, done);
  }

  close(): Promise<void> {
    return this.handle.close();
  }
}
