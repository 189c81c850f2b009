import { expect, test, vi } from 'vitest';
import { type Handset, openTown } from './kit';
import { edit, follow, people, returns, settled, tagsOf, toggleStar, twoDevices } from './kit/addressBook';

const DAVE = 'dave@alpha.test';
const BOB = 'bob@alpha.test';
const CAROL = 'carol@alpha.test';
const NUMBER = '+31201234567';

test('stars and groups come and go on all devices, and stay as they are after a restart', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, DAVE, { displayName: 'Dave Jones', tags: ['work'] });
  await toggleStar(phone, DAVE);
  await settled(phone);
  await follow(tablet);
  expect(people(tablet)).toEqual(['Dave Jones: dave@alpha.test']);
  expect(tagsOf(tablet, DAVE)).toEqual(['favorite', 'work']);

  await toggleStar(tablet, DAVE);
  await settled(tablet);
  await follow(phone);
  expect(tagsOf(phone, DAVE)).toEqual(['work']);
  await edit(tablet, DAVE, { tags: [] }); // the last one leaves the group, and it goes
  await settled(tablet);
  for (const device of [phone, tablet, phone]) {
    await device.reopen();
    await device.registered();
    await follow(device);
  }
  expect([tagsOf(phone, DAVE), tagsOf(tablet, DAVE)]).toEqual([[], []]);
  const { groups } = await town.server.controls.bookOf(phone.address);
  expect(groups.map(({ name, contacts }) => [name, contacts?.length])).not.toContainEqual(['Work', 1]);
});

test('a number that moves to somebody else leaves the other one on all devices', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, DAVE, { displayName: 'Father', uris: [DAVE, NUMBER] });
  await settled(phone);
  await follow(tablet);
  expect(people(tablet)).toEqual([`Father: ${DAVE} ${NUMBER}`]);

  await phone.nuvra.saveContactByUser({ uri: NUMBER, displayName: 'Mother' });
  await settled(phone);
  await follow(tablet);
  const both = [`Father: ${DAVE}`, `Mother: ${NUMBER}`];
  expect([people(phone), people(tablet)]).toEqual([both, both]);
  await tablet.reopen();
  await tablet.registered();
  await follow(tablet);
  expect(people(tablet)).toEqual(both);

  tablet.loseNetwork();
  await tablet.nuvra.mergeContacts([DAVE, NUMBER]);
  await returns(tablet);
  await follow(phone);
  for (const device of [phone, tablet]) {
    expect(people(device)).toHaveLength(1);
    expect(device.nuvra.lookupContact(NUMBER)?.id).toBe(device.nuvra.lookupContact(DAVE)?.id);
  }
});

test('somebody who is deleted on one device can be restored on the other, with groups and messages', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, CAROL, { displayName: 'Carol King', tags: ['work'] });
  await settled(phone);
  await follow(tablet);
  await phone.nuvra.softDeleteContacts([CAROL]);
  await follow(tablet);
  expect([people(phone), people(tablet)]).toEqual([[], []]);
  expect(tablet.nuvra.lookupContact(CAROL)?.deletedTimestamp).toBeTruthy();
  await tablet.nuvra.restoreContacts([CAROL]);
  await follow(phone);
  for (const device of [phone, tablet]) {
    expect(people(device)).toEqual([`Carol King: ${CAROL}`]);
    expect(tagsOf(device, CAROL)).toEqual(['work']);
  }
});

test('somebody who was added again after a deletion can be deleted again on all devices', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, DAVE, { displayName: 'Dave Jones' });
  await settled(phone);
  await follow(tablet);
  await phone.nuvra.softDeleteContacts([DAVE]);
  await follow(tablet);
  await tablet.nuvra.saveContactByUser({ uri: DAVE, displayName: 'Dave Jones' });
  await follow(phone);
  expect([people(phone), people(tablet)]).toEqual([[`Dave Jones: ${DAVE}`], [`Dave Jones: ${DAVE}`]]);
  await phone.nuvra.softDeleteContacts([DAVE]);
  await follow(tablet);
  expect([people(phone), people(tablet)]).toEqual([[], []]);
});

test('people who leave the same groups in the same moment have all left them', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  for (const address of [BOB, CAROL, DAVE]) await edit(phone, address, { tags: ['club', 'work'] });
  await settled(phone);
  await Promise.all([CAROL, DAVE].map((address) => edit(phone, address, { tags: [] })));
  await follow(phone);
  await follow(tablet);
  for (const device of [phone, tablet])
    expect([BOB, CAROL, DAVE].map((address) => tagsOf(device, address))).toEqual([['club', 'work'], [], []]);
});

