import type { Database as Sqlite, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { Value } from '../../src/platform/database';
import { NO_SPACE } from './noSpace';

export interface Statement {
  text: string;
  values?: Value[] | undefined;
}
export interface Answer {
  /** Their names travel once, and not with each row: that halves the time of a long answer. */
  columns: string[];
  rows: Value[][];
  rowsAffected: number;
}
/** The answers up to the first statement that failed, and why it did. */
export interface Answers {
  answers: Answer[];
  error?: string;
}
export type RunSql = (database: string, statements: Statement[]) => Promise<Answers>;

const utf8 = new TextDecoder('utf-8', { ignoreBOM: true });

/** The one SQLite engine. In the browser it lives in a worker; tests in Node.js call it directly. */
export class SqliteEngine {
  private readonly opened = new Map<string, Sqlite>();
  constructor(
    private readonly sqlite: Sqlite3Static,
    private readonly openFile: (name: string) => Sqlite,
  ) {}

  run(name: string, statements: Statement[]): Answers {
    const answers: Answer[] = [];
    try {
      const db = this.opened.get(name) ?? this.openFile(name);
      this.opened.set(name, db);
      for (const { text, values } of statements) answers.push(this.runOne(db, text, values));
      return { answers };
    } catch (error) {
      // The next transaction may be on its way already, and must not begin inside this one.
      if (statements.at(-1)?.text === 'commit') this.run(name, [{ text: 'rollback' }]);
      const { message, resultCode } = error as Error & { resultCode?: number };
      return { answers, error: resultCode === this.sqlite.capi.SQLITE_FULL ? NO_SPACE : message };
    }
  }

  private runOne(db: Sqlite, text: string, values: Value[] = []): Answer {
    const before = this.sqlite.capi.sqlite3_total_changes(db);
    const columns: string[] = [];
    const rows: Value[][] = [];
    db.exec({
      sql: text,
      ...(values.length ? { bind: values } : {}),
      columnNames: columns,
      rowMode: 'stmt',
      callback: ({ pointer }) => void rows.push(columns.map((_, place) => this.valueAt(pointer as number, place))),
    });
    return { columns, rows, rowsAffected: this.sqlite.capi.sqlite3_total_changes(db) === before ? 0 : db.changes() };
  }

  /** The library's own way checks every value, and takes three times as long for a long answer. */
  private valueAt(row: number, place: number): Value {
    const { capi, wasm } = this.sqlite;
    const { exports } = wasm;
    const type = exports.sqlite3_column_type(row, place);
    if (type === capi.SQLITE_NULL) return null;
    if (type !== capi.SQLITE_TEXT && type !== capi.SQLITE_BLOB) return exports.sqlite3_column_double(row, place);
    const start = exports.sqlite3_column_blob(row, place);
    const bytes = wasm.heap8u().subarray(start, start + exports.sqlite3_column_bytes(row, place));
    return type === capi.SQLITE_TEXT ? utf8.decode(bytes) : bytes.slice();
  }
}
