import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { type OfflineAccount, OWN, offlineAccount } from '../../test/offlineAccount';
import type { Value } from '../platform/database';
import type { Contact } from './contact';

const BOB = 'bob@alpha.test';

async function withBob(row: Record<string, Value> = {}): Promise<OfflineAccount & { bob(): Contact }> {
  const account = await offlineAccount();
  await account.insert('contacts', { contact_id: 'b', uri: BOB, name: 'Bob', ...row });
  await account.nuvra.loadNuvraContacts('test');
  return { ...account, bob: () => account.nuvra.lookupContact(BOB)! };
}
/** What the user's other devices are told. */
const announced = ({ nuvra }: OfflineAccount): unknown[] =>
  vi.mocked(nuvra.sendMessage).mock.calls.map(([to, { metadata, text }, type]) => {
    expect([to, type, JSON.parse(text!)]).toEqual([OWN, 'application/nuvra-message-metadata', metadata]);
    return [metadata['action'], metadata['uri'], metadata['value']];
  });

test('who was deleted, or sent to the graveyard, is listed again with the history when the user adds them', async () => {
  const account = await withBob({ tags: 'friends', uris: 'bob@beta.test' });
  const { bob, nuvra, values } = account;
  await account.message('1', BOB);
  for (const remove of [nuvra.softDeleteContacts, nuvra.hardDeleteContacts]) {
    await remove([BOB]);
    await nuvra.saveContactByUser({ uri: 'bob', displayName: 'Bobby', organization: '', email: '' });
    await expect.poll(bob).toMatchObject({ name: 'Bobby', deletedTimestamp: null, tags: ['friends'], id: 'b' });
    expect(bob().uris).toContain('bob@beta.test');
    if (remove === nuvra.softDeleteContacts) expect(await values('select deleted from messages')).toEqual([0]);
  }
  expect(nuvra.state.allContacts).toHaveLength(1);
  expect(await values('select deleted from contacts')).toEqual([0]);
});

test.each([
  [
    { uri: '+31201234567', displayName: '+31201234567' },
    { uri: '+31201234567', name: '', tags: ['tel'] },
  ],
  [
    { uri: 'carol', displayName: 'Carol', recordID: '7' },
    { uri: 'carol@alpha.test', tags: ['ab'], properties: { ab_id: '7' } },
  ],
  [
    { uri: 'carol', uris: ['carol', ' Carol@Beta.test', '', '+1 (555) 010-9999'] },
    { uris: ['carol@alpha.test', 'carol@beta.test', '+15550109999'] },
  ],
])('the form %j adds the contact %j', async (form, contact) => {
  const { nuvra } = await withBob();
  await nuvra.saveContactByUser(form);
  await expect.poll(() => nuvra.state.allContacts[1]).toMatchObject(contact);
});

test('a number that was typed as it is dialled at home is known, and blocked, when it calls', async () => {
  const { nuvra } = await withBob();
  await nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
  await nuvra.createChatContact('0687654321');
  expect(nuvra.state.selectedContact?.uri).toBe('+31687654321'); // under which answers come
  await nuvra.saveContactByUser({ uri: '0612345678', displayName: 'Pest' });
  nuvra.toggleBlocked(nuvra.lookupContact('0612345678')!);
  await expect.poll(() => nuvra.isBlockedUri('+31612345678')).toBe(true);
});

test('a name that the user has typed stays, though it says no more than the address', async () => {
  const { bob, nuvra } = await withBob();
  await nuvra.saveContactByUser({ uri: 'carol', displayName: 'Carol' });
  for (const address of [BOB, 'carol@alpha.test']) nuvra.applyPushDisplayName(address, 'Anna de Vries');
  expect([bob().name, nuvra.lookupContact('carol@alpha.test')?.name]).toEqual(['Anna de Vries', 'Carol']);
});

test.each([null, 'B. Jansen'])('whoever gets a number that has written as %s is called as before', async (ownName) => {
  const { bob, nuvra } = await withBob();
  const number = '+31612345678';
  await nuvra.saveNuvraContact(number, nuvra.newContact(number, ownName)!, 'saveIncomingMessage');
  await nuvra.saveContactByUser({ uri: BOB, displayName: 'Bob', uris: [BOB, number] }, bob());
  await expect.poll(() => nuvra.state.allContacts).toMatchObject([{ name: 'Bob', uris: [BOB, number] }]);
});

