import { beforeEach, expect, test, vi } from 'vitest';
import type { PhoneBody } from '../phone/PhoneBody';
import type { Nuvra } from '../src/core/Nuvra';
import { rowsOf } from '../src/foundation/database';
import type { Row } from '../src/platform/database';
import { memoryPhone, startRun } from './memoryPhone';
import { openApp } from './openApp';

const ALICE = 'alice@alpha.test';
let alice: PhoneBody;

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  alice = memoryPhone('alice');
});

/** What an earlier run of the app has left on the phone. */
async function leaveBehind(...statements: string[]): Promise<void> {
  const run = startRun(alice);
  const db = await run.phone.databases.open('nuvra.db');
  for (const text of statements) await db.executeSql(text);
  run.end();
}

const rows = async (nuvra: Nuvra, text: string): Promise<Row[]> => rowsOf(await nuvra.ExecuteQuery(text));

test('a phone that skipped many updates keeps its keys and contacts', async () => {
  await leaveBehind(
    'create table versions (id integer primary key autoincrement, "table" text unique, version integer not null)',
    `insert into versions ("table", version) values ('accounts', 10), ('contacts', 3)`,
    'create table accounts (account text primary key, password text, private_key text, public_key text, last_sync_id text)',
    `insert into accounts (account) values ('${ALICE}')`,
    'create table keys (account text, private_key text, public_key text, last_sync_id text)',
    `insert into keys values ('${ALICE}', 'private', 'public', '7')`,
    'create table contacts (account text, uri text, name text, primary key (account, uri))',
    `insert into contacts values ('${ALICE}', 'bob@alpha.test', 'Bob'), ('${ALICE}', 'carol@alpha.test', 'Carol')`,
  );
  const { nuvra, close } = await openApp(alice);
  expect(
    await rows(nuvra, `select "table", version from versions where "table" <> 'messages' order by "table"`),
  ).toEqual([
    { table: 'accounts', version: 23 },
    { table: 'contacts', version: 16 },
    { table: 'removed_messages', version: 1 },
  ]);
  expect(await rows(nuvra, 'select private_key, public_key, last_sync_id from accounts')).toEqual([
    { private_key: 'private', public_key: 'public', last_sync_id: '7' },
  ]);
  expect(await rows(nuvra, 'select name from contacts order by name')).toEqual([{ name: 'Bob' }, { name: 'Carol' }]);
  close();
});

test('a message that has expired is gone at the next start', async () => {
  (await openApp(alice)).close();
  await leaveBehind(
    `insert into messages (account, msg_id, expire) values ('${ALICE}', 'old', unixepoch() - 2),
      ('${ALICE}', 'young', unixepoch() + 60), ('${ALICE}', 'everlasting', 0)`,
  );
  const { nuvra, close } = await openApp(alice);
  await expect
    .poll(() => rows(nuvra, 'select msg_id from messages order by msg_id'))
    .toEqual([{ msg_id: 'everlasting' }, { msg_id: 'young' }]);
  close();
});

test('a phone that cannot open its database says so', async () => {
  const open = (): Promise<never> => Promise.reject(new Error('disk I/O error'));
  const { close } = await openApp(alice, (phone) => ({ ...phone, databases: { open } }));
  await expect.poll(() => document.body.textContent).toContain('The data on this phone cannot be openeddisk I/O error');
  close();
});
