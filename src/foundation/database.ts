import type { Database, Result, Row, Transaction, Value } from '../platform/database';
import { phone } from '../platform/phone';
import { timestampedLog } from './log';
import { noticeSleep } from './sleep';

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

/** Statements that were issued together. Each fails for itself; what succeeded is reported once it is committed. */
class Batch {
  private readonly unanswered: Set<Statement>;
  private readonly first: string;
  private watchdog = this.watch();

  constructor(statements: Statement[]) {
    this.unanswered = new Set(statements);
    this.first = statements[0]!.text;
  }

  run(handle: Database): void {
    const [statement, ...more] = this.unanswered;
    if (more.length === 0) void this.runAlone(handle, statement!);
    else this.runTogether(handle);
  }

  /** Without a transaction around it, the database answers once instead of twice. */
  private async runAlone(handle: Database, statement: Statement): Promise<void> {
    try {
      statement.result = await handle.executeSql(statement.text, statement.values);
      this.committed();
    } catch (error) {
      this.failed(orElse(error as Error, 'SQL statement failed'));
    }
  }

  private runTogether(handle: Database): void {
    const rolledBack = (error: Error): void => {
      if (this.unanswered.size > 0)
        timestampedLog(`[sql] transaction failed: ${error?.message} :: ${start(this.first)}`);
      this.failed(orElse(error, 'SQL transaction failed'));
    };
    try {
      handle.transaction(
        (tx) => {
          for (const statement of this.unanswered) this.issue(tx, statement);
        },
        rolledBack,
        () => this.committed(),
      );
    } catch (error) {
      this.failed(neverStarted(error as Error, this.first));
    }
  }

  private issue(tx: Transaction, statement: Statement): void {
    tx.executeSql(
      statement.text,
      statement.values,
      (_, result) => {
        statement.result = result;
      },
      (_, error) => {
        this.unanswered.delete(statement);
        statement.reject(orElse(error, 'SQL statement failed'));
        return false; // the others go on
      },
    );
  }

  private committed(): void {
    phone.timers.cancel(this.watchdog);
    for (const { resolve, result } of this.unanswered) resolve(result!);
  }

  private failed(error: Error): void {
    phone.timers.cancel(this.watchdog);
    for (const { reject } of this.unanswered) reject(error);
    this.unanswered.clear();
  }

  private watch(): number {
    const hasSlept = noticeSleep(ANSWER_TIMEOUT_MS);
    return phone.timers.after(ANSWER_TIMEOUT_MS, () => {
      // So has the database: it gets its time anew.
      if (hasSlept()) this.watchdog = this.watch();
      else this.timedOut();
    });
  }

  private timedOut(): void {
    timestampedLog(`[sql] QUERY TIMED OUT after 60s — no callback from the database driver: ${start(this.first)}`);
    this.failed(new Error('SQL query timed out after 60s'));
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
    new Batch(statements).run(this.handle);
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