test('whoever leaves a group while the book is being applied stays out, however long the phone takes to store that', async () => {
  const town = await openTown({ addressBook: true });
  const phone = await town.signIn('alice');
  await settled(phone);
  for (const address of [BOB, DAVE]) await edit(phone, address, { tags: ['work'] });
  await settled(phone);
  const { nuvra } = phone;
  const store = nuvra.updateNuvraContact;
  let goOn = (): void => undefined;
  const held = new Promise<void>((done) => (goOn = done));
  const storing = vi.spyOn(nuvra, 'updateNuvraContact').mockImplementationOnce(async (...contact) => {
    await held;
    return store(...contact);
  });
  const editing = edit(phone, DAVE, { tags: [] });
  await expect.poll(() => storing.mock.calls.length, { interval: 5 }).toBe(1);
  const [log, changes] = [vi.spyOn(console, 'log'), vi.spyOn(nuvra, 'changeContact')];
  nuvra._abMaybeRun('test');
  const seen = (): string => JSON.stringify([log.mock.calls, changes.mock.calls.map(([, , why]) => why)]);
  await expect.poll(seen, { interval: 5 }).toMatch(/applied in|group-adopt/);
  goOn();
  await editing;
  await settled(phone);
  expect(tagsOf(phone, DAVE)).toEqual([]);
});

test('when a group goes, who joins it elsewhere just then stays in it, and whoever is restored returns to it', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  for (const [address, tags] of [
    [BOB, ['work']],
    [CAROL, []],
    [DAVE, ['work']],
  ] as const)
    await edit(phone, address, { tags });
  await settled(phone);
  await phone.nuvra.softDeleteContacts([BOB]);
  await follow(tablet);
  phone.loseNetwork();
  await edit(phone, CAROL, { tags: ['work'] });
  await edit(tablet, DAVE, { tags: [] }); // nobody is left there
  await settled(tablet);
  await returns(phone);
  await follow(tablet);
  await tablet.nuvra.restoreContacts([BOB]); // it has never seen him in the group
  await follow(phone);
  await follow(tablet);
  for (const device of [phone, tablet])
    expect([BOB, CAROL, DAVE].map((address) => tagsOf(device, address))).toEqual([['work'], ['work'], []]);
});

test('two devices that write in the same moment keep what both have written', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  for (const address of [BOB, CAROL]) await edit(phone, address, { displayName: `Mx ${address}` });
  await settled(phone);
  await follow(tablet);
  await Promise.all([
    edit(phone, BOB, { tags: ['work'] }),
    edit(tablet, CAROL, { tags: ['work'] }),
    edit(tablet, BOB, { organization: 'Bakery' }),
  ]);
  for (const device of [phone, tablet, phone]) await follow(device);
  for (const device of [phone, tablet]) {
    expect([tagsOf(device, BOB), tagsOf(device, CAROL)]).toEqual([['work'], ['work']]);
    expect(device.nuvra.lookupContact(BOB)?.organization).toBe('Bakery');
  }
});

test('of two names that two devices give right after each other, both show the later one', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, BOB, { displayName: 'Bob Marley', organization: 'Wailers' });
  await settled(phone);
  await follow(tablet);
  await edit(tablet, BOB, { displayName: 'Robert' });
  await settled(tablet);
  await follow(phone);
  for (const device of [phone, tablet])
    expect(device.nuvra.lookupContact(BOB)).toMatchObject({ name: 'Robert', organization: 'Wailers' });

  // Whoever gives him a star doesn't know yet that he has another name, and takes it from nobody.
  await edit(tablet, BOB, { displayName: 'Bobby' });
  await settled(tablet);
  await toggleStar(phone, BOB);
  for (const device of [phone, tablet]) await follow(device);
  for (const device of [phone, tablet]) {
    expect(device.nuvra.lookupContact(BOB)?.name).toBe('Bobby');
    expect(tagsOf(device, BOB)).toEqual(['favorite']);
  }
});

test('what is changed without a network reaches the server after a restart, and nothing older replaces it', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, BOB, { displayName: 'Bob Marley', tags: ['band'] });
  await settled(phone);
  phone.loseNetwork();
  await edit(phone, BOB, { displayName: 'Robert', tags: ['choir'] });
  await expect.poll(() => phone.nuvra._abQueue.size).toBe(1);
  await phone.nuvra._abQueue.add(); // it is stored
  phone.kill();
  phone.regainNetwork();
  await phone.open();
  await phone.registered();
  await expect.poll(() => phone.nuvra._abImportDoneForAccount).toBe(phone.address);
  expect([phone.nuvra.lookupContact(BOB)?.name, tagsOf(phone, BOB)]).toEqual(['Robert', ['choir']]);
  await phone.nuvra._abFlushPendingPut();
  await settled(phone);
  await follow(tablet);
  expect([tablet.nuvra.lookupContact(BOB)?.name, tagsOf(tablet, BOB)]).toEqual(['Robert', ['choir']]);
});

