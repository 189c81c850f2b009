import type { SAHPoolUtil } from '@sqlite.org/sqlite-wasm';
import { loadSqlite } from '../storage/loadSqlite';
import { isNoSpace, NO_SPACE } from '../storage/noSpace';
import { type Answers, SqliteEngine, type Statement } from '../storage/sqliteEngine';
import { serveCalls } from './workerCalls';

/** A page that was closed in the middle of its work gives its files back a little later. */
const FREED_WITHIN_MS = 20_000;
const TRY_AGAIN_MS = 100;

const phone = self.name; // each phone has a pool of its own, with two files for each database
const sqlite = await loadSqlite();
const pool = await openPool();
const engine = new SqliteEngine(sqlite, (name) => {
  const db = new pool.OpfsSAHPoolDb(`/${name}`);
  // In this order: without exclusive locking there is no write-ahead log here.
  for (const pragma of ['locking_mode=exclusive', 'journal_mode=wal', 'synchronous=normal'])
    db.exec(`pragma ${pragma}`);
  return db;
});

interface OpenFile {
  write(...given: unknown[]): number;
}
const { prototype: openFile } = (self as unknown as { FileSystemSyncAccessHandle: { prototype: OpenFile } })
  .FileSystemSyncAccessHandle;
const { write } = openFile;
let isFull = false;

/** To SQLite, whatever goes wrong here is a "disk I/O error". */
openFile.write = function (...given) {
  try {
    return write.apply(this, given);
  } catch (error) {
    isFull = isNoSpace(error);
    throw error;
  }
};

const operations = {
  run(database: string, statements: Statement[]): Answers {
    isFull = false;
    const { answers, error } = engine.run(database, statements);
    return error === undefined ? { answers } : { answers, error: isFull ? NO_SPACE : error };
  },
};
export type SqliteOperations = typeof operations;
serveCalls(operations);

async function openPool(since = Date.now()): Promise<SAHPoolUtil> {
  const options = {
    name: `pool-${phone}`,
    directory: `phones/${phone}/sqlite`,
    initialCapacity: 16,
    preserveOnInitFailure: true, // otherwise the library deletes what it can't open
    forceReinitIfPreviouslyFailed: true,
  };
  try {
    return await sqlite.installOpfsSAHPoolVfs(options);
  } catch (error) {
    const isInUse = (error as Error).name === 'NoModificationAllowedError';
    if (!isInUse || Date.now() - since > FREED_WITHIN_MS) throw error;
    await new Promise((later) => setTimeout(later, TRY_AGAIN_MS));
    return openPool(since);
  }
}
