import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { RawClient } from '../server/testing/RawClient';
import { rowsOf } from '../src/foundation/database';
import { befriend, type Handset, openTown, PASSWORD, say, written } from './kit';
import { ring, stranger } from './kit/byWire';
import { answer, canBeWoken, dial, isAtRest, ringsAt, talk } from './kit/calling';

const WAIT = { interval: 5 };
const allowed = { permissions: 'granted' } as const;
const NUMBER = '+31612345678';

const rowOf = async ({ nuvra }: Handset, id: string): Promise<unknown> =>
  rowsOf(await nuvra.ExecuteQuery('select content, metadata from messages where msg_id = ?', [id]))[0];

test('a text that names a file takes nothing along when it is forwarded or deleted', async () => {
  const town = await openTown();
  const carol = await town.signIn('carol');
  const { files } = carol.platform;
  const photo = `${files.documents}/${carol.address}/bob@alpha.test/t1/wedding.jpg`;
  await files.makeFolder(photo.slice(0, photo.lastIndexOf('/')));
  await files.writeText(photo, 'the only copy');
  const [mallory, dora] = [await stranger(town, 'eve@beta.test'), await stranger(town, 'dora@beta.test')];
  const message_id = randomUUID();
  const parties = { sender: { uri: mallory.account }, receiver: { uri: carol.address } };
  const metadata = JSON.stringify({ transfer_id: message_id, filename: 'Menu.pdf', local_url: photo, ...parties });
  await mallory.say('carol', '<b>Hi!</b>', { message_id, metadata, content_type: 'text/html' });
  await expect.poll(() => rowOf(carol, message_id), WAIT).toEqual({ content: '<b>Hi!</b>', metadata: '' });

  // As older versions have stored it.
  await carol.nuvra.ExecuteQuery('update messages set metadata = ? where msg_id = ?', [metadata, message_id]);
  const [shown] = await carol.nuvra.getMessages(mallory.account);
  expect(shown).toMatchObject({ html: '<b>Hi!</b>', image: null, metadata: { transfer_id: message_id } });
  carol.nuvra.forwardMessages([shown!], mallory.account);
  carol.nuvra.setState({ selectedContacts: [dora.account] });
  await carol.nuvra.shareContent();
  await expect
    .poll(() => dora.of('incoming-message').map(({ message }) => message.content_type), WAIT)
    .toContain('text/html');
  await carol.nuvra.deleteMessage(message_id, mallory.account);
  await expect.poll(() => rowOf(carol, message_id), WAIT).toBeUndefined();
  await mallory.ask('connection-ping', {});
  expect(await files.readText(photo)).toBe('the only copy');
});

test('what an older version has kept of a record from a room gives away nothing, and takes nothing along', async () => {
  const { nuvra, platform } = await (await openTown()).signIn('carol');
  const { accountId: account } = nuvra.state;
  const { files } = platform;
  const [friend, backups] = ['bob@alpha.test/t1', 'messages/history'].map(
    (path) => `${files.documents}/${account}/${path}`,
  );
  for (const folder of [friend!, backups!]) {
    await files.makeFolder(folder);
    await files.writeText(`${folder}/all`, 'the only copy');
  }
  const room = 'lunch@conference.alpha.test';
  const records = {
    history: { sender: { uri: 'messages' }, local_url: `${backups}/all` },
    [account]: { sender: { uri: 'eve@beta.test' }, local_url: friend!.replace('/t1', '') },
    messages: { sender: { uri: 'eve@beta.test' }, local_url: backups! },
  };
  for (const [id, record] of Object.entries(records)) {
    const metadata = { ...record, filename: 'Menu.pdf', transfer_id: id, receiver: { uri: room } };
    await nuvra.saveConferenceMessage(room, {
      ...written('Menu.pdf', id),
      contentType: 'application/nuvra-file-transfer',
      direction: 'incoming',
      metadata,
      user: { _id: record.sender.uri },
    });
  }
  const shown = await nuvra.getMessages(room);
  expect(shown.map(({ metadata }) => metadata.local_url)).toEqual([null, null, null]);
  nuvra.forwardMessages(shown, room);
  expect(await nuvra._pack()).toEqual([]);
  for (const id of Object.keys(records)) await nuvra.deleteMessage(id, room);
  await nuvra.state.connection!.ping(20_000);
  for (const folder of [friend, backups]) expect(await files.readText(`${folder}/all`)).toBe('the only copy');
});

