import { expect, test } from 'vitest';
import { openTown, type Town } from './kit';
import { edit, follow, people, settled, tagsOf } from './kit/addressBook';
import { person, seedBook } from './kit/seededBook';

const ALICE = 'alice@alpha.test';
const BOB = 'bob@alpha.test';
const NUMBER = '+31201234567';

const onServer = async ({ server }: Town): Promise<Record<string, string[]>> => {
  const { contacts } = await server.controls.bookOf(ALICE);
  const others = contacts.filter(({ uris }) => !uris?.some(({ uri }) => uri === ALICE || uri.startsWith('echo@')));
  return Object.fromEntries(others.map(({ id, uris = [] }) => [id, uris.map(({ uri }) => uri)]));
};
const groupsOnServer = async ({ server }: Town): Promise<Record<string, string[]>> => {
  const { groups } = await server.controls.bookOf(ALICE);
  return Object.fromEntries(groups.map(({ contacts = [], id }) => [id, contacts]));
};

test('a new phone begins with everybody from the server, in their groups', async () => {
  const town = await openTown({ addressBook: true });
  await seedBook(
    town,
    'alice',
    [
      person('1', 'Bob Marley', BOB, `00${NUMBER.slice(1)}@alpha.test`),
      person('2', 'carol', 'Carol@alpha.test'),
      person('3', 'Bob', 'bob@192.168.1.5'),
      person('4', 'Mixed', 'eve@alpha.test', 'eve@10.0.0.8'),
      { ...person('5', 'Mallory', 'mallory@alpha.test'), attributes: { muted: true } },
    ],
    {
      favorites: ['1', '5'],
      Blocked: ['5'],
      Family: ['1', '2'],
      'Sales, north': ['2'],
      '[old]': ['1'],
      Deleted: ['2'],
    },
  );
  const phone = await town.signIn('alice');
  await settled(phone);
  expect(people(phone)).toEqual([
    `Bob Marley: ${BOB} ${NUMBER}`,
    'Mallory: mallory@alpha.test',
    'Mixed: eve@alpha.test',
  ]);
  expect(tagsOf(phone, BOB)).toEqual(['family', 'favorite']);
  // Whoever is deleted comes deleted, and a comma would make two groups of one.
  await follow(phone);
  expect(phone.nuvra.lookupContact('carol@alpha.test')).toMatchObject({ deletedTimestamp: expect.any(String) });
  expect(tagsOf(phone, 'carol@alpha.test')).toEqual(['family']);
  expect(await onServer(town)).toEqual({
    1: [BOB, NUMBER],
    2: ['carol@alpha.test'],
    4: ['eve@alpha.test'],
    5: ['mallory@alpha.test'],
  });
  const groups = await groupsOnServer(town);
  expect(groups).toMatchObject({ _favorites: ['1', '5'], Family: ['1', '2'], 'Sales, north': ['2'], _tel: ['1'] });
  expect(Object.keys(groups)).not.toContain('[old]');
  expect(phone.nuvra.lookupContact(BOB)?.timestamp).toEqual(new Date('2010-04-12'));
  // He still has a number, though not as his first address.
  await edit(phone, BOB, { organization: 'Wailers' });
  await settled(phone);
  expect(await groupsOnServer(town)).toMatchObject({ _tel: ['1'] });
  // Nobody can be blocked and a favorite here: that is no news at each look into the book.
  expect(tagsOf(phone, 'mallory@alpha.test')).toEqual(['blocked']);
  const { allContacts } = phone.nuvra.state;
  phone.nuvra._abMaybeRun('nothing new');
  await settled(phone);
  expect(phone.nuvra.lookupContact('mallory@alpha.test')).toBe(allContacts.find(({ name }) => name === 'Mallory'));
});

test('people that are twice on the server become one, who keeps all addresses, the name and the groups', async () => {
  const town = await openTown({ addressBook: true });
  const twins = [person('1', BOB, BOB), person('2', 'Bob Marley', BOB, NUMBER), person('3', '', NUMBER, 'b@beta.test')];
  await seedBook(town, 'alice', twins, { Band: ['2'], Blocked: ['3'] });
  await town.server.controls.disturbBook({ request: 'addressbook-update-group', what: '503 Busy', times: 1 });
  const phone = await town.signIn('alice');
  await settled(phone);
  // Until the groups have been written, nobody goes.
  await follow(phone);
  expect(people(phone)).toEqual([`Bob Marley: ${BOB} ${NUMBER} b@beta.test`]);
  expect(await onServer(town)).toEqual({ 1: [BOB, NUMBER, 'b@beta.test'] });
  expect(await groupsOnServer(town)).toMatchObject({ Band: ['1'] });
  expect(phone.nuvra.isBlockedUri(BOB)).toBe(false);
});

test('who was saved on one device while they wrote to the other keeps the given name, and is no stranger', async () => {
  const town = await openTown({ addressBook: true });
  const written = { ...person('1', 'Your bank', BOB), attributes: { muted: false, stranger: true } };
  const saved = { ...person('2', 'Bob Marley', BOB), attributes: { muted: false, named: true } };
  await seedBook(town, 'alice', [written, saved]);
  const phone = await town.signIn('alice');
  await settled(phone);
  const { localProperties, name } = phone.nuvra.lookupContact(BOB)!;
  expect([name, localProperties?.named, Boolean(localProperties?.isStranger)]).toEqual(['Bob Marley', true, false]);
});

test('whoever only this network reaches leaves the server, and stays on the phone', async () => {
  const town = await openTown({ addressBook: true });
  const phone = await town.signIn('alice');
  await settled(phone);
  await edit(phone, 'printer@office.local', { displayName: 'Printer' });
  await edit(phone, BOB, { displayName: 'Bob Marley' });
  await settled(phone);
  expect(Object.values(await onServer(town))).toEqual([[BOB]]);
  // Older versions have put it there.
  await seedBook(town, 'alice', [person('p', 'Printer', 'printer@office.local')]);
  const { id } = phone.nuvra.lookupContact('printer@office.local')!;
  await phone.nuvra.changeContact(id, () => ({ remote_id: 'p' }), 'addressbook-foldlink');
  await phone.reopen();
  await phone.registered();
  await follow(phone);
  expect(Object.values(await onServer(town))).toEqual([[BOB]]);
  expect(people(phone)).toEqual([`Bob Marley: ${BOB}`, 'Printer: printer@office.local']);
});

test('when somebody else signs in meanwhile, everybody keeps their own contacts', async () => {
  const town = await openTown({ addressBook: true });
  const contacts = Array.from({ length: 2000 }, (_, at) => person(`${at}`, `Person ${at}`, `person${at}@alpha.test`));
  await seedBook(town, 'alice', contacts);
  const phone = await town.newPhone('alice');
  void phone.nuvra.handleSignIn(ALICE, 'Secret1x');
  await expect.poll(() => phone.nuvra._abReconcileRunning, { interval: 1 }).toBe(true);
  phone.nuvra.logout();
  await phone.nuvra.handleSignIn(BOB, 'Secret1x');
  await phone.registered();
  await settled(phone);
  expect(people(phone)).toEqual([]);
  phone.nuvra.logout();
  await phone.nuvra.handleSignIn(ALICE, 'Secret1x');
  await phone.registered();
  await settled(phone);
  expect(people(phone)).toHaveLength(2000);
  expect(Object.keys(await onServer(town))).toHaveLength(2000);
});
