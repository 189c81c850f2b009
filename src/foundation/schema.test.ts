import { beforeEach, expect, test, vi } from 'vitest';
import { memoryGround } from '../../phone/memory/memoryGround';
import { PhoneDatabases } from '../../phone/storage/databases';
import type { RunSql } from '../../phone/storage/sqliteEngine';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import type { Row, Value } from '../platform/database';
import { usePhone } from '../platform/phone';
import { openDatabase, rowsOf, type SqlDatabase } from './database';
import { createTables } from './schema';

const { phone: rest } = startRun(memoryPhone('alice'));
let runSql: RunSql;
let databases: PhoneDatabases;
let beforeCall: () => void;

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  newPhone();
});

function newPhone(): void {
  ({ runSql } = memoryGround());
  beforeCall = () => undefined;
  databases = new PhoneDatabases((...call) => {
    beforeCall();
    return runSql(...call);
  });
}

/** What a start of the app does with its database. Answers null when the app was killed meanwhile. */
async function startApp(killAtCall?: number): Promise<SqlDatabase | null> {
  const run = new AbortController();
  const killed = new Promise<null>((over) => run.signal.addEventListener('abort', () => over(null)));
  let calls = 0;
  beforeCall = () => {
    if (++calls === killAtCall) run.abort();
  };
  usePhone({ ...rest, databases: databases.facility({ over: run.signal, reportError: console.error }) });
  const opened = openDatabase('nuvra.db').then(async (db) => {
    await createTables(db);
    return db;
  });
  return Promise.race([opened, killed]);
}

const rows = async (db: SqlDatabase, text: string): Promise<Row[]> => rowsOf(await db.execute(text));

const versions = async (db: SqlDatabase): Promise<Record<string, Value>> =>
  Object.fromEntries((await rows(db, 'select * from versions')).map((row) => [row['table'], row['version']]));

async function seed(...statements: string[]): Promise<void> {
  const { error } = await runSql(
    'nuvra.db',
    statements.map((text) => ({ text })),
  );
  if (error) throw new Error(error);
}

const OLD_VERSIONS =
  'create table versions (id integer primary key autoincrement, "table" text unique, version integer)';

/** As a phone that skipped years of updates has it. */
const seedOldPhone = (): Promise<void> =>
  seed(
    OLD_VERSIONS,
    `insert into versions ("table", version) values ('contacts', 3), ('accounts', 10)`,
    `create table accounts (account text primary key, password text, active text, dnd text, reject_anonymous text,
      reject_non_contacts text, chat_sounds text, private_key text, public_key text, last_sync_id text,
      last_sync_timestamp text)`,
    `insert into accounts (account, password, active) values ('alice@a.test', 'secret', '1')`,
    'create table keys (account text primary key, private_key text, public_key text, last_sync_id text)',
    `insert into keys values ('alice@a.test', 'alice private', 'alice public', 'j7'), ('old@a.test', 'old private', 'old public', null)`,
    `create table contacts (uri text, account text, name text, organization text, tags text, participants text,
      public_key text, timestamp integer, direction text, last_message text, last_message_id text, unread_messages text,
      last_call_media text, last_call_duration integer default 0, last_call_id text, conference integer default 0)`,
    `insert into contacts (uri, account, name, public_key) values ('bob@a.test', 'alice@a.test', 'Bob', 'bob public'),
      ('bob@a.test', 'alice@a.test', 'Bob at work', null), ('carol@a.test', null, 'Carol', null)`,
  );

async function expectEverythingCarried(db: SqlDatabase): Promise<void> {
  expect(await versions(db)).toEqual({ messages: 20, contacts: 16, accounts: 23, removed_messages: 1 });
  expect(
    await rows(db, 'select account, private_key, public_key, last_sync_id from accounts order by account'),
  ).toEqual([
    { account: 'alice@a.test', private_key: 'alice private', public_key: 'alice public', last_sync_id: 'j7' },
    { account: 'old@a.test', private_key: 'old private', public_key: 'old public', last_sync_id: null },
  ]);
  expect(
    await rows(db, 'select uri, account, name, public_key, remote_id, deleted from contacts order by name'),
  ).toEqual([
    { uri: 'bob@a.test', account: 'alice@a.test', name: 'Bob', public_key: 'bob public', remote_id: '', deleted: 0 },
    { uri: 'bob@a.test', account: 'alice@a.test', name: 'Bob at work', public_key: null, remote_id: '', deleted: 0 },
    { uri: 'carol@a.test', account: '', name: 'Carol', public_key: null, remote_id: '', deleted: 0 },
  ]);
  expect(
    await rows(db, 'select count(distinct contact_id) as ids, min(length(contact_id)) as length from contacts'),
  ).toEqual([{ ids: 3, length: 32 }]);
  const tables = await rows(
    db,
    `select name from sqlite_master where type = 'table' and name not like 'sqlite_%' order by name`,
  );
  expect(tables.map(({ name }) => name)).toEqual([
    'accounts',
    'contacts',
    'contacts_groups',
    'messages',
    'removed_messages',
    'versions',
  ]);
}