test('a name that the user has typed outlasts one that was guessed from an address', async () => {
  const { bob, nuvra } = await withBob();
  const number = '+31612345678';
  await nuvra.saveContactByUser({ uri: number, displayName: 'Robert Jansen' });
  await nuvra.saveContactByUser({ uri: BOB, displayName: 'Bob', uris: [BOB, number] }, bob());
  await expect.poll(() => nuvra.state.allContacts).toMatchObject([{ name: 'Robert Jansen', uris: [BOB, number] }]);
});

test('whoever is added with a number of somebody else may do only what the form says, but stays blocked', async () => {
  const tags = ['friends', 'favorite', 'autoanswer', 'caregiver', 'bypassdnd'];
  const local_properties = '{"autoanswer":true,"caregiver":true}';
  const { bob, nuvra } = await withBob({ tags: tags.join(), local_properties, uris: 'bob@beta.test' });
  // Who is there already, gets a name for the first time, is typed as a phone's keyboard leaves it, or by the address alone.
  for (const [displayName, name] of [['Bob Jones'], ['bob jones '], ['', 'bob jones '], ['Bob', 'bob jones ']]) {
    await nuvra.saveContactByUser({ uri: BOB, displayName: displayName! });
    const localProperties = { autoanswer: true, caregiver: true, named: true };
    expect(bob()).toMatchObject({ name: name ?? displayName, tags, localProperties });
  }
  await nuvra.saveContactByUser({ uri: BOB, displayName: 'Plumber', tags: [], localProperties: {} });
  await expect.poll(bob).toMatchObject({ name: 'Plumber', tags: ['friends'] });
  expect(bob().localProperties).not.toMatchObject({ autoanswer: true });
  nuvra.toggleBlocked(bob());
  await expect.poll(() => nuvra.isBlockedUri(BOB)).toBe(true);
  await nuvra.saveContactByUser({ uri: BOB, displayName: 'Painter', tags: [], localProperties: {} });
  await expect.poll(bob).toMatchObject({ name: 'Painter', tags: expect.arrayContaining(['blocked']) as string[] });
});

test('an address that nobody can have is refused aloud', async () => {
  const { nuvra } = await withBob();
  const tell = vi.spyOn(nuvra, 'postSystemNotification');
  await nuvra.saveContactByUser({ uri: 'no body', displayName: 'Nobody' });
  expect(tell).toHaveBeenCalledExactlyOnceWith('Invalid contact no body@alpha.test');
  expect(nuvra.state.allContacts).toHaveLength(1);
});

test('an edited contact keeps what the form does not show, and moves to its new address', async () => {
  const local_properties = '{"encryptionMode":"zrtp","zrtp":{"a":1}}';
  const account = await withBob({ unread_messages: '1', tags: 'favorite', local_properties });
  const { bob, nuvra } = account;
  vi.spyOn(nuvra, 'sendMessage').mockResolvedValue(true);
  await account.insert('contacts', { contact_id: 'tomb', uri: 'bobby@alpha.test', deleted: 1 });
  const localProperties = { autoanswer: true, encryptionMode: null };
  const form = {
    uri: 'bobby',
    uris: ['bobby'],
    displayName: 'Bobby',
    tags: ['favorite', 'autoanswer'],
    localProperties,
  };
  const opened = { ...bob(), unread: [] }; // the message came while the form was open
  await nuvra.saveContactByUser(form, opened);
  await nuvra.saveContactByUser(form, nuvra.lookupContact('bobby@alpha.test'));
  expect(announced(account)).toEqual([['autoanswer', 'bobby@alpha.test', true]]);
  await expect
    .poll(() => nuvra.state.allContacts)
    .toMatchObject([{ id: 'b', uri: 'bobby@alpha.test', name: 'Bobby', unread: ['1'] }]);
  expect(nuvra.state.favoriteUris).toEqual(['bobby@alpha.test']);
  expect(nuvra.state.allContacts[0]?.localProperties).toEqual({ autoanswer: true, named: true, zrtp: { a: 1 } });
  expect(await account.values(`select uri from contacts where contact_id = 'b'`)).toEqual(['bobby@alpha.test']);
});

