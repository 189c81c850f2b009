import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { idleConnection } from '../../test/idleConnection';
import { type OfflineAccount, offlineAccount, OWN, takeOver } from '../../test/offlineAccount';
import type { Value } from '../platform/database';

const BOB = 'bob@alpha.test';

async function accountWith(...rows: Record<string, Value>[]): Promise<OfflineAccount> {
  const account = await offlineAccount();
  for (const row of rows) await account.insert('contacts', { contact_id: String(row['uri']), ...row });
  return account;
}
const ids = ({ values }: OfflineAccount): Promise<Value[]> =>
  values('select contact_id from contacts order by contact_id');

test('a contact without calls and messages has nothing unread, and odd names are only names', async () => {
  const { nuvra } = await accountWith(
    { uri: 'constructor@alpha.test', name: 'constructor', unread_messages: '', participants: '', last_call_media: '' },
    { uri: 'eve@alpha.test', name: '<script>alert(1)</script>', properties: '{', local_properties: 'null' },
    { uri: 'not reachable', name: 'Nobody' },
  );
  await nuvra.loadNuvraContacts('test');
  expect(nuvra.state.contactsLoaded).toBe(true);
  expect(nuvra.lookupContact('constructor@alpha.test')).toMatchObject({
    name: 'constructor',
    unread: [],
    participants: [],
    lastCallMedia: [],
    tags: [],
  });
  expect(nuvra.lookupContact('eve@alpha.test')).toMatchObject({ name: '<script>alert(1)</script>', properties: {} });
  expect(['constructor', '__proto__', 'toString'].map((name) => nuvra.lookupContact(name))).toEqual([null, null, null]);
  expect(nuvra.state.allContacts).toHaveLength(2);
});

test('of two contacts with one address the latest stays, but not one in the Deleted folder', async () => {
  const account = await accountWith(
    { contact_id: 'old', uri: BOB, name: 'Old Bob', timestamp: 1 },
    { contact_id: 'new', uri: BOB, name: 'Bob', timestamp: 2, public_key: 'KEY' },
    { contact_id: 'shown', uri: 'carol@alpha.test', timestamp: 1 },
    { contact_id: 'deleted', uri: 'carol@alpha.test', timestamp: 2, deleted_timestamp: '2026-01-01T00:00:00Z' },
  );
  await account.nuvra.loadNuvraContacts('test');
  expect(account.nuvra.state.allContacts.map(({ id }) => id)).toEqual(['new', 'shown']);
  // The outdated one is not saved over the one that stays.
  await expect.poll(() => account.values(`select name from contacts where tags = 'messages'`)).toEqual(['Bob']);
  expect(await ids(account)).toEqual(['new', 'shown']);
});

test.each([
  ['the smaller id', [], 'a'],
  ["the server's default address", [{ id: 's1', name: 'Bob', defaultUri: { uri: 'Bob@Beta.test' } }], 'b'],
])('contacts that the server knows as one become one; %s stays', async (_, contacts, keeper) => {
  const account = await accountWith(
    { contact_id: 'b', uri: 'bob@beta.test', remote_id: 's1', timestamp: 2, unread_messages: 'm2' },
    { contact_id: 'a', uri: BOB, remote_id: 's1', uris: `${BOB},+31201234567`, timestamp: 1, unread_messages: 'm1' },
  );
  const { nuvra } = account;
  await changeState(nuvra, {
    connection: idleConnection({ addressbook: { contacts } as never }),
  });
  await nuvra.loadNuvraContacts('test');
  await expect.poll(() => ids(account)).toEqual([keeper]);
  const addresses = [BOB, 'bob@beta.test', '0031201234567'];
  expect(addresses.map((address) => nuvra.lookupContact(address)?.id)).toEqual([keeper, keeper, keeper]);
  await expect
    .poll(() => account.values('select uris from contacts'))
    .toEqual([expect.stringContaining('+31201234567')]);
  expect((await account.values('select unread_messages from contacts')).join().split(',').toSorted()).toEqual([
    'm1',
    'm2',
  ]);
});

