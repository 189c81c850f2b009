import { setImmediate } from 'node:timers';
import sqlite, { type JSValue } from 'node-sqlite3-wasm';
import { schema } from './schema';

/**
 * All that accounts leave with the server. What one turn of the event loop writes goes to the disk in one commit, and
 * what would tell anybody about it waits for that: a confirmation never promises more than a crash leaves behind.
 */
export class Store {
  private readonly database: InstanceType<typeof sqlite.Database>;
  private writing = false;
  private waiting: (() => void)[] = [];

  constructor(
    /** Null keeps all in memory. */
    file: string | null,
    /** Hears that the disk refused a commit: nobody who waited for it was told anything. */
    private readonly lost: (error: unknown) => void,
  ) {
    this.database = new sqlite.Database(file ?? undefined);
    // In this order: the write-ahead log works here only for a single process.
    this.database.exec('pragma locking_mode = exclusive');
    this.database.exec('pragma journal_mode = wal');
    this.database.exec('pragma synchronous = full');
    this.database.exec(schema);
  }

  /** Does all of the work, or nothing of it when it throws; then what it wanted to tell is forgotten too. */
  atomically<T>(work: () => T): T {
    this.begin();
    const told = this.waiting.length;
    this.database.exec('savepoint work');
    try {
      return work();
    } catch (error) {
      this.database.exec('rollback to work');
      this.waiting.length = told;
      throw error;
    } finally {
      this.database.exec('release work');
    }
  }

  run(sql: string, ...values: JSValue[]): number {
    this.begin();
    return this.database.run(sql, values).changes;
  }

  find<Row>(sql: string, ...values: JSValue[]): Row | null {
    return this.database.get(sql, values) as Row | null;
  }

  list<Row>(sql: string, ...values: JSValue[]): Row[] {
    return this.database.all(sql, values) as Row[];
  }

  /** Reads row by row, for results that may be larger than the reader wants to hold. */
  *each<Row>(sql: string, ...values: JSValue[]): Generator<Row> {
    const statement = this.database.prepare(sql);
    try {
      yield* statement.iterate(values) as Iterable<Row>;
    } finally {
      statement.finalize();
    }
  }

  /** Runs once everything written so far is on the disk, in the order of the calls. */
  whenSafe(tell: () => void): void {
    if (this.writing) this.waiting.push(tell);
    else tell();
  }

  safe(): Promise<void> {
    return new Promise((safe) => this.whenSafe(safe));
  }

  close(): void {
    this.commit();
    this.abandon();
  }

  /** Closes without finishing what is under way. */
  abandon(): void {
    this.writing = false;
    this.waiting = [];
    if (this.database.isOpen) this.database.close();
  }

  private begin(): void {
    if (this.writing) return;
    this.database.exec('begin');
    this.writing = true;
    setImmediate(() => this.commit());
  }

  private commit(): void {
    if (!this.writing) return;
    const waiting = this.waiting;
    this.waiting = [];
    this.writing = false;
    try {
      this.database.exec('commit');
    } catch (error) {
      if (this.database.inTransaction) this.database.exec('rollback');
      this.lost(error);
      return;
    }
    for (const tell of waiting) tell();
  }
}
