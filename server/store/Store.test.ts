// @vitest-environment node
import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { Store } from './Store';

const add = (store: Store, account: string): number =>
  store.run('insert into escrow (account, data, etag) values (?, ?, ?)', account, '', '');
const accounts = (store: Store): string[] =>
  store.list<{ account: string }>('select account from escrow').map(({ account }) => account);

test('work that fails takes back its own writes and words, not those of others', async () => {
  const store = new Store(null, () => {});
  const told: string[] = [];
  const work = (account: string, fails: boolean) => (): void => {
    add(store, account);
    store.whenSafe(() => told.push(account));
    if (fails) throw new Error('failed');
  };
  store.atomically(work('alice', false));
  expect(() => store.atomically(work('mallory', true))).toThrow('failed');
  store.atomically(work('bob', false));
  expect(told).toEqual([]);
  await setImmediate();
  expect(told).toEqual(['alice', 'bob']);
  expect(accounts(store)).toEqual(told);
  store.close();
});

test('what the disk refused is confirmed to nobody, and the next work goes on', async () => {
  const told: string[] = [];
  const store = new Store(null, () => told.push('lost'));
  add(store, 'alice');
  store.whenSafe(() => told.push('alice'));
  store.find('rollback'); // as SQLite does by itself when the disk fails
  await setImmediate();
  add(store, 'bob');
  store.whenSafe(() => told.push('bob'));
  await setImmediate();
  expect(told).toEqual(['lost', 'bob']);
  expect(accounts(store)).toEqual(['bob']);
  store.close();
});
