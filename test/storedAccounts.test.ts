import { expect, test } from 'vitest';
import { rowsOf } from '../src/foundation/database';
import type { Value } from '../src/platform/database';
import { addressOf, type Handset, openTown, PASSWORD } from './kit';

const ALICE = addressOf('alice');
const BOB = addressOf('bob');

/** A phone as an earlier version of the app has left it, started anew. */
async function phoneWith(accounts: Record<string, Value>[]): Promise<Handset> {
  const town = await openTown();
  const phone = await town.newPhone('alice');
  for (const row of accounts) {
    const columns = Object.keys(row);
    const places = columns.map(() => '?').join();
    await phone.nuvra.ExecuteQuery(`insert into accounts (${columns.join()}) values (${places})`, Object.values(row));
  }
  await phone.reopen();
  return phone;
}

test('of two active accounts the latest one signs in, and what is no account goes', async () => {
  const phone = await phoneWith([
    { account: ALICE, password: PASSWORD, active: 1, last_active_timestamp: '"2026-01-01T10:00:00.000Z"' },
    { account: BOB, password: PASSWORD, active: '1', last_active_timestamp: '"2026-01-02T10:00:00.000Z"' },
    { account: 'SIP:carol@alpha.test', password: PASSWORD, active: 1, last_active_timestamp: '"2026-01-03"' },
    { account: '', active: 0 },
  ]);
  await phone.registered();
  expect(phone.nuvra.state.accountId).toBe(BOB);
  const stored = await phone.nuvra.ExecuteQuery('select account, active from accounts order by account');
  expect(rowsOf(stored)).toEqual([
    { account: ALICE, active: '0' },
    { account: BOB, active: '1' },
  ]);
});

test('an active account without a password asks for it', async () => {
  const phone = await phoneWith([{ account: ALICE, active: 1, server: 'alpha.test' }]);
  await phone.shows('Sign in to continue');
  expect(phone.nuvra.state).toMatchObject({ accountId: '', accounts: { [ALICE]: 'alpha.test' }, accountPasswords: {} });
});

test('an account of another domain than the last server signs in at its own', async () => {
  const dora = addressOf('dora');
  const phone = await phoneWith([{ account: dora, password: PASSWORD, active: 1 }]);
  await phone.registered();
  expect(phone.nuvra.state).toMatchObject({ accountId: dora, nuvraDomain: 'beta.test', accountVerified: true });
});

test('the date of the last synchronisation is found again at its message', async () => {
  const phone = await phoneWith([{ account: ALICE, password: PASSWORD, active: 1, last_sync_id: 'last' }]);
  await phone.registered();
  const { nuvra } = phone;
  await nuvra.ExecuteQuery('insert into messages (account, msg_id, unix_timestamp) values (?, ?, ?)', [
    ALICE,
    'last',
    86400,
  ]);
  await phone.reopen();
  await expect.poll(() => phone.nuvra.state.lastSyncTimestamp).toEqual(new Date('1970-01-02'));
  const [row] = rowsOf(await phone.nuvra.ExecuteQuery('select last_sync_timestamp from accounts'));
  expect(row).toEqual({ last_sync_timestamp: '"1970-01-02T00:00:00.000Z"' });
});
