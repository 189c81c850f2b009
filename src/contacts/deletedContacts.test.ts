import { expect, test, vi } from 'vitest';
import { written } from '../../test/kit/talking';
import { type OfflineAccount, offlineAccount, OWN, takeOver } from '../../test/offlineAccount';
import type { Nuvra } from '../core/Nuvra';

const BOB = 'bob@alpha.test';
const CAROL = 'carol@alpha.test';
const SHOWN = 'select msg_id from messages where ifnull(deleted, 0) = 0 order by msg_id';

async function withBob(more = {}): Promise<OfflineAccount> {
  const account = await offlineAccount();
  await account.insert('contacts', { contact_id: 'b', uri: BOB, name: 'Bob the builder', tags: 'friends', ...more });
  await account.message('1', BOB);
  await account.message('2', OWN, { to_uri: BOB });
  await account.message('3', 'carol@alpha.test');
  await account.nuvra.loadNuvraContacts('test');
  return account;
}

const audit = async ({ phone }: OfflineAccount): Promise<string[]> => {
  const text = await phone.files.readText(`${phone.files.documents}/logs.deletions.txt`);
  return text
    .split('\r\n')
    .filter(Boolean)
    .map((line) => line.split(' ').slice(1, 4).join(' '));
};

test('a deleted contact comes back with its conversation, but not with messages that were removed for themselves', async () => {
  const account = await withBob();
  const { nuvra, values } = account;
  await account.message('0', BOB, { deleted: 2 });
  nuvra.setState({ selectedContact: nuvra.lookupContact(BOB) });
  await nuvra.softDeleteContacts([BOB, OWN.toUpperCase()]);
  expect(await values(SHOWN)).toEqual(['3']);
  expect(nuvra.state).toMatchObject({ selectedContact: null, gotoDeletedSignal: 1 });
  expect(nuvra.lookupContact(BOB)?.deletedTimestamp).toBeTruthy();

  await nuvra.restoreContacts([BOB]);
  expect(await values(SHOWN)).toEqual(['1', '2', '3']);
  expect(nuvra.lookupContact(BOB)).toMatchObject({ deletedTimestamp: null, storagePurged: null });
  await expect
    .poll(() => audit(account))
    .toEqual([`SOFT-DELETE uri=${BOB} reason=deleted-folder`, `REVIVE uri=${BOB} reason=revive`]);
});

test('all addresses of a deleted contact fall silent, but for those that somebody else has too', async () => {
  const { insert, message, nuvra, values } = await withBob({ uris: `bob@beta.test,+31201234567,bob@home.test,${OWN}` });
  await insert('contacts', { contact_id: 'office', uri: '+31201234567' });
  const purged = new Date().toISOString(); // on another device
  await insert('contacts', { contact_id: 'family', uri: 'bob@home.test', storage_purged: purged });
  await message('4', 'bob@beta.test');
  await message('5', '+31201234567');
  await message('6', OWN);
  await message('7', 'bob@home.test');
  await nuvra.loadNuvraContacts('test', true);
  await nuvra.softDeleteContacts([BOB]);
  expect(await values(SHOWN)).toEqual(['3', '5', '6']);
  await nuvra.saveContactByUser({ uri: 'bob@beta.test', displayName: 'Another Bob' });
  expect(await values(SHOWN)).toEqual(['3', '4', '5', '6']);
});

test('a contact that the phone cannot delete stays in the list', async () => {
  const { nuvra } = await withBob();
  vi.spyOn(nuvra, 'ExecuteQuery').mockRejectedValue(new Error('disk I/O error'));
  await nuvra.softDeleteContacts([BOB]);
  expect(nuvra.lookupContact(BOB)?.deletedTimestamp).toBeNull();
});

test('who writes after the deletion comes back, and who wrote before it does not', async () => {
  const { nuvra } = await withBob();
  await nuvra.softDeleteContacts([BOB]);
  const deletedAt = Date.parse(nuvra.lookupContact(BOB)!.deletedTimestamp!);
  await nuvra._reviveDeletedContactForActivity(BOB, deletedAt, 'message');
  expect(nuvra.lookupContact(BOB)?.deletedTimestamp).toBeTruthy();
  await nuvra._reviveDeletedContactForActivity(BOB, deletedAt + 1, 'message');
  expect(nuvra.lookupContact(BOB)?.deletedTimestamp).toBeNull();
});

