import { loadSqlite } from '../storage/loadSqlite';
import { SqliteEngine, type Statement } from '../storage/sqliteEngine';
import { serveCalls } from './workerCalls';

const phone = self.name; // each phone has a pool of its own, with two files for each database
const sqlite = await loadSqlite();
const pool = await sqlite.installOpfsSAHPoolVfs({
  name: `pool-${phone}`,
  directory: `phones/${phone}/sqlite`,
  initialCapacity: 16,
});
const engine = new SqliteEngine(sqlite, (name) => {
  const db = new pool.OpfsSAHPoolDb(`/${name}`);
  // In this order: without exclusive locking there is no write-ahead log here.
  for (const pragma of ['locking_mode=exclusive', 'journal_mode=wal', 'synchronous=normal'])
    db.exec(`pragma ${pragma}`);
  return db;
});

const operations = { run: (database: string, statements: Statement[]) => engine.run(database, statements) };
export type SqliteOperations = typeof operations;
serveCalls(operations);
