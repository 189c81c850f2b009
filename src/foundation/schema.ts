import { rowsOf, type SqlDatabase } from './database';
import { accounts } from './tables/accounts';
import { contacts } from './tables/contacts';
import { messages } from './tables/messages';
import { removedMessages } from './tables/removedMessages';
import { creation, type Table } from './tables/table';

const TABLES = [messages, contacts, accounts, removedMessages];

const VERSIONS = `create table if not exists versions
  (id integer primary key autoincrement, "table" text unique, version integer not null)`;
const GROUPS = creation('contacts_groups', {
  columns: { account: 'text not null', group_id: 'text not null', name: 'text' },
  key: 'account, group_id',
});

/** Makes what is missing, and brings an older database up to date. What fails is logged and tried again next time. */
export async function createTables(db: SqlDatabase): Promise<void> {
  const creations = [VERSIONS, ...TABLES.map((table) => creation(table.name, table)), GROUPS];
  await Promise.all(creations.map((text) => logFailure('SQL table creation error:', db.execute(text))));
  await Promise.all(TABLES.map((table) => bringUpToDate(db, table)));
}

async function bringUpToDate(db: SqlDatabase, table: Table): Promise<void> {
  await logFailure('upgradeSQLTables error:', upgradeTable(db, table));
  await Promise.all(
    Object.entries(table.indexes ?? {}).map(([name, on]) =>
      logFailure('SQL idx creation error:', db.execute(`create index if not exists ${name} on ${table.name} ${on}`)),
    ),
  );
}

/** Never fails: a column that is there already is what the caller wants. */
export async function ensureColumn(db: SqlDatabase, table: string, column: string, type: string): Promise<void> {
  try {
    await db.execute(`alter table ${table} add column ${column} ${type}`);
    console.log('ensureColumn: added missing column', `${table}.${column}`);
  } catch (error) {
    const { message } = error as Error;
    if (!/duplicate column|already exists/i.test(message))
      console.log('ensureColumn error for', `${table}.${column}:`, message);
  }
}

async function upgradeTable(db: SqlDatabase, table: Table): Promise<void> {
  await addMissingColumns(db, table);
  const [row] = rowsOf(await db.execute('select version from versions where "table" = ?', [table.name]));
  if (!row) {
    await db.execute('insert into versions ("table", version) values (?, ?)', [table.name, table.version]);
    return;
  }
  const stored = row['version'] as number;
  if (stored >= table.version) return;
  console.log('SQL Table', table.name, 'must have version', table.version, 'and it has', stored);
  for (const [version, statements] of Object.entries(table.steps))
    if (Number(version) > stored) await runStep(db, table.name, Number(version), statements);
  await runStep(db, table.name, table.version, []);
}

async function addMissingColumns(db: SqlDatabase, { name, columns }: Table): Promise<void> {
  const found = rowsOf(await db.execute('select name from pragma_table_info(?)', [name]));
  const present = new Set(found.map((row) => row['name']));
  const missing = Object.entries(columns).filter(([column]) => !present.has(column));
  // Rows that are there already have no value for it yet.
  await Promise.all(missing.map(([column, type]) => ensureColumn(db, name, column, type.replace(/ not null$/, ''))));
}

/** Together with its mark: an interrupted step leaves no trace, a finished one never runs again. */
function runStep(db: SqlDatabase, table: string, version: number, statements: string[]): Promise<void> {
  return new Promise((done, failed) =>
    db.transaction(
      (tx) => {
        for (const text of statements) tx.executeSql(text);
        tx.executeSql('update versions set version = ? where "table" = ?', [version, table]);
      },
      failed,
      done,
    ),
  );
}

async function logFailure(what: string, work: Promise<unknown>): Promise<void> {
  try {
    await work;
  } catch (error) {
    console.log(what, (error as Error).message);
  }
}