test("who has somebody's number for a name elsewhere writes for themselves, and their call only rings", async () => {
  const town = await openTown();
  const carol = await town.signIn('carol', { ...allowed, os: 'android' });
  const { nuvra } = carol;
  const bob = Object.assign(nuvra.newContact('bob@alpha.test', 'Bob')!, { uris: ['bob@alpha.test', NUMBER] });
  await nuvra.saveContactByUser({ ...bob, localProperties: { autoanswer: true } }, null);
  await canBeWoken(carol);
  const impostor = await stranger(town, '0031612345678@beta.test');
  await impostor.say('carol', 'It is me, Bob');
  const lastWords = (address: string): unknown => nuvra.lookupContact(address)?.lastMessage;
  await expect.poll(() => lastWords(impostor.account), WAIT).toBe('It is me, Bob');
  expect(lastWords(NUMBER)).toBeFalsy();
  await carol.shows(impostor.account);

  const call = await ring(impostor, carol);
  expect(await ringsAt(carol)).toMatchObject({ name: 'Bob', handle: impostor.account });
  await expect.poll(() => nuvra.state.incomingCall, WAIT).not.toBeNull();
  expect(nuvra._isCaregiverCall(nuvra.state.incomingCall)).toBe(false);
  await impostor.ask('call-terminate', { account: impostor.account, call });
  await isAtRest(carol);

  carol.close();
  carol.phone.lock();
  await ring(await stranger(town, `${NUMBER}@alpha.test`), carol);
  await expect.poll(() => carol.phone.view().calls, WAIT).toMatchObject([{ name: 'Bob', state: 'active' }]);
});

test('whoever was deleted rings like a stranger, also once they have come back by a call', async () => {
  const town = await openTown();
  const carol = await town.signIn('carol', { ...allowed, os: 'android' });
  await canBeWoken(carol);
  const ex = await stranger(town, 'ex@beta.test');
  const localProperties = { autoanswer: true, caregiver: true };
  const tags = ['favorite', 'bypassdnd', ...Object.keys(localProperties)];
  await carol.nuvra.saveContactByUser({ uri: ex.account, displayName: 'Ex', tags, localProperties });
  await carol.nuvra.softDeleteContacts([ex.account]);
  for (const isOpen of [false, true, false]) {
    if (!isOpen) carol.close();
    carol.phone.lock();
    const call = await ring(ex, carol);
    await ringsAt(carol, 'Ex');
    // By now they are back among the contacts.
    if (isOpen) await expect.poll(() => carol.nuvra.lookupContact(ex.account)?.deletedTimestamp, WAIT).toBeNull();
    await ex.ask('connection-ping', {});
    expect(carol.phone.view().calls).toMatchObject([{ state: 'ringing' }]);
    await ex.ask('call-terminate', { account: ex.account, call });
    await expect.poll(() => carol.phone.view().calls, WAIT).toEqual([]);
    await carol.open();
  }
});

test('a landline that two people share is answered by itself only for whose it is', async () => {
  const town = await openTown();
  const carol = await town.signIn('carol', { ...allowed, os: 'android' });
  await canBeWoken(carol);
  await carol.nuvra.saveContactByUser({ uri: NUMBER, displayName: 'Mother' });
  const father = carol.nuvra.newContact('father@alpha.test', 'Father')!;
  const marks = { tags: ['favorite', 'autoanswer'], localProperties: { autoanswer: true } };
  await carol.nuvra.saveNuvraContact(father.uri, { ...father, ...marks, uris: [father.uri, NUMBER] }, 'addContact');
  carol.close();
  carol.phone.lock();
  await ring(await stranger(town, `${NUMBER}@alpha.test`), carol);
  expect(await ringsAt(carol)).toMatchObject({ name: 'Mother' });
});

