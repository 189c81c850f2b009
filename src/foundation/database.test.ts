import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryGround } from '../../phone/memory/memoryGround';
import { PhoneDatabases } from '../../phone/storage/databases';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import type { Database } from '../platform/database';
import { usePhone } from '../platform/phone';
import { openDatabase, rowsOf, SqlDatabase } from './database';

let sent: string[];
let refused: string | null;
let db: SqlDatabase;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const { runSql } = memoryGround();
  sent = [];
  refused = null;
  const databases = new PhoneDatabases(async (name, statements) => {
    sent.push(...statements.map(({ text }) => text));
    const isRefused = statements.some(({ text }) => text === refused);
    const outcome = await runSql(name, isRefused ? [{ text: 'rollback' }] : statements);
    return isRefused ? { answers: [], error: 'disk I/O error' } : outcome;
  });
  const { phone, over } = startRun(memoryPhone('alice'));
  usePhone({ ...phone, databases: databases.facility({ over, reportError: console.error }) });
  db = await openDatabase('test.db');
  await db.execute('create table notes (id integer primary key, text text)');
  sent = [];
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const insert = (id: number, text: string): Promise<unknown> =>
  db.execute('insert into notes values (?, ?)', [id, text]);
const texts = async (): Promise<unknown[]> =>
  rowsOf(await db.execute('select text from notes order by id')).map((row) => row['text']);

test('statements that nobody waits for run in the order issued, and each fails alone', async () => {
  const results = Promise.allSettled([
    insert(1, 'one'),
    insert(1, 'again'),
    db.execute('insert into nowhere values (1)'),
    db.execute(`update notes set text = text || ', changed'`),
  ]);
  db.transaction((tx) => tx.executeSql('insert into notes select 2, text from notes'));
  void insert(3, 'three');
  expect(await texts()).toEqual(['one, changed', 'one, changed', 'three']);
  expect(await results).toMatchObject([
    { value: { rowsAffected: 1 } },
    { reason: { message: expect.stringContaining('UNIQUE constraint failed') } },
    { reason: { message: expect.stringContaining('no such table') } },
    { value: { rowsAffected: 1 } },
  ]);
});

test('a thousand statements cost one commit', async () => {
  await Promise.all(Array.from({ length: 1000 }, (_, id) => insert(id, 'note')));
  expect(sent.filter((text) => text === 'commit')).toHaveLength(1);
  expect(await texts()).toHaveLength(1000);
});

test('what could not be committed is not reported as stored', async () => {
  refused = 'commit';
  const lost = await Promise.allSettled([insert(1, 'lost'), insert(2, 'lost')]);
  expect(lost).toMatchObject(Array(2).fill({ reason: { message: 'disk I/O error' } }));
  refused = null;
  expect(await texts()).toEqual([]);
});

test('an empty statement is refused at once, and a silent database after a minute', async () => {
  vi.useFakeTimers();
  const silent = new SqlDatabase({ executeSql: () => new Promise(() => undefined) } as unknown as Database);
  await expect(silent.execute('')).rejects.toThrow('ExecuteQuery called with empty sql');
  const outcome = vi.fn<(error: Error) => void>();
  silent.execute('select 1').catch(outcome);
  await vi.advanceTimersByTimeAsync(59_999);
  expect(outcome).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(outcome).toHaveBeenCalledExactlyOnceWith(new Error('SQL query timed out after 60s'));
});

test('a statement that was under way when the phone fell asleep has time again once it wakes up', async () => {
  vi.useFakeTimers();
  const logged = vi.spyOn(console, 'log');
  let answer: (rows: unknown) => void = () => undefined;
  const handle = { executeSql: () => new Promise((done) => (answer = done)) };
  const asked = new SqlDatabase(handle as unknown as Database).execute('select 1');
  const settled = Promise.allSettled([asked]);
  await vi.advanceTimersByTimeAsync(1000);
  vi.setSystemTime(Date.now() + 600_000);
  await vi.advanceTimersByTimeAsync(59_000);
  answer('the rows');
  expect(await settled).toEqual([{ status: 'fulfilled', value: 'the rows' }]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(logged).not.toHaveBeenCalledWith(expect.stringContaining('QUERY TIMED OUT'));
});
