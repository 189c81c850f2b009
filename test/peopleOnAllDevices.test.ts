import { expect, test, vi } from 'vitest';
import { type Handset, openTown, PASSWORD } from './kit';
import { edit, follow, people, returns, settled, tagsOf, toggleStar, twoDevices } from './kit/addressBook';
import { canBeWoken, dial, isAtRest, ringsAt } from './kit/calling';
import { person, seedBook } from './kit/seededBook';
import { say } from './kit/talking';

const [BOB, CAROL, DAVE, MALLORY] = ['bob', 'carol', 'dave', 'mallory'].map((name) => `${name}@alpha.test`);
const [FATHER, MOTHER, UNCLE] = ['father', 'mother', 'uncle'].map((name) => `${name}@alpha.test`);
const LANDLINE = '+31201234567';

/** Nobody helps: the devices tell each other. */
const WITHIN_A_MINUTE = { timeout: 60_000 };

test('a family shares its landline on all devices, until somebody gets it alone', async () => {
  const town = await openTown({ addressBook: true });
  await seedBook(town, 'alice', [
    person('1', 'Father', FATHER!, LANDLINE),
    person('2', 'Mother', MOTHER!, LANDLINE),
    person('3', 'Uncle', UNCLE!, LANDLINE),
  ]);
  const [phone, tablet] = await twoDevices(town);
  const family = [`Father: ${FATHER} ${LANDLINE}`, `Mother: ${MOTHER} ${LANDLINE}`, `Uncle: ${UNCLE} ${LANDLINE}`];
  expect([people(phone), people(tablet)]).toEqual([family, family]);

  await edit(phone, MOTHER!, { displayName: 'Mum' });
  await tablet.nuvra.softDeleteContacts([FATHER!]);
  await tablet.nuvra.hardDeleteContacts([FATHER!]);
  for (const device of [phone, tablet]) {
    await device.reopen();
    await device.registered();
    await follow(device);
  }
  const left = [`Mum: ${MOTHER} ${LANDLINE}`, `Uncle: ${UNCLE} ${LANDLINE}`];
  expect([people(phone), people(tablet)]).toEqual([left, left]);

  await edit(phone, 'home@alpha.test', { displayName: 'Home', uris: ['home@alpha.test', LANDLINE] });
  await settled(phone);
  await follow(tablet);
  const alone = [`Home: home@alpha.test ${LANDLINE}`, `Mum: ${MOTHER}`, `Uncle: ${UNCLE}`];
  expect([people(phone), people(tablet)]).toEqual([alone, alone]);
});

test('whoever has a number of the office, or an address of the user, stays who they are', async () => {
  const town = await openTown({ addressBook: true });
  await seedBook(town, 'alice', [
    person('1', 'Office', LANDLINE),
    person('2', 'Uncle', UNCLE!, LANDLINE),
    person('3', 'Household', 'home@alpha.test', 'alice@alpha.test'),
    person('4', 'Alice Liddell', 'alice@alpha.test'),
  ]);
  const alice = await town.signIn('alice');
  await settled(alice);
  const all = ['Household: home@alpha.test alice@alpha.test', `Office: ${LANDLINE}`, `Uncle: ${UNCLE} ${LANDLINE}`];
  expect(people(alice)).toEqual(all);
  expect(alice.nuvra.lookupContact(alice.address)?.name).toBe('Alice Liddell');
});

test('an office and somebody who works there stay two when both are new, each on another device', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  tablet.loseNetwork();
  await edit(phone, UNCLE!, { displayName: 'Sam King', uris: [UNCLE!, LANDLINE] });
  await edit(tablet, LANDLINE, { displayName: 'Office' });
  await settled(phone);
  tablet.regainNetwork();
  await expect.poll(() => tablet.nuvra._abWritesReady()).toBe(true);
  await follow(tablet); // which hears of Sam before it has written
  await follow(phone);
  const both = [`Office: ${LANDLINE}`, `Sam King: ${UNCLE} ${LANDLINE}`];
  expect([people(phone), people(tablet)]).toEqual([both, both]);
});

test('whoever also writes from a landline before a new phone has the address book is still reached at their account', async () => {
  const town = await openTown({ addressBook: true });
  const { controls } = town.server;
  await seedBook(town, 'alice', [person('1', 'Sam King', UNCLE!, LANDLINE)]);
  for (const sender of [UNCLE!, `${LANDLINE}@alpha.test`])
    await controls.injectMessage({ sender, receiver: 'alice@alpha.test', contentType: 'text/plain', content: 'Hello' });
  await controls.disturbBook({ request: 'addressbook-fetch', what: '503 Busy', times: 1 });
  const alice = await town.signIn('alice');
  await expect.poll(() => alice.nuvra.lookupContact(LANDLINE)?.lastMessage).toBe('Hello');
  await follow(alice);
  const sam = (await controls.bookOf(alice.address)).contacts.find(({ name }) => name === 'Sam King');
  expect(sam?.uris).toContainEqual(expect.objectContaining({ uri: UNCLE, default: true }));
  expect(people(alice)).toEqual([`Sam King: ${UNCLE} ${LANDLINE}`]);
});