test.each([
  ['ios', "the user's"],
  ['android', "the server's"],
] as const)(
  'whoever is blocked by a number that was pasted as people write it is silent on %s with %s country code, however it is written when they call',
  async (os, whose) => {
    const town = await openTown();
    const carol = await town.signIn('carol', { ...allowed, os });
    const { nuvra, platform } = carol;
    await canBeWoken(carol);
    if (whose === "the user's") {
      await nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
    } else {
      const kept = JSON.parse((await platform.keyValue.get('configuration'))!) as object;
      const configuration = JSON.stringify({ ...kept, pstn: { rules: { replaceLeadingZero: '+31' } } });
      await platform.keyValue.set('configuration', configuration);
      nuvra.initConfiguration(configuration, 'url');
    }
    const dave = nuvra.newContact('dave@alpha.test', 'Dave')!;
    await nuvra.saveContactByUser({ uri: dave.uri, displayName: 'Dave' });
    const uris = [dave.uri, '+31 (0)6-1234 5678'];
    await nuvra.saveContactByUser({ uri: dave.uri, uris }, nuvra.lookupContact(dave.uri));
    nuvra.toggleBlocked(nuvra.lookupContact(dave.uri)!);
    await nuvra._yieldToEventLoop();
    await nuvra._contactTurns.settled();
    const forms = [NUMBER, '0031612345678', '0612345678'];
    for (const isOpen of [true, false]) {
      if (!isOpen) carol.close();
      for (const form of forms) {
        const telephone = await stranger(town, `${form}@alpha.test`);
        const call = await ring(telephone, carol);
        if (isOpen) {
          const end = expect.objectContaining({ call, state: 'terminated' }) as unknown;
          await expect.poll(() => telephone.of('call-state-changed'), WAIT).toContainEqual(end);
        }
        await telephone.ask('connection-ping', {});
        expect(carol.phone.view()).toMatchObject({ calls: [], callTone: null });
      }
    }
  },
);

test('nobody gets a name or a face from the phone book by what they call themselves, but whose number stands there does', async () => {
  const town = await openTown();
  const card = (givenName: string, familyName: string, number: string): object => ({
    recordID: givenName,
    givenName,
    familyName,
    company: '',
    hasThumbnail: true,
    thumbnailPath: `content://photo/${givenName}`,
    phoneNumbers: [{ label: 'mobile', number }],
    emailAddresses: [{ label: 'home', email: 'home@work.test' }],
  });
  const phoneBook = [
    card('Dr. Anna', 'de Vries', '+31 20 555 0199'),
    card('Robert', 'Smith', '(555) 010-9999'),
  ] as never;
  const carol = await town.signIn('carol', { ...allowed, phoneBook });
  const { nuvra } = carol;
  await canBeWoken(carol);
  await nuvra.loadPhoneAddressBook();
  const strangers = ['anna@beta.test', '0031205550199@beta.test', '5550109999@beta.test'];
  const displayName = 'Dr. Anna de Vries';
  for (const address of strangers) {
    await town.server.controls.seedAccount({ address, password: PASSWORD, displayName });
    const client = await RawClient.connect(town.server, address);
    await client.register(PASSWORD);
    await client.say('carol', 'hi');
  }
  for (const address of strangers) await expect.poll(() => nuvra.lookupContact(address)?.lastMessage, WAIT).toBe('hi');
  await nuvra.refreshAddressBook();
  await nuvra.loadNuvraContacts('test', true);
  for (const address of strangers) expect(nuvra.lookupContact(address)).toMatchObject({ photo: null, email: '' });
  expect(nuvra.lookupContact(strangers[2]!)?.name).not.toBe('Robert Smith');

  const anna = await stranger(town, '+31205550199@alpha.test');
  const call = await ring(anna, carol);
  expect(await ringsAt(carol)).toMatchObject({ name: displayName });
  await expect.poll(() => nuvra.state.incomingCall, WAIT).not.toBeNull();
  await anna.ask('call-terminate', { account: anna.account, call });
  await expect.poll(() => nuvra.lookupContact('+31205550199'), WAIT).not.toBeNull();
  await nuvra.refreshAddressBook();
  await expect
    .poll(() => nuvra.lookupContact('+31205550199'), WAIT)
    .toMatchObject({ name: displayName, photo: 'content://photo/Dr. Anna', email: 'home@work.test' });
});