test('a message that comes while a form is being stored stays, and so does what the form says', async () => {
  const { bob, nuvra, values } = await withBob();
  const edited = nuvra.saveContactByUser({ uri: BOB, displayName: 'Bobby' }, bob());
  const sender = Object.assign(bob(), { unread: ['1'] });
  await Promise.all([edited, nuvra.saveNuvraContact(BOB, sender, 'saveIncomingMessage')]);
  expect(await values(`select name || ' ' || unread_messages from contacts`)).toEqual(['Bobby 1']);
  expect(bob()).toMatchObject({ name: 'Bobby', unread: ['1'] });
});

test('a call that is missed while the form is open keeps its mark', async () => {
  const { bob, nuvra } = await withBob({ tags: 'Favorite,work,missed' });
  const form = { uri: BOB, tags: ['missed', 'family', 'calls'], tagsBefore: ['favorite', 'calls'] };
  await nuvra.saveContactByUser(form, bob());
  await expect.poll(() => bob().tags).toEqual(['work', 'missed', 'family']);
});

test('the user has one name, whatever the form says about tags', async () => {
  const account = await withBob({ uri: OWN, contact_id: 'me', name: 'Alice', tags: 'favorite' });
  const { nuvra } = account;
  await account.insert('contacts', { contact_id: 'older', uri: OWN, name: 'Alice' });
  for (const edited of [null, nuvra.lookupContact(OWN)]) {
    const displayName = edited ? 'Alice' : 'Alice Liddell';
    await nuvra.saveContactByUser({ uri: 'alice', displayName, tags: ['blocked'] }, edited);
    expect(nuvra.state).toMatchObject({
      displayName,
      allContacts: [{ id: 'me', name: displayName, tags: ['favorite'] }],
    });
    expect(await account.values('select name from contacts')).toEqual([displayName, displayName]);
  }
});

test('who is no favourite any more is no caregiver either, and is not answered by itself', async () => {
  const account = await withBob();
  const { bob, nuvra } = account;
  vi.spyOn(nuvra, 'sendMessage').mockResolvedValue(true);
  nuvra.toggleFavorite(bob());
  nuvra.toggleCaregiver(bob());
  expect(nuvra.lookupContact(BOB)).toMatchObject({
    tags: ['favorite', 'caregiver'],
    localProperties: { caregiver: true },
  });
  nuvra.toggleAutoAnswer(bob());
  await expect.poll(() => nuvra.state.favoriteUris).toEqual([BOB]);
  nuvra.toggleFavorite(bob());
  await expect.poll(bob).toMatchObject({ tags: [], localProperties: { autoanswer: false, caregiver: false } });
  await expect.poll(() => nuvra.state.favoriteUris).toEqual([]);
  await expect
    .poll(() => announced(account))
    .toEqual([
      ['caregiver', BOB, true],
      ['autoanswer', BOB, true],
    ]);
});

test('blocking closes the chat', async () => {
  const { bob, nuvra } = await withBob({ tags: 'favorite' });
  await changeState(nuvra, { selectedContact: bob() });
  nuvra.toggleBlocked(bob());
  await expect.poll(() => nuvra.state).toMatchObject({ selectedContact: null, blockedUris: [BOB], favoriteUris: [] });
});

test('auto-answer is announced when it is turned on here, and never when it is turned off', async () => {
  const account = await withBob();
  vi.spyOn(account.nuvra, 'sendMessage').mockResolvedValue(true);
  account.nuvra.toggleAutoAnswer(account.bob());
  account.nuvra.toggleAutoAnswer(account.bob());
  account.nuvra.toggleAutoAnswer(account.bob(), false);
  await expect.poll(() => announced(account)).toEqual([['autoanswer', BOB, true]]);
});

test('video preferences are kept one by one, and reach the running call', async () => {
  const { bob, nuvra } = await withBob();
  const callContact = { ...bob() };
  await changeState(nuvra, { callContact });
  await nuvra.saveVideoCallPrefs(BOB, { video_swapped: true });
  await nuvra.saveVideoCallPrefs(BOB, { last_camera: 'back' });
  const videoCallPrefs = { video_swapped: true, last_camera: 'back' };
  expect([bob(), callContact]).toMatchObject([
    { localProperties: { videoCallPrefs } },
    { localProperties: { videoCallPrefs } },
  ]);
});