test('what two devices change about one person holds on both, also where one of them was away', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, CAROL!, { displayName: 'Carol King', organization: 'Bakery' });
  await settled(phone);
  await follow(tablet);
  tablet.loseNetwork();
  await edit(phone, CAROL!, { organization: '', uris: [CAROL!, 'carol@beta.test'] });
  await settled(phone);
  await edit(tablet, CAROL!, { tags: ['muted', 'work'] });
  await returns(tablet);
  await follow(phone);
  const another = await town.signIn('alice', { phone: 'new phone', isNew: true });
  await settled(another);
  for (const device of [phone, tablet, another]) {
    expect(people(device)).toEqual([`Carol King: ${CAROL} carol@beta.test`]);
    expect(tagsOf(device, CAROL!)).toEqual(['muted', 'work']);
    expect(device.nuvra.lookupContact(CAROL!)?.organization).toBe('');
  }
});

test('each privacy switch counts for itself, and so does what the user says about themselves', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  const own = ({ nuvra }: Handset): unknown => {
    const { readReceipts, rejectNonContacts } = nuvra.state.accountSetting['privacy'] ?? {};
    const { email, name } = nuvra.lookupContact(phone.address)!;
    return { email, name, readReceipts, rejectNonContacts };
  };
  tablet.loseNetwork();
  await tablet.nuvra.toggleRejectNonContacts();
  await edit(tablet, tablet.address, { email: 'alice@work.test' });
  tablet.nuvra.setServerEmail('alice@work.test').catch(() => undefined); // as the form does
  await phone.nuvra.toggleReadReceipts();
  await edit(phone, phone.address, { displayName: 'Alice Liddell' });
  await settled(phone);
  await returns(tablet);
  await phone.nuvra.refreshAccountInfo({ force: true }); // the server has not heard of the address yet
  await follow(phone);
  const all = { email: 'alice@work.test', name: 'Alice Liddell', readReceipts: false, rejectNonContacts: true };
  expect([own(phone), own(tablet)]).toEqual([all, all]);
  for (const device of [phone, tablet]) {
    await device.reopen();
    await device.registered();
    await follow(device);
  }
  expect([own(phone), own(tablet)]).toEqual([all, all]);
});

test('what one device corrects or takes away has changed on the other, whatever is changed there meanwhile', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, 'dav@alpha.test', { displayName: 'Dave Jones' });
  const marks = { autoanswer: true, caregiver: true };
  const bob = { displayName: 'Bob Marley', tags: ['favorite', ...Object.keys(marks)], localProperties: marks };
  await edit(phone, BOB!, bob);
  await settled(phone);
  await follow(tablet);
  expect(tagsOf(tablet, BOB!)).toEqual(['caregiver', 'favorite']);
  expect(tablet.nuvra.lookupContact(BOB!)?.localProperties?.caregiver).toBe(true);

  await edit(phone, 'dav@alpha.test', { uri: DAVE!, uris: [DAVE!] }); // as the form does
  await settled(phone);
  for (const address of ['dav@alpha.test', BOB!]) await toggleStar(tablet, address);
  await settled(tablet);
  await follow(phone);
  for (const device of [phone, tablet]) {
    expect(people(device)).toEqual([`Bob Marley: ${BOB}`, `Dave Jones: ${DAVE}`]);
    expect([BOB!, DAVE!].map((address) => tagsOf(device, address))).toEqual([[], ['favorite']]);
    const { autoanswer, caregiver } = device.nuvra.lookupContact(BOB!)!.localProperties!;
    expect([autoanswer, caregiver].some(Boolean)).toBe(false); // there would be no switch to end it
  }
});

test('whoever another device has taken out of a group stays out, whatever happens to the group just then', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  for (const address of [BOB!, CAROL!]) await edit(phone, address, { tags: ['work'] });
  await settled(phone);
  await follow(tablet);
  await edit(tablet, CAROL!, { tags: [] });
  await settled(tablet);
  await new Promise((fetched) => phone.nuvra._serverBook()!.refresh(fetched));
  // Before the phone has taken it over.
  await Promise.all([edit(phone, DAVE!, { tags: ['work'] }), edit(phone, CAROL!, { organization: 'Bakery' })]);
  await follow(phone);
  await follow(tablet);
  for (const device of [phone, tablet])
    expect([BOB!, CAROL!, DAVE!].map((address) => tagsOf(device, address))).toEqual([['work'], [], ['work']]);
});

