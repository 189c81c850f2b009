import { expect, test } from 'vitest';
import { rowsOf } from '../src/foundation/database';
import { addressOf, type Handset, openTown, say, written } from './kit';
import { offlineAccount } from './offlineAccount';

const ALICE = addressOf('alice');

const visible = async ({ nuvra }: Handset): Promise<unknown[]> => {
  const query = 'select msg_id from messages where ifnull(deleted, 0) = 0 and from_uri = ? order by msg_id';
  return rowsOf(await nuvra.ExecuteQuery(query, [ALICE])).map((row) => row['msg_id']);
};
const listed = ({ nuvra }: Handset): string[] =>
  nuvra.state.allContacts.filter(({ deletedTimestamp }) => !deletedTimestamp).map(({ uri }) => uri);

test('a deleted person who writes is back with her history, and a buried one once she is added by hand', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await say(alice, bob.address, '1', '1');
  await expect.poll(() => visible(bob)).toEqual(['1']);

  await bob.nuvra.softDeleteContacts([ALICE]);
  expect(await visible(bob)).toEqual([]);
  expect(listed(bob)).not.toContain(ALICE);
  const byLateClock = new Date(Date.now() - 60_000);
  await alice.nuvra.sendMessage(bob.address, { ...written('2', '2'), createdAt: byLateClock });
  await expect.poll(() => visible(bob)).toEqual(['1', '2']);
  expect(listed(bob)).toContain(ALICE);

  await bob.nuvra.hardDeleteContacts([ALICE]);
  await bob.reopen();
  await bob.registered();
  await expect.poll(() => bob.nuvra.state).toMatchObject({ contactsLoaded: true, graveyardCount: 1 });
  expect(listed(bob)).not.toContain(ALICE);
  await bob.nuvra.saveContactByUser({ uri: ALICE, displayName: 'Alice again' });
  await expect.poll(() => bob.nuvra.lookupContact(ALICE)?.name).toBe('Alice again');
  expect(listed(bob)).toContain(ALICE);
});

test('of two contacts that an older version left at one address, the living one remains with all messages', async () => {
  const { insert, message, nuvra, values } = await offlineAccount();
  await insert('contacts', {
    contact_id: 'dead',
    uri: 'bob@a.test',
    name: 'Old',
    remote_id: 's',
    deleted: 1,
    timestamp: 9,
  });
  await insert('contacts', { contact_id: 'live', uri: 'Bob@a.test', name: 'Bobby' });
  await message('1', 'bob@a.test');
  await message('2', 'Bob@a.test');
  await nuvra.loadNuvraContacts('test');
  nuvra._abMarkImportFinished();
  await expect.poll(() => values('select name from contacts')).toEqual(['Bobby']);
  await expect.poll(() => values('select distinct from_uri from messages')).toEqual(['bob@a.test']);
  expect(nuvra.lookupContact('bob@a.test')).toMatchObject({ id: 'live', name: 'Bobby' });
  expect(await nuvra.getMessages('bob@a.test', { dateFrom: 1 })).toHaveLength(2);
});