test('a blocked contact that is deleted for good stays blocked, without its conversation and marks', async () => {
  const { nuvra, values } = await withBob({ tags: 'blocked,missed', unread_messages: '1' });
  const tell = vi.spyOn(nuvra, 'postSystemNotification');
  await nuvra.hardDeleteContacts([BOB]);
  expect(tell).toHaveBeenCalledExactlyOnceWith('Still blocked: Bob the builder');
  expect(nuvra.isBlockedUri(BOB)).toBe(true);
  expect(nuvra.lookupContact(BOB)).toMatchObject({ deletedTimestamp: null, unread: [], tags: ['blocked'] });
  expect(await values('select msg_id from messages')).toEqual(['3']);
});

test('whoever lies in the graveyard with a block from before is blocked again with the next message', async () => {
  const { nuvra } = await withBob({ tags: 'blocked', deleted: 1 });
  expect(nuvra.isBlockedUri(BOB)).toBe(false);
  await nuvra._reviveDeletedContactForActivity(BOB, Date.now(), 'message');
  expect(nuvra.isBlockedUri(BOB)).toBe(true);
});

test('a contact deleted for good leaves nothing but its tombstone', async () => {
  const account = await withBob({ uris: `+31201234567,${OWN}` });
  const { nuvra, phone, values } = account;
  await account.message('4', '+31201234567');
  const folder = `${phone.files.documents}/${OWN}/${BOB}`;
  await phone.files.makeFolder(folder);
  await nuvra.softDeleteContacts([BOB]);
  await nuvra.hardDeleteContacts([BOB, OWN]);
  expect(await values('select msg_id from messages')).toEqual(['3']);
  expect(await phone.files.exists(folder)).toBe(false);
  expect(await phone.keyValue.get(`deletedHere.${OWN}:conversations`)).toContain(BOB);
  expect(nuvra.lookupContact(BOB)).toBeNull();
  expect(nuvra.state).toMatchObject({ graveyardCount: 1, graveyardContacts: [{ id: 'b', deleted: true }] });

  await nuvra.saveNuvraContact(BOB, null, 'journal');
  expect(nuvra.lookupContact(BOB)).toBeNull();
  await nuvra.ejectContacts([BOB]);
  expect(await values(`select contact_id from contacts where lower(uri) = '${BOB}'`)).toEqual([]);
  expect(nuvra.state.graveyardCount).toBe(0);
});

test.each<[string, '_deleteServerCopy' | '_setMessagesDeletedForUri', (nuvra: Nuvra, people: string[]) => unknown]>([
  ['deletes for good', '_deleteServerCopy', (nuvra, people) => nuvra.hardDeleteContacts(people)],
  ['deletes', '_setMessagesDeletedForUri', (nuvra, people) => nuvra.softDeleteContacts(people)],
  ['merges', '_deleteServerCopy', (nuvra, people) => nuvra.mergeContacts(people)],
  [
    'gives the addresses to one',
    '_deleteServerCopy',
    (nuvra, uris) => nuvra._abConsolidateExistingUris(nuvra.lookupContact(BOB)!, uris, Promise.resolve(true)),
  ],
])('who %s and signs out leaves the same people to the next account', async (_, step, work) => {
  const { insert, message, nuvra, values } = await withBob();
  const people = [BOB, 'dora@alpha.test', 'erin@alpha.test'];
  for (const uri of people.slice(1)) await insert('contacts', { contact_id: uri, uri });
  await nuvra.loadNuvraContacts('test', true);
  for (const uri of people) {
    await insert('contacts', { account: CAROL, contact_id: `her ${uri}`, uri });
    await message(`from ${uri}`, uri, { account: CAROL, to_uri: CAROL });
  }
  let answer = (_done: never): void => undefined;
  const held = vi.spyOn(nuvra, step).mockReturnValueOnce(new Promise<never>((done) => (answer = done)));
  const working = work(nuvra, people);
  await expect.poll(() => held.mock.calls.length).toBe(1);
  const next = await takeOver(nuvra, CAROL);
  await next.loadNuvraContacts('test');
  answer('no' as never);
  await working;
  const shown = next.state.allContacts.filter(({ deletedTimestamp }) => !deletedTimestamp).map(({ uri }) => uri);
  expect(shown.sort()).toEqual(people);
  const hers = `account = '${CAROL}' and ifnull(deleted, 0) = 0`;
  expect(await values(`select uri from contacts where ${hers} and deleted_timestamp is null`)).toHaveLength(3);
  expect(await values(`select msg_id from messages where ${hers}`)).toHaveLength(3);
});