test('whoever is deleted or restored on one device is so on the other, which has deleted somebody too', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  for (const [address, displayName] of [
    [BOB!, 'Bob Marley'],
    [CAROL!, 'Carol King'],
    [DAVE!, 'Dave Jones'],
  ] as const)
    await edit(phone, address, { displayName });
  await settled(phone);
  await phone.nuvra.softDeleteContacts([BOB!]);
  await follow(tablet);
  tablet.loseNetwork();
  await tablet.nuvra.softDeleteContacts([DAVE!]);
  await phone.nuvra.softDeleteContacts([CAROL!]);
  await phone.nuvra.restoreContacts([BOB!]);
  tablet.regainNetwork();
  await expect
    .poll(() => [people(phone), people(tablet)], WITHIN_A_MINUTE)
    .toEqual([[`Bob Marley: ${BOB}`], [`Bob Marley: ${BOB}`]]);
});

test('whoever is muted on one device instead of being blocked is muted on the other', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, BOB!, { displayName: 'Bob', tags: ['blocked'] });
  await settled(phone);
  await follow(tablet);
  await edit(tablet, BOB!, { tags: ['muted'] });
  await follow(tablet);
  await follow(phone);
  expect([phone, tablet].map((device) => tagsOf(device, BOB!))).toEqual([['muted'], ['muted']]);
});

test('whoever is blocked stays so after "Send to graveyard", also while the app is closed and on a new phone', async () => {
  const town = await openTown({ addressBook: true });
  const allowed = { permissions: 'granted' } as const;
  const [alice, bob] = [await town.signIn('alice', allowed), await town.signIn('bob')];
  const mallory = await town.signIn('mallory', allowed);
  await settled(alice);
  for (const [name, address] of [
    ['Bob Marley', BOB],
    ['Mallory Grey', MALLORY],
  ])
    await edit(alice, address!, { displayName: name! });
  await say(mallory, alice.address, 'Hello?', 'm1');
  await expect.poll(() => alice.phone.view().badge).toBe(1);
  alice.nuvra.toggleBlocked(alice.nuvra.lookupContact(MALLORY!)!);
  await alice.nuvra.softDeleteContacts([MALLORY!]);
  await alice.nuvra.hardDeleteContacts([MALLORY!]);
  await settled(alice);
  expect(alice.phone.view().badge).toBe(0);
  await canBeWoken(alice);

  const seenOfMallory = (): unknown[] => {
    const { calls, notifications } = alice.phone.view();
    return [...calls, ...notifications].filter((one) => JSON.stringify(one).includes(MALLORY!));
  };
  const former = seenOfMallory(); // from before she was blocked
  for (const isOpen of [true, false]) {
    if (!isOpen) alice.close();
    const before = alice.phone.view().badge;
    await say(mallory, alice.address, 'Why?', `m2 ${isOpen}`);
    dial(mallory, alice.address);
    const { nuvra } = mallory;
    // The app refuses her, and a closed phone lets her wait.
    await expect.poll(() => nuvra.state.terminatedReason ?? nuvra.state.currentCall?.state).toMatch(/Busy|proceeding/);
    await say(bob, alice.address, 'Lunch?', `b1 ${isOpen}`); // whoever hears of this has heard of all that came before
    await expect.poll(() => alice.phone.view().badge).toBe(before + 1);
    expect(seenOfMallory()).toEqual(former);
    expect(alice.phone.view().callTone).toBeNull();
    if (nuvra.state.currentCall) nuvra.hangupCall(nuvra.state.currentCall.id, 'user_hangup_call');
    await isAtRest(mallory);
  }
  const another = await town.signIn('alice', { phone: 'new phone', isNew: true });
  await settled(another);
  expect(people(another)).toEqual([`Bob Marley: ${BOB}`, `Mallory Grey: ${MALLORY}`]);
  expect(tagsOf(another, MALLORY!)).toEqual(['blocked']);
});

test('whoever was deleted before the server knew them is back when another device adds them', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  phone.loseNetwork();
  await edit(phone, DAVE!, { displayName: 'David' });
  await phone.nuvra.softDeleteContacts([DAVE!]);
  await returns(phone);
  expect(people(phone)).toEqual([]);

  await edit(tablet, DAVE!, { displayName: 'Dave King' });
  await settled(tablet);
  await follow(phone);
  expect(people(phone)).toEqual([`Dave King: ${DAVE}`]);
});

test('whoever is deleted right after their first text is gone from the other device, too, until they are restored there', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  const text = { sender: MALLORY!, receiver: phone.address, contentType: 'text/plain', content: 'Buy this' };
  await town.server.controls.injectMessage(text);
  for (const { nuvra } of [phone, tablet])
    await expect.poll(() => nuvra.lookupContact(MALLORY!)?.lastMessage).toBe('Buy this');
  await phone.nuvra.softDeleteContacts([MALLORY!]);
  await tablet.reopen(); // which tells the server of her
  await tablet.registered();
  for (const device of [tablet, phone, tablet]) await follow(device);
  expect([people(phone), people(tablet)]).toEqual([[], []]);

  await tablet.nuvra.restoreContacts([MALLORY!]);
  for (const device of [tablet, phone]) await follow(device);
  expect([people(phone), people(tablet)]).toEqual([[`Mallory: ${MALLORY}`], [`Mallory: ${MALLORY}`]]);
});