test.each(['android', 'ios'] as const)(
  'on %s a telephone rings under its name in the phone book, and is answered by dialling it',
  async (os) => {
    const town = await openTown();
    const names = { givenName: 'Mum', familyName: '', company: '' };
    const phoneNumbers = [{ label: 'home', number: '+31 6 1234-5678' }];
    const noPhoto = { hasThumbnail: false, thumbnailPath: '' };
    const mum = { recordID: 'mum', ...names, ...noPhoto, phoneNumbers, emailAddresses: [] };
    const carol = await town.signIn('carol', { ...allowed, os, phoneBook: [mum] });
    await canBeWoken(carol);
    await carol.nuvra.loadPhoneAddressBook();
    await ring(await stranger(town, '0031612345678@alpha.test'), carol);
    const { name, uuid } = await ringsAt(carol);
    expect(name).toBe('Mum');
    await expect.poll(() => carol.nuvra.state.incomingCall, WAIT).not.toBeNull();
    dial(carol, NUMBER);
    await expect.poll(() => carol.nuvra.state.currentCall?.id, WAIT).toBe(uuid);
  },
);

test('a link during a call ends nothing, and waits at home', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', allowed), await town.signIn('bob', allowed)];
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  alice.phone.openLink('https://any.test/conference/lunch@conference.beta.test');
  alice.phone.openLink('nuvra://call/outgoing/1/+41900123456');
  await expect.poll(() => alice.nuvra.state.externalDialUri?.uri, WAIT).toBe('+41900123456');
  await talk(alice, bob);
  alice.nuvra.goBackToHomeFromCall();
  await expect.poll(() => document.body.textContent, WAIT).toContain('Join conference');
  const fields = (): string[] => [...document.querySelectorAll('input')].map(({ value }) => value);
  await expect.poll(fields, WAIT).toEqual(expect.arrayContaining(['lunch', '+41900123456']));
  await talk(alice, bob);
});

test('a link that comes while somebody is being called lets nobody in', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', allowed), await town.signIn('bob')];
  const mallory = await town.signIn('mallory', allowed);
  void alice.nuvra.callKeepStartCall(bob.address, { audio: true, video: false }); // the countdown runs
  await expect.poll(() => alice.nuvra.callOnScreen?.kind, WAIT).toBe('starting');
  for (const link of [`sip:${mallory.address}`, `nuvra://call/incoming/1/${mallory.address}`])
    alice.phone.openLink(link);
  await expect.poll(() => alice.nuvra.state.externalDialUri?.uri, WAIT).toBe(mallory.address);
  dial(mallory, alice.address);
  await ringsAt(alice, 'mallory');
  expect(alice.nuvra.callOnScreen?.kind).toBe('starting');
});

test.each([
  ['in the background', (alice: Handset) => alice.phone.home()],
  ['closed', (alice: Handset) => alice.close()],
])('who is dialled on the phone itself while the app is %s is called', async (_, leave) => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', { ...allowed, os: 'android' }), await town.signIn('bob', allowed)];
  await befriend(alice, 'bob');
  leave(alice);
  alice.phone.dial(bob.address);
  await answer(bob);
  await alice.opens();
  await talk(alice, bob);
});

test('where only contacts may call, a stranger who writes first still can not, until the user answers more than no', async () => {
  const town = await openTown();
  const carol = await town.signIn('carol', allowed);
  await canBeWoken(carol);
  const mallory = await stranger(town, 'mallory@beta.test');
  await carol.nuvra.setAccountSetting('privacy.rejectNonContacts', true);
  await mallory.say('carol', 'hi', { message_id: 'm1' });
  await expect.poll(() => rowOf(carol, 'm1'), WAIT).toBeDefined();
  await carol.nuvra._rejectMeetingRequest({ fromUri: mallory.account, requestId: 'm2' });
  const end = { call: await ring(mallory, carol), state: 'terminated' };
  await expect.poll(() => mallory.of('call-state-changed'), WAIT).toContainEqual(expect.objectContaining(end));
  expect(carol.phone.view().calls).toEqual([]);

  await say(carol, mallory.account, 'Who are you?');
  await expect.poll(() => mallory.of('incoming-message'), WAIT).not.toEqual([]);
  await ring(mallory, carol);
  await ringsAt(carol, 'mallory');
});