test('a tombstone revived by two messages at once keeps its name and tags', async () => {
  const { nuvra, values } = await withBob();
  await nuvra.hardDeleteContacts([BOB]);
  const later = Date.now() + 1000;
  await nuvra._reviveDeletedContactForActivity(BOB, later, 'message (journal)', { skipTombstone: true });
  expect(nuvra.lookupContact(BOB)).toBeNull();
  await Promise.all(
    [later, later + 1].map(async (time) => {
      await nuvra._reviveDeletedContactForActivity(BOB, time, 'message');
      expect(nuvra.lookupContact(BOB)).toMatchObject({ name: 'Bob the builder', tags: ['friends'] });
    }),
  );
  expect(await values(`select deleted from contacts where uri = '${BOB}'`)).toEqual([0]);
});

test('a buried number that writes is back, though an older message of it came just before', async () => {
  const { nuvra } = await withBob({ uri: '+31201234567' });
  await nuvra.hardDeleteContacts(['+31201234567']);
  for (const [time, listed] of [
    [1, false],
    [Date.now() + 1000, true],
  ] as const) {
    await nuvra._reviveDeletedContactForActivity('0031201234567@alpha.test', time, 'message');
    expect(nuvra.lookupContact('b') !== null).toBe(listed);
  }
});

test('who is written to after being deleted is listed again', async () => {
  const { nuvra, values } = await withBob();
  for (const remove of [nuvra.softDeleteContacts, nuvra.hardDeleteContacts]) {
    await remove([BOB]);
    await nuvra.saveOutgoingChatUri(BOB, written('hi'));
    expect(nuvra.lookupContact(BOB)).toMatchObject({ id: 'b', lastMessage: 'hi', deletedTimestamp: null });
    if (remove === nuvra.softDeleteContacts) expect(await values(SHOWN)).toEqual(['1', '2', '3']);
  }
});

test('a blocked contact comes out of the Deleted folder without its conversation', async () => {
  const { nuvra, values } = await withBob();
  await nuvra.softDeleteContacts([BOB]);
  await nuvra.blockDeletedContact(nuvra.lookupContact(BOB)!);
  expect(nuvra.isBlockedUri(BOB)).toBe(true);
  expect(nuvra.state.blockedUris).toEqual([BOB]);
  expect(await values('select msg_id from messages')).toEqual(['3']);
  await expect
    .poll(() => values(`select tags from contacts where uri = '${BOB}' and deleted_timestamp is null`))
    .toEqual(['friends,blocked']);
});

test('what was shared in a room leaves the phone with its conversation', async () => {
  const { nuvra, phone } = await offlineAccount();
  const folder = `${phone.files.documents}/${OWN}/conference/tea@conference.alpha.test/files/1`;
  await phone.files.makeFolder(folder);
  await phone.files.writeText(`${folder}/notes.txt`, 'lunch');
  await nuvra._removeContactFiles(OWN, 'tea@conference.alpha.test');
  expect(await phone.files.exists(`${folder}/notes.txt`)).toBe(false);
});

test('an address like ".." leads to no folder of others', async () => {
  const { nuvra, phone } = await offlineAccount();
  const precious = `${phone.files.documents}/precious`;
  await phone.files.writeText(precious, 'kept');
  for (const address of ['..', '', '../..', '.']) await nuvra._removeContactFiles(OWN, address);
  expect(await phone.files.readText(precious)).toBe('kept');
});

test('a contact that lives at the address of a tombstone survives when that is ejected', async () => {
  const { insert, nuvra, values } = await withBob();
  await insert('contacts', { contact_id: 'old', uri: BOB.toUpperCase(), deleted: 1 });
  await nuvra.loadGraveyardContacts();
  const [tombstone] = nuvra.state.graveyardContacts;
  await nuvra.ejectContact(tombstone!);
  await nuvra.ejectContact(tombstone!);
  expect(await values(`select contact_id from contacts where lower(uri) = '${BOB}'`)).toEqual(['b']);
  expect(nuvra.lookupContact(BOB)).not.toBeNull();
});