test('missed calls and messages from a push count as unread, and calls that were seen do not', async () => {
  const { nuvra } = await accountWith(
    { uri: BOB, tags: 'missed,blocked', last_call_id: 'c1', unread_messages: 'm1,c1' },
    { uri: 'carol@alpha.test', tags: 'favorite', last_call_id: 'c2', unread_messages: 'm2,c2' },
    { uri: 'constructor@conference.alpha.test', participants: `${BOB},carol@alpha.test` },
  );
  const createdAt = new Date(5000);
  await changeState(nuvra, { incomingMessage: { 'carol@alpha.test': { _id: 'm3', createdAt } as never } });
  await nuvra.loadNuvraContacts('test');
  expect(nuvra.lookupContact(BOB)?.unread).toEqual(['m1', 'c1']);
  expect(nuvra.lookupContact('carol@alpha.test')).toMatchObject({ unread: ['m2', 'm3'], timestamp: createdAt });
  const { blockedUris, favoriteUris, missedCalls, myInvitedParties } = nuvra.state;
  expect({ blockedUris, favoriteUris, missedCalls }).toEqual({
    blockedUris: [BOB],
    favoriteUris: ['carol@alpha.test'],
    missedCalls: ['c1'],
  });
  expect(myInvitedParties['constructor']).toEqual([BOB, 'carol@alpha.test']);
  expect(myInvitedParties['toString']).toBeUndefined();
});

test('the own contact names the account, and carries its key', async () => {
  const { nuvra } = await accountWith({ uri: OWN, name: 'Alice', organization: 'Wonderland', email: 'a@mail.test' });
  await changeState(nuvra, { keys: { public: 'KEY\r\n', private: '' } });
  await nuvra.loadNuvraContacts('test');
  await expect
    .poll(() => nuvra.state)
    .toMatchObject({ displayName: 'Alice', organization: 'Wonderland', email: 'a@mail.test' });
  expect(nuvra.lookupContact(OWN)?.publicKey).toBe('KEY');
});

test('whoever was last active at the same time is in the order of names, from the end on', async () => {
  const [day, later] = [1_271_030_400, 1_271_116_800];
  const { nuvra } = await accountWith(
    { uri: 'p3@alpha.test', name: 'anna', timestamp: day },
    { uri: 'p1@alpha.test', name: 'Zoe', timestamp: day },
    { uri: 'p2@alpha.test', name: 'Mia', timestamp: later },
    { uri: 'karl@alpha.test', name: '', timestamp: day },
  );
  await nuvra.loadNuvraContacts('test');
  const addresses = nuvra.state.allContacts.map(({ uri }) => uri.split('@')[0]);
  expect(addresses).toEqual(['p2', 'p1', 'karl', 'p3']);
});

test('contacts that cannot be read leave everything as it was', async () => {
  const { nuvra } = await accountWith({ uri: BOB });
  const fail = vi.spyOn(nuvra, 'ExecuteQuery').mockRejectedValue(new Error('disk I/O error'));
  await nuvra.loadNuvraContacts('test');
  expect(nuvra.state.contactsLoaded).toBe(false);
  fail.mockRestore();
  await nuvra.loadNuvraContacts('test');
  expect(nuvra.state.allContacts).toHaveLength(1);
});

test('the next account finds nothing of what was still being read when somebody signed out', async () => {
  const { nuvra } = await accountWith({ uri: BOB, deleted: 1 });
  const reading = [nuvra.loadNuvraContacts('test'), nuvra.loadGraveyardContacts(), nuvra.refreshGraveyardCount()];
  const next = await takeOver(nuvra, 'carol@beta.test', { defaultDomain: 'beta.test' });
  await Promise.all(reading);
  expect(next.state).toMatchObject({ graveyardContacts: [], graveyardCount: 0, defaultDomain: 'beta.test' });
});

test('the setting of this phone decides who is answered automatically, and the tag follows it', async () => {
  const account = await accountWith(
    { uri: BOB, tags: 'autoanswer,calls', local_properties: '{"videoCallPrefs":{}}' },
    { uri: 'carol@alpha.test', tags: '', local_properties: '{"autoanswer":true}' },
  );
  const { nuvra } = account;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  await nuvra.loadNuvraContacts('test');
  const tags = [BOB, 'carol@alpha.test'].map((address) => nuvra.lookupContact(address)?.tags);
  expect(tags).toEqual([['calls'], ['autoanswer']]);
  nuvra.lookupContact(BOB)!.unread = ['meanwhile'];
  await vi.advanceTimersByTimeAsync(3000);
  await expect.poll(() => account.values('select tags from contacts order by uri')).toEqual(['calls', 'autoanswer']);
  expect(await account.values('select unread_messages from contacts order by uri')).toEqual(['meanwhile', '']);
  vi.useRealTimers();
});
