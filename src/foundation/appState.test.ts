import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { usePhone } from '../platform/phone';
import { AppStates } from './appState';
import { openDatabase, type SqlDatabase } from './database';
import { createTables } from './schema';

const ALICE = 'alice@a.test';
let db: SqlDatabase;
let states: AppStates;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  usePhone(startRun(memoryPhone('alice')).phone);
  db = await openDatabase('nuvra.db');
  await createTables(db);
  await db.execute('insert into accounts (account, app_state) values (?, ?)', [
    ALICE,
    '{"location":{"shares":1},"other":{}}',
  ]);
  states = new AppStates();
  states.database = db;
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const stored = async (): Promise<unknown> => {
  const { rows } = await db.execute('select app_state from accounts where account = ?', [ALICE]);
  return JSON.parse(String(rows.item(0)['app_state']));
};
const updates = (): number =>
  vi.mocked(db.execute).mock.calls.filter(([text]) => text.startsWith('update accounts')).length;

test('a burst of changes is stored once, a quarter of a second after the last', async () => {
  vi.spyOn(db, 'execute');
  vi.useFakeTimers();
  await states.writeNamespace(ALICE, 'location', { shares: 2 });
  await vi.advanceTimersByTimeAsync(200);
  await states.writeNamespace(ALICE, 'calls', { muted: true });
  await vi.advanceTimersByTimeAsync(249);
  expect(updates()).toBe(0);
  await vi.advanceTimersByTimeAsync(1);
  vi.useRealTimers();
  expect(await stored()).toEqual({ location: { shares: 2 }, calls: { muted: true }, other: {} });
  expect(updates()).toBe(1);
});

test('a change that is stored at once is not stored again later', async () => {
  vi.spyOn(db, 'execute');
  vi.useFakeTimers();
  await states.writeNamespace(ALICE, 'location', { shares: 0 });
  await states.persistNow(ALICE);
  await vi.advanceTimersByTimeAsync(1000);
  expect(updates()).toBe(1);
  expect(await stored()).toMatchObject({ location: { shares: 0 } });
});

test('of two first reads at once, neither undoes what the other changed', async () => {
  const [first, second] = await Promise.all([states.read(ALICE), states.read(ALICE)]);
  expect(first).toBe(second);
});

test('what is written while the record cannot be read replaces nothing else', async () => {
  states.database = null;
  expect(await states.readNamespace(ALICE, 'location')).toEqual({});
  await states.writeNamespace(ALICE, 'calls', { muted: true });
  await states.persistNow(ALICE);
  states.database = db;
  await states.persistNow(ALICE);
  expect(await stored()).toEqual({ location: { shares: 1 }, other: {}, calls: { muted: true } });
});

test('what is written before the database is open is stored once the record is read', async () => {
  states.database = null;
  vi.useFakeTimers();
  await states.writeNamespace(ALICE, 'calls', { muted: true });
  await vi.advanceTimersByTimeAsync(1000);
  states.database = db;
  vi.useRealTimers();
  await states.read(ALICE);
  await expect.poll(stored).toMatchObject({ location: { shares: 1 }, calls: { muted: true } });
});

test.each(['not JSON', '[1]', 'null', '', null])('a stored %j reads as empty and is written over', async (text) => {
  await db.execute('update accounts set app_state = ?', [text]);
  expect(await states.readNamespace(ALICE, 'location')).toEqual({});
  await states.writeNamespace(ALICE, 'location', { shares: 3 });
  await states.persistNow(ALICE);
  expect(await stored()).toEqual({ location: { shares: 3 } });
});
