import { expect, test, vi } from 'vitest';
import { openTown } from './kit';
import { edit, people, settled, tagsOf } from './kit/addressBook';
import { person, seedBook } from './kit/seededBook';

const BOB = 'bob@alpha.test';
const CAROL = 'carol@alpha.test';

test('contacts from before the address book go there once, without those who are deleted', async () => {
  const town = await openTown({ addressBook: true });
  await seedBook(town, 'alice', [
    person('1', 'Eve', 'eve@alpha.test', 'eve@8.8.8.8'),
    person('2', 'Old', 'old@8.8.8.8'),
  ]);
  const phone = await town.newPhone('alice');
  const { nuvra } = phone;
  const rows = [
    ['b', BOB, 'Bob Marley', 'favorite,band', null],
    ['c', CAROL, 'Carol', '', '2026-01-01T00:00:00Z'],
  ];
  for (const [id, uri, name, tags, deleted] of rows)
    await nuvra.ExecuteQuery(
      `insert into contacts (account, contact_id, uri, name, tags, deleted_timestamp) values (?, ?, ?, ?, ?, ?)`,
      [phone.address, id!, uri!, name!, tags!, deleted!],
    );
  await town.server.controls.disturbBook({ request: 'addressbook-add-group', what: '503 Busy', times: 2 });
  await nuvra.handleSignIn(phone.address, 'Secret1x');
  await phone.registered();
  await expect.poll(() => nuvra.state.contactsSyncing, { interval: 1 }).toBe(true);
  await expect.poll(() => nuvra.state.contactsSyncing).toBe(false);
  expect(nuvra.state.accountSetting['privacy']?.['dnd']).toBe(false);
  await nuvra._abFlushPendingPut();
  nuvra._abMaybeRun('again'); // some of it was refused
  await settled(phone);
  expect(people(phone)).toEqual([`Bob Marley: ${BOB}`, 'Eve: eve@alpha.test']);
  const { contacts, groups } = await town.server.controls.bookOf(phone.address);
  const addresses = contacts.map(({ uris = [] }) => uris.map(({ uri }) => uri).join());
  expect(addresses.toSorted()).toEqual([phone.address, BOB, 'echo@alpha.test', 'eve@alpha.test'].toSorted());
  expect(groups.map(({ name }) => name)).toEqual(expect.arrayContaining(['Band', 'Favorites']));
  expect(contacts.some(({ attributes }) => attributes?.['MigratedVersion'] === '18')).toBe(true);
});

test('a phone that has never met the address book takes over the privacy switches, and keeps what it has switched itself', async () => {
  const town = await openTown({ addressBook: true });
  const attributes = { read_receipts: false, reject_anonymous: true };
  await seedBook(town, 'alice', [{ ...person('me', 'Alice Liddell', 'alice@alpha.test'), attributes }]);
  const phone = await town.newPhone('alice');
  const { nuvra } = phone;
  await nuvra.ExecuteQuery(`insert into contacts (account, contact_id, uri, name) values (?1, 'own', ?1, 'Alice')`, [
    phone.address,
  ]);
  const settings = JSON.stringify({ privacy: { rejectNonContacts: true } });
  await nuvra.ExecuteQuery(`insert into accounts (account, settings) values (?, ?)`, [phone.address, settings]);
  await nuvra.handleSignIn(phone.address, 'Secret1x');
  await phone.registered();
  await settled(phone);
  const switches = { readReceipts: false, rejectAnonymous: true, rejectNonContacts: true, dnd: false };
  expect(nuvra.state.accountSetting['privacy']).toMatchObject(switches);
  const { contacts } = await town.server.controls.bookOf(phone.address);
  expect(contacts.find(({ id }) => id === 'me')).toMatchObject({
    name: 'Alice Liddell',
    attributes: { ...attributes, reject_non_contacts: true },
  });
});

test('what the phone remembers of the server is shown before the server answers, and written to only afterwards', async () => {
  const town = await openTown({ addressBook: true });
  const phone = await town.signIn('alice');
  await settled(phone);
  await edit(phone, BOB, { displayName: 'Bob Marley', tags: ['band'] });
  await settled(phone);
  phone.close();
  await town.server.controls.disturbBook({ request: 'addressbook-fetch', what: '503 Busy', times: 1 });
  await phone.open();
  await phone.registered();
  const { nuvra } = phone;
  await expect.poll(() => nuvra._abHasServerData()).toBe(true);
  await expect.poll(() => nuvra._abIsOnServer(BOB)).toBe(true);
  expect([nuvra._abServerFetched, nuvra._abDoneOnce.size]).toEqual([false, 0]);
  await edit(phone, BOB, { organization: 'Wailers' });
  expect(nuvra._abQueue.has(BOB)).toBe(true);
  await expect.poll(() => nuvra._abServerFetched).toBe(true);
  await nuvra._abFlushPendingPut();
  await settled(phone);
  const { contacts } = await town.server.controls.bookOf(phone.address);
  expect(contacts.map(({ attributes }) => attributes?.['organization'])).toContain('Wailers');
  expect(tagsOf(phone, BOB)).toEqual(['band']);
});

test('however many changes have waited for the server, its book is read once after them', async () => {
  const phone = await (await openTown({ addressBook: true })).signIn('alice');
  await settled(phone);
  const { nuvra } = phone;
  const people = ['ann', 'ben', 'cem'].map((name) => `${name}@alpha.test`);
  for (const address of people) await nuvra.saveNuvraContact(address, nuvra.newContact(address), 'addContact');
  await nuvra._abQueue.add(...people);
  for (const address of people) nuvra._abLeftAlone.add(address); // as runs do while changes are on their way
  const runs = vi.spyOn(nuvra, '_abMaybeRun');
  await nuvra._abFlushPendingPut();
  expect(nuvra._abQueue.size).toBe(0);
  expect(runs).toHaveBeenCalledTimes(1);
});
