import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import type { Database, Row, Value } from '../../src/platform/database';

const openDatabase = async (body = memoryPhone('alice')): Promise<Database> =>
  startRun(body).phone.databases.open('nuvra.db');

async function rowsOf(database: Database, text: string, values?: Value[]): Promise<Row[]> {
  const { rows } = await database.executeSql(text, values);
  return Array.from({ length: rows.length }, (_, index) => rows.item(index));
}

/** One transaction of statements; answers how it ended. */
const together = (database: Database, ...texts: string[]): Promise<string> =>
  new Promise((ended) =>
    database.transaction(
      (tx) => texts.forEach((text) => tx.executeSql(text)),
      (error) => ended(error.message),
      () => ended('done'),
    ),
  );

test('transactions that nobody waits for run in the order in which they were started', async () => {
  const database = await openDatabase();
  const heard: string[] = [];
  database.transaction((tx) => tx.executeSql('create table steps(name text)'));
  database.transaction(
    (tx) => {
      tx.executeSql("insert into steps values('first')", [], (again) => {
        heard.push('result');
        again.executeSql("insert into steps values('added by a callback')");
      });
    },
    undefined,
    () => heard.push('committed'),
  );
  database.transaction((tx) => tx.executeSql("insert into steps values('second')"));
  expect(await rowsOf(database, 'select name from steps')).toEqual([
    { name: 'first' },
    { name: 'added by a callback' },
    { name: 'second' },
  ]);
  expect(heard).toEqual(['result', 'committed']);
});

test('a failed statement takes its transaction back, and no other', async () => {
  const database = await openDatabase();
  await together(database, 'create table people(name text unique)');
  const insert = (name: string): string => `insert into people values('${name}')`;
  const outcomes = [
    together(database, insert('alice')),
    together(database, insert('bob'), insert('alice')),
    together(database, insert('carol')),
    together(database, 'alter table people add column name text'),
  ];
  expect(await Promise.all(outcomes)).toEqual([
    'done',
    expect.stringContaining('UNIQUE constraint failed: people.name'),
    'done',
    expect.stringContaining('duplicate column'),
  ]);
  expect(await rowsOf(database, 'select name from people')).toEqual([{ name: 'alice' }, { name: 'carol' }]);
});

test('a failure that its statement deals with stops nothing', async () => {
  const database = await openDatabase();
  await together(database, 'create table people(name text unique)', "insert into people values('alice')");
  const ended = await new Promise((done, failed) =>
    database.transaction(
      (tx) => {
        tx.executeSql("insert into people values('alice')", [], undefined, () => false);
        tx.executeSql("insert into people values('bob')");
      },
      failed,
      () => done('done'),
    ),
  );
  expect(ended).toBe('done');
  expect(await rowsOf(database, 'select count(*) as count from people')).toEqual([{ count: 2 }]);
});

test('a failure that nobody listens for is reported as an error of the app', async () => {
  const reported: unknown[] = [];
  const { databases } = startRun(memoryPhone('alice'), (error) => reported.push(error)).phone;
  const database = await databases.open('nuvra.db');
  database.transaction((tx) => tx.executeSql('select 1', [], () => expect.fail('a broken callback')));
  await expect.poll(() => reported).toMatchObject([{ message: 'a broken callback' }]);
});

test('an app that is killed leaves no half transaction, and holds up nobody', async () => {
  const body = memoryPhone('alice');
  const killed = startRun(body);
  const database = await killed.phone.databases.open('nuvra.db');
  await together(database, 'create table rows(number int)', 'insert into rows values(1)');
  const heard: string[] = [];
  database.transaction(
    (tx) => {
      tx.executeSql('insert into rows values(2)', [], () => {
        killed.end();
        tx.executeSql('insert into rows values(3)');
      });
    },
    () => heard.push('failed'),
    () => heard.push('done'),
  );
  database.transaction((tx) => tx.executeSql('insert into rows values(4)'));

  expect(await rowsOf(await openDatabase(body), 'select number from rows')).toEqual([{ number: 1 }]);
  expect(heard).toEqual([]);
});

test('values come back as they went in', async () => {
  const database = await openDatabase();
  await together(database, 'create table messages(id integer primary key, content blob)');
  const [bytes, noBytes, largest] = [new Uint8Array([0, 255]), new Uint8Array(), Number.MAX_SAFE_INTEGER];
  const contents = ['text in a blob column', '', 'a\0b', '👋', bytes, noBytes, null, 1.5, largest, -largest];
  for (const content of contents) await database.executeSql('insert into messages(content) values(?)', [content]);
  expect((await rowsOf(database, 'select content from messages order by id')).map((row) => row['content'])).toEqual(
    contents,
  );
});

test("local times are those of the phone's time zone", async () => {
  const [row] = await rowsOf(await openDatabase(), "select strftime('%H:%M', 0, 'unixepoch', 'localtime') as time");
  expect(row!['time']).toBe(new Date(0).toTimeString().slice(0, 5));
});

test('closing a second handle leaves the first one open', async () => {
  const { databases } = startRun(memoryPhone('alice')).phone;
  const [main, view] = [await databases.open('nuvra.db'), await databases.open('nuvra.db')];
  await together(main, 'create table rows(number int)');
  await view.close();
  expect(await together(main, 'insert into rows values(1)')).toBe('done');
  await expect(view.executeSql('select * from rows')).rejects.toThrow('closed');
});