test('a privacy switch is the same on all devices', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  const reads = ({ nuvra }: Handset): unknown => nuvra.state.accountSetting['privacy']?.['readReceipts'];
  await phone.nuvra.toggleReadReceipts();
  await settled(phone);
  await follow(tablet);
  expect([reads(phone), reads(tablet)]).toEqual([false, false]);
  await town.server.controls.cutSockets();
  for (const device of [phone, tablet]) {
    await device.registered();
    await follow(device);
  }
  expect([reads(phone), reads(tablet)]).toEqual([false, false]);
  await phone.nuvra.beginDnd(true);
  expect(phone.nuvra._abContactAttributes(phone.nuvra.lookupContact(phone.address)!)).not.toHaveProperty('dnd');
  await phone.nuvra.endDnd(true);
});

test.each(['empty', 'groups only'])('when the server answers with "%s", nobody vanishes', async (what) => {
  const town = await openTown({ addressBook: true });
  const phone = await town.signIn('alice');
  await edit(phone, BOB, { displayName: 'Bob Marley', tags: ['band'] });
  await settled(phone);
  const log = vi.spyOn(console, 'log');
  await town.server.controls.disturbBook({ request: 'addressbook-fetch', what, times: 1 });
  await follow(phone);
  expect(log.mock.calls.flat().join()).toContain('ANOMALY');
  expect([people(phone), tagsOf(phone, BOB)]).toEqual([[`Bob Marley: ${BOB}`], ['band']]);
  await follow(phone);
  expect(phone.nuvra._abSnapshotAnomaly).toBe(false);
  expect(people(phone)).toHaveLength(1);
});

test.each(['while it is away', 'before its eyes'])(
  'a server that loses its book gets everybody back from a phone, %s, also when somebody new is there first',
  async (when) => {
    const town = await openTown({ addressBook: true });
    const phone = await town.signIn('alice');
    const marks = { tags: ['favorite', 'work'], localProperties: { caregiver: true } };
    await edit(phone, BOB, { displayName: 'Bob Marley', ...marks });
    await edit(phone, DAVE, { displayName: 'Dave Jones' });
    phone.nuvra.toggleBlocked(phone.nuvra.lookupContact(DAVE)!);
    await settled(phone);
    const { controls } = town.server;
    if (when === 'while it is away') phone.close();
    await controls.loseBook(phone.address);
    if (when === 'before its eyes') {
      await follow(phone);
      phone.close();
    }
    const tablet = await town.signIn('alice', { phone: 'tablet', isNew: true });
    await settled(tablet);
    await edit(tablet, CAROL, { displayName: 'Carol King' });
    await settled(tablet);
    await phone.open();
    await phone.registered();
    for (const device of [phone, phone, tablet]) await follow(device);
    const all = [`Bob Marley: ${BOB}`, `Carol King: ${CAROL}`, `Dave Jones: ${DAVE}`];
    expect([people(phone), people(tablet)]).toEqual([all, all]);
    for (const device of [phone, tablet]) {
      expect(tagsOf(device, BOB)).toEqual(['caregiver', 'favorite', 'work']);
      expect(device.nuvra.isBlockedUri(DAVE)).toBe(true);
    }
    const { contacts } = await controls.bookOf(phone.address);
    expect(contacts.map(({ name }) => name)).toEqual(
      expect.arrayContaining(['Bob Marley', 'Carol King', 'Dave Jones']),
    );
  },
);

test('a phone alone gives a server that has lost its book everybody back, and then rests', async () => {
  const town = await openTown({ addressBook: true });
  const phone = await town.signIn('alice');
  await edit(phone, BOB, { displayName: 'Bob Marley' });
  await settled(phone);
  const { controls } = town.server;
  await controls.loseBook(phone.address);
  await edit(phone, CAROL, { displayName: 'Carol King' });
  await follow(phone);
  const { contacts } = await controls.bookOf(phone.address);
  const all = contacts.flatMap(({ uris = [] }) => uris.map(({ uri }) => uri));
  expect(all.filter((uri) => !uri.startsWith('echo@')).toSorted()).toEqual([phone.address, BOB, CAROL]);
  expect(people(phone)).toHaveLength(2);
});
