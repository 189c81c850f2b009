import type { Database, Result, Row, Transaction, Value } from '../platform/database';
import { phone } from '../platform/phone';
import { timestampedLog } from './log';

export type SqlResultSet = Result;

export const rowsOf = ({ rows }: SqlResultSet): Row[] =>
  Array.from({ length: rows.length }, (_, index) => rows.item(index));

interface Statement {
  text: string;
  values: Value[];
  result?: SqlResultSet;
  resolve(result: SqlResultSet): void;
  reject(error: Error): void;
}

const ANSWER_TIMEOUT_MS = 60_000;

const start = (text: string): string => text.slice(0, 120);
const orElse = (error: Error | undefined, message: string): Error => (error?.message ? error : new Error(message));

/** Logs why a statement never reached the database, and answers the error for its caller. */
export function neverStarted(error: Error, text: string): Error {
  timestampedLog(`[sql] transaction threw: ${error.message} :: ${start(text)}`);
  return error;
}

/** A failed statement stops no other. What succeeded is reported after the commit. */
function runEachForItself(handle: Database, statements: Statement[]): void {
  const unanswered = new Set(statements);
  const first = statements[0]!.text;
  const fail = (error: Error): void => {
    phone.timers.cancel(watchdog);
    for (const { reject } of unanswered) reject(error);
    unanswered.clear();
  };
  const watchdog = phone.timers.after(ANSWER_TIMEOUT_MS, () => {
    timestampedLog(`[sql] QUERY TIMED OUT after 60s — no callback from the database driver: ${start(first)}`);
    fail(new Error('SQL query timed out after 60s'));
  });
  /** By itself it takes the database one answer, and with a transaction around it two. */
  const runAlone = async (statement: Statement): Promise<void> => {
    try {
      statement.result = await handle.executeSql(statement.text, statement.values);
      committed();
    } catch (error) {
      fail(orElse(error as Error, 'SQL statement failed'));
    }
  };
  const issue = (tx: Transaction, statement: Statement): void =>
    tx.executeSql(
      statement.text,
      statement.values,
      (_, result) => {
        statement.result = result;
      },
      (_, error) => {
        unanswered.delete(statement);
        statement.reject(orElse(error, 'SQL statement failed'));
        return false;
      },
    );
  const committed = (): void => {
    phone.timers.cancel(watchdog);
    for (const { resolve, result } of unanswered) resolve(result!);
  };
  const failed = (error: Error): void => {
    if (unanswered.size > 0) timestampedLog(`[sql] transaction failed: ${error?.message} :: ${start(first)}`);
    fail(orElse(error, 'SQL transaction failed'));
  };
  if (statements.length === 1) return void runAlone(statements[0]!);
  try {
    handle.transaction((tx) => statements.forEach((statement) => issue(tx, statement)), failed, committed);
  } catch (error) {
    fail(neverStarted(error as Error, first));
  }
}

/**
 * The app's one way to its database. Everything runs in the order in which it was issued, so nobody has to wait for one
 * statement before issuing the next.
 */
export class SqlDatabase {
  /** Statements issued in this turn. They share a transaction: a thousand of them cost one commit. */
  private issued: Statement[] = [];

  constructor(private readonly handle: Database) {}

  /** Runs one statement for itself: it fails alone. Resolves once its changes are safe. */
  execute(text: string, values: Value[] = []): Promise<SqlResultSet> {
    if (!text) return Promise.reject(new Error('ExecuteQuery called with empty sql'));
    return new Promise((resolve, reject) => {
      if (this.issued.push({ text, values, resolve, reject }) === 1) queueMicrotask(() => this.runIssued());
    });
  }

  /** Several statements that are stored together or not at all. */
  transaction(body: (tx: Transaction) => void, failed?: (error: Error) => void, done?: () => void): void {
    this.runIssued();
    this.handle.transaction(body, failed, done);
  }

  async close(): Promise<void> {
    this.runIssued();
    await this.handle.close();
  }

  private runIssued(): void {
    if (this.issued.length === 0) return;
    const statements = this.issued;
    this.issued = [];
    runEachForItself(this.handle, statements);
  }
}

export async function openDatabase(name: string): Promise<SqlDatabase> {
  const handle = await phone.databases.open(name);
  console.log('SQL database', name, 'opened');
  try {
    for (const pragma of ['journal_mode = WAL', 'synchronous = NORMAL', 'busy_timeout = 5000'])
      await handle.executeSql(`PRAGMA ${pragma}`);
  } catch (error) {
    console.log('SQL pragma setup error:', (error as Error).message);
  }
  return new SqlDatabase(handle);
}
