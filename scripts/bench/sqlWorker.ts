import { loadSqlite } from '../../phone/storage/loadSqlite';
import { type Answers, SqliteEngine, type Statement } from '../../phone/storage/sqliteEngine';

const sqlite = await loadSqlite();
const engine = new SqliteEngine(sqlite, () => new sqlite.oo1.DB(':memory:'));

export const answer = (name: string, statements: Statement[]): Answers => engine.run(name, statements);