test('an update over many versions keeps every key and every contact', async () => {
  await seedOldPhone();
  await expectEverythingCarried((await startApp())!);
});

test('an update that is killed, at whatever moment, is finished by the next start', { timeout: 20_000 }, async () => {
  let killedAt = -2;
  for (let db = null; !db; ) {
    killedAt += 3; // meets the beginning, the middle and the end of transactions in turn
    newPhone();
    await seedOldPhone();
    db = await startApp(killedAt);
    await expectEverythingCarried((await startApp())!);
  }
  expect(killedAt).toBeGreaterThan(20);
});

test('contacts that an earlier update had set aside come back', async () => {
  await seedOldPhone();
  await startApp();
  await seed(
    `update versions set version = 10 where "table" = 'contacts'`,
    'create table contacts_v9 as select * from contacts',
    'delete from contacts',
  );
  await expectEverythingCarried((await startApp())!);
});

test('keys that an earlier update had failed to copy are not dropped, and newer ones stay', async () => {
  await seedOldPhone();
  const db = await startApp();
  await seed(
    `update versions set version = 11 where "table" = 'accounts'`,
    'create table keys (account, private_key, public_key, last_sync_id)',
    `insert into keys values ('alice@a.test', 'older private', 'older public', 'j1'), ('old@a.test', 'old private', 'old public', null)`,
    `update accounts set private_key = null, public_key = null where account = 'old@a.test'`,
  );
  await startApp();
  await expectEverythingCarried(db!);
});

test('a new phone gets every table at its present version, and so does one from a newer app', async () => {
  const db = (await startApp())!;
  expect(await versions(db)).toEqual({ messages: 20, contacts: 16, accounts: 23, removed_messages: 1 });
  await seed(`update versions set version = 99 where "table" = 'messages'`);
  await startApp();
  expect(await versions(db)).toEqual({ messages: 99, contacts: 16, accounts: 23, removed_messages: 1 });
});

test('old messages are shown to their account, and their table has the same columns and indexes as a new one', async () => {
  const shape = async (db: SqlDatabase | null): Promise<unknown> => [
    await rows(db!, `select name from pragma_table_info('messages') order by name`),
    await rows(db!, `select name, sql from sqlite_master where type = 'index' and sql is not null order by name`),
  ];
  const asNew = await shape(await startApp());
  newPhone();
  await seed(
    OLD_VERSIONS,
    `insert into versions ("table", version) values ('messages', 3)`,
    `create table messages (msg_id text primary key, timestamp text, unix_timestamp integer default 0, content blob,
      content_type text, from_uri text, to_uri text, sent integer, sent_timestamp text, received integer,
      received_timestamp text, expire_interval integer, deleted integer, pinned integer, pending integer, system integer,
      url text, encrypted integer default 0, direction text)`,
    `insert into messages (msg_id, from_uri, to_uri, direction) values ('1', 'alice@a.test', 'bob@a.test', 'outgoing'),
      ('2', 'bob@a.test', 'alice@a.test', 'incoming')`,
  );
  const db = await startApp();
  expect(await rows(db!, 'select msg_id, account from messages order by msg_id')).toEqual([
    { msg_id: '1', account: 'alice@a.test' },
    { msg_id: '2', account: 'alice@a.test' },
  ]);
  expect(await shape(db)).toEqual(asNew);
});

const ofOneChat = `from messages where account = 'a' and from_uri = 'a' and to_uri = 'b'`;

test('the days of a chat are counted without a look at its messages', async () => {
  const db = (await startApp())!;
  const query = `select unix_timestamp ${ofOneChat} and ifnull(deleted, 0) = 0 and category is not null`;
  const [plan] = await rows(db, `explain query plan ${query}`);
  expect(plan!['detail']).toContain('USING COVERING INDEX');
});

test.each([
  ['the newest page of a chat', `* ${ofOneChat} and ifnull(deleted, 0) = 0 order by unix_timestamp desc limit 101`],
  ['a page by category', `* ${ofOneChat} and category = 'image' order by unix_timestamp desc limit 100`],
  ['its links', `* ${ofOneChat} and category = 'text' and has_link = 1 order by unix_timestamp desc limit 100`],
  [
    'its positions',
    `* ${ofOneChat} and content_type = 'application/nuvra-location-sharing' order by unix_timestamp desc limit 1000`,
  ],
  ['what belongs to a message', `msg_id from messages where account = 'a' and related_msg_id = 'x'`],
  ['what waits to be sent', `* from messages where pending = 1 and from_uri = 'a'`],
  ['receipts that are owed', `* from messages where account = 'a' and direction = 'incoming' and received = 0`],
  [
    'what was said about messages and is still sealed',
    `* from messages where account = 'a' and encrypted = 1 and content_type = 'application/nuvra-message-metadata'`,
  ],
  ['what has expired', `* from messages where expire > 0 and expire < 5`],
])('%s is found without reading the rest', async (_, query) => {
  const db = (await startApp())!;
  const plan = (await rows(db, `explain query plan select ${query}`)).map(({ detail }) => String(detail));
  expect(plan).toEqual([expect.stringMatching(/^(SEARCH|SCAN) messages USING INDEX idx_messages_/)]);
});