test('somebody added again after "Send to graveyard" keeps the new name on the device that had buried them', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, CAROL!, { displayName: 'Carol Old', uris: [CAROL!, 'carol@beta.test'] });
  await settled(phone);
  await phone.nuvra.softDeleteContacts([CAROL!]);
  await phone.nuvra.hardDeleteContacts([CAROL!]);
  await follow(phone);
  await follow(tablet);
  await edit(tablet, CAROL!, { displayName: 'Carol New' });
  await settled(tablet);
  for (const device of [phone, tablet]) await follow(device);
  expect([phone, tablet].map(({ nuvra }) => nuvra.lookupContact(CAROL!)?.name)).toEqual(['Carol New', 'Carol New']);
});

test('a conversation deleted everywhere while the tablet was closed never returns there, and its contact stays', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, BOB!, { displayName: 'Uncle' });
  await settled(phone);
  await follow(tablet);
  const texts = async ({ nuvra }: Handset): Promise<unknown[]> =>
    (await nuvra.getMessages(BOB!)).flatMap(({ system, text }) => (system ? [] : [text]));
  await town.server.controls.injectMessage({
    sender: BOB!,
    receiver: phone.address,
    contentType: 'text/plain',
    content: 'secret',
    timestamp: new Date(Date.now() - 60_000).toISOString(),
  });
  for (const device of [phone, tablet]) await expect.poll(() => texts(device)).toEqual(['secret']);
  tablet.close();
  const selectedContact = phone.nuvra.lookupContact(BOB!);
  await phone.nuvra.deleteMessages(BOB!, true, { incoming: true, outgoing: true, selectedContact });
  await expect.poll(() => Object.keys(phone.nuvra.outgoingJournalEntries)).toEqual([]);
  await tablet.open();
  await tablet.registered();
  await expect.poll(() => texts(tablet)).toEqual([]);
  await follow(tablet);
  expect(people(tablet)).toEqual([`Uncle: ${BOB}`]);
  await tablet.nuvra.softDeleteContacts([BOB!]);
  await tablet.nuvra.restoreContacts([BOB!]);
  expect(await texts(tablet)).toEqual([]);
});

test('before a new phone has the address book, friends ring there already, and nobody who is blocked rings or writes', async () => {
  const town = await openTown({ addressBook: true });
  const mallory = await town.signIn('mallory', { permissions: 'granted' });
  const bob = await town.signIn('bob', { permissions: 'granted' });
  const old = await town.signIn('alice');
  await settled(old);
  await say(mallory, old.address, 'Before', 'm0');
  await expect.poll(() => old.nuvra.lookupContact(MALLORY!)?.lastMessage).toBe('Before');
  old.nuvra.toggleBlocked(old.nuvra.lookupContact(MALLORY!)!);
  const { controls } = town.server;
  const blocked = async (): Promise<unknown> =>
    (await controls.bookOf(old.address)).groups.find(({ name }) => name === 'Blocked')?.contacts;
  await expect.poll(blocked).toHaveLength(1);
  old.close();
  const alice = await town.newPhone('alice', { phone: 'new', permissions: 'granted' });
  const [refuse, ring] = [vi.spyOn(alice.nuvra, '_refusesCall'), vi.spyOn(alice.nuvra, '_followCall')];
  await controls.disturbBook({ request: 'addressbook-fetch', what: '503 Busy', times: 1 });
  await alice.nuvra.handleSignIn(alice.address, PASSWORD);
  await alice.registered();
  dial(mallory, alice.address);
  dial(bob, alice.address);
  await say(mallory, alice.address, 'Let me in', 'm1');
  expect(await ringsAt(alice)).toMatchObject({ handle: BOB });
  await expect.poll(() => refuse.mock.results.map(({ value }) => value as boolean)).toContain(true);
  await settled(alice);
  await alice.nuvra._inTurn(MALLORY!, async () => undefined);
  expect(ring.mock.calls.map(([call]) => call.remoteIdentity.uri)).toEqual([BOB]);
  expect(alice.phone.view().calls).toHaveLength(1);
  const texts = async (): Promise<unknown[]> => (await alice.nuvra.getMessages(MALLORY!)).map(({ text }) => text);
  await expect.poll(texts).toEqual(['Before']);
  expect(alice.nuvra.lookupContact(MALLORY!)?.unread).toEqual([]);
});
