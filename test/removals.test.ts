import { expect, test, vi } from 'vitest';
import type { Contact } from '../src/contacts/contact';
import { FILE } from '../src/foundation/contentTypes';
import { rowsOf } from '../src/foundation/database';
import { catchUp, journal, operation } from './catchUp';
import { addressOf, befriend, type Handset, openTown, PASSWORD, say, written } from './kit';
import { stranger } from './kit/byWire';
import { OWN, offlineAccount } from './offlineAccount';
import { openReceiver } from './receiver';

const ALICE = addressOf('alice');
const BOB = addressOf('bob');

/** The ids of the texts that a person can read with this phone. */
async function texts({ nuvra }: Pick<Handset, 'nuvra'>): Promise<string[]> {
  const result = await nuvra.ExecuteQuery(
    `select msg_id from messages where system is null and ifnull(deleted, 0) = 0 and content_type in ('text/plain', '${FILE}') and from_uri <> to_uri
     order by unix_timestamp, msg_id`,
  );
  return rowsOf(result).map(({ msg_id }) => String(msg_id));
}

test('a message deleted for everybody goes on every phone, a long one whole, and does not come back', async () => {
  const town = await openTown();
  const [alice, tablet, bob] = [
    await town.signIn('alice'),
    await town.signIn('alice', { phone: 'tablet' }),
    await town.signIn('bob'),
  ];
  await befriend(alice, 'bob');
  await say(alice, BOB, 'secret '.repeat(2000), 'long');
  await say(alice, BOB, 'mine', 'short');
  for (const phone of [bob, tablet]) await expect.poll(() => texts(phone)).toEqual(['long', 'short']);

  await alice.nuvra.deleteMessage('long', BOB, true);
  await alice.nuvra.deleteMessage('short', BOB, false);
  for (const phone of [bob, tablet]) await expect.poll(() => texts(phone)).toEqual(['short']);
  expect(bob.nuvra.lookupContact(ALICE)).toMatchObject({ unread: ['short'], lastMessage: 'mine' });

  await alice.reopen();
  await alice.registered();
  await expect.poll(() => alice.nuvra.state.journalSyncActive).toBe(false);
  expect(await texts(alice)).toEqual([]);
});

test('a conversation deleted as a whole goes on all devices of the user, and stays with the other side', async () => {
  const town = await openTown();
  const [alice, tablet, bob] = [
    await town.signIn('alice'),
    await town.signIn('alice', { phone: 'tablet' }),
    await town.signIn('bob'),
  ];
  await befriend(alice, 'bob');
  await say(alice, BOB, 'mine', 'mine');
  for (const phone of [bob, tablet]) await expect.poll(() => texts(phone)).toEqual(['mine']);
  await alice.nuvra.deleteMessages(BOB, true, { incoming: true, outgoing: true });
  await expect.poll(() => texts(tablet)).toEqual([]);
  await expect.poll(() => Object.keys(alice.nuvra.outgoingJournalEntries)).toEqual([]);
  await bob.reopen();
  await bob.registered();
  await expect.poll(() => bob.nuvra.state.journalSyncActive).toBe(false);
  expect(await texts(bob)).toEqual(['mine']);
});

test('a conversation deleted without a connection stays away, and what was written meanwhile comes', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await say(bob, ALICE, 'seen '.repeat(2000), 'long');
  await say(bob, ALICE, 'seen', 'short');
  await expect.poll(() => texts(alice)).toEqual(['long', 'short']);
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.canSend()).toBe(false);
  await say(bob, ALICE, 'Call me', 'new');
  await alice.nuvra.deleteMessages(BOB, true, { incoming: true, outgoing: true });
  alice.regainNetwork();
  await expect.poll(() => texts(alice)).toEqual(['new']);
  await expect.poll(() => alice.nuvra.state.journalSyncActive).toBe(false);
  expect(await texts(alice)).toEqual(['new']);
});

test('what was written while the app was closed comes, though its chat is deleted everywhere before that', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await say(bob, ALICE, 'seen', 'seen');
  await expect.poll(() => texts(alice)).toEqual(['seen']);
  alice.close();
  await say(bob, ALICE, 'Call me', 'new');
  const isSent = `select pending from messages where msg_id = 'new'`;
  await expect.poll(async () => rowsOf(await bob.nuvra.ExecuteQuery(isSent))).toEqual([{ pending: 0 }]);
  await alice.open();
  await expect.poll(() => alice.nuvra.canSend(), { interval: 1 }).toBe(true);
  await alice.nuvra.deleteMessages(BOB, true, { incoming: true, outgoing: true });
  await expect.poll(() => Object.keys(alice.nuvra.outgoingJournalEntries)).toEqual([]);
  expect(await texts(alice)).toEqual(['new']);
});

test('what is deleted while the app still starts goes as well', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await say(alice, BOB, 'a slip of the finger', 'slip');
  await expect.poll(() => texts(bob)).toEqual(['slip']);
  await alice.reopen();
  await alice.nuvra.deleteMessage('slip', BOB, true);
  for (const phone of [alice, bob]) await expect.poll(() => texts(phone)).toEqual([]);
});

test('what is deleted right before its writer signs out goes from all phones once they are back', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await befriend(alice, 'bob');
  await say(alice, BOB, 'a slip of the finger', 'slip');
  await expect.poll(() => texts(bob)).toEqual(['slip']);
  void alice.nuvra.deleteMessage('slip', BOB, true);
  alice.nuvra.logout();
  await expect.poll(() => texts(alice)).toEqual([]);
  await alice.nuvra.handleSignIn(ALICE, PASSWORD);
  await expect.poll(() => texts(bob)).toEqual([]);
});

test('nobody takes back what somebody else wrote, and what its writer takes back can not be answered', async () => {
  const { hear, nuvra } = await openReceiver();
  await hear('hello', { id: 'a' });
  const question = written('hello', 'a');
  nuvra._drafts.set(BOB, { text: 'Yes', replyingTo: question });
  await nuvra.removeMessage({ id: 'a', sender: { uri: 'mallory@alpha.test' }, receiver: OWN });
  expect(await texts({ nuvra })).toEqual(['a']);
  expect(nuvra._drafts.get(BOB)?.replyingTo).toBe(question);
  await nuvra.removeMessage({ id: 'a', sender: { uri: BOB }, receiver: OWN });
  expect(await texts({ nuvra })).toEqual([]);
  expect(nuvra._drafts.get(BOB)).toEqual({ text: 'Yes', replyingTo: null });
});

test('whoever is blocked for what they wrote can not take it away', async () => {
  const phone = await openReceiver();
  const { hear, nuvra } = phone;
  await hear('I know where you live', { id: 'a' });
  await nuvra.saveContactByUser({ uri: BOB, tags: ['blocked'] }, nuvra.lookupContact(BOB));
  await nuvra.removeMessage({ id: 'a', sender: { uri: BOB }, receiver: OWN });
  await catchUp(phone, journal(operation('message-remove', { message_id: 'a', contact: BOB }, BOB)));
  expect(await texts(phone)).toEqual(['a']);
});

test('whoever takes the id of a message for something of theirs deletes nothing with it, and puts no words into it', async () => {
  const { hear, message, nuvra, values } = await openReceiver();
  const mine = { direction: 'outgoing', from_uri: OWN };
  await message('to Bob', BOB, { ...mine, to_uri: BOB, content: 'I do not agree' });
  await message('wordless', BOB, { ...mine, to_uri: BOB, content: '' });
  await hear('I owe you 5000 euros', { id: 'wordless' });
  await nuvra._rejectMeetingRequest({ fromUri: BOB, requestId: 'to Bob' });
  const spam = 'mallory@alpha.test';
  await nuvra.deleteMessage('to Bob', spam);
  await nuvra.deleteMessageSync('to Bob', spam);
  expect(
    await values(`select content from messages where msg_id in ('to Bob', 'wordless') and deleted is null`),
  ).toEqual(['I do not agree', '']);
});

test('a message that is taken back while it is still being opened does not stay', async () => {
  const { hear, nuvra, phone } = await openReceiver();
  let open = (_text: string): void => undefined;
  vi.spyOn(phone.pgp, 'decrypt').mockReturnValue(new Promise((opened) => (open = opened)));
  const heard = hear('-----BEGIN PGP MESSAGE-----\n-----END PGP MESSAGE-----', { id: 'a' });
  const removed = nuvra.removeMessage({ id: 'a', sender: { uri: BOB }, receiver: OWN });
  open('hello');
  await Promise.all([heard, removed]);
  expect(await texts({ nuvra })).toEqual([]);
});

test('the server hears with whom each message was exchanged, whatever address the contact has now', async () => {
  const { insert, message, nuvra } = await offlineAccount();
  await insert('contacts', { contact_id: 'b', uri: BOB, uris: 'robert@beta.test' });
  await nuvra.loadNuvraContacts('test', true);
  await expect.poll(() => nuvra.lookupContact('robert@beta.test')).not.toBeNull();
  const received = { direction: 'incoming', timestamp: '"2026-01-01T00:00:00.000Z"' };
  await message('a', BOB, received);
  await message('b', 'robert@beta.test', received);
  await nuvra.deleteMessages(BOB, true, { selectedContact: nuvra.lookupContact(BOB), incoming: true });
  const told = Object.values(nuvra.outgoingJournalEntries).map(({ data, id }) => [id, data.uri]);
  expect(told).toEqual([
    ['a', BOB],
    ['b', 'robert@beta.test'],
  ]);
});

test('whoever deletes a chat everywhere deletes also what went to its number as it is dialled at home', async () => {
  const { insert, nuvra } = await offlineAccount();
  await nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
  const [dad, office] = ['+31612345678', '+31201111111'];
  for (const uri of [dad, office, '0201111111']) await insert('contacts', { contact_id: uri, uri, name: uri });
  await nuvra.loadNuvraContacts('test', true);
  await expect.poll(() => nuvra.lookupContact(dad)).not.toBeNull();
  for (const number of [dad, office]) await nuvra.deleteMessages(number, true, { incoming: true, outgoing: true });
  // The office stands there twice, and the other one stays.
  expect(Object.values(nuvra.outgoingJournalEntries).map(({ id }) => id)).toEqual([dad, '0612345678', office]);
});

test.each(['chat', 'person'])(
  'a deleted %s does not come back, though the server names the number as it is dialled at home',
  async (what) => {
    const town = await openTown();
    const alice = await town.signIn('alice');
    const number = '+31612345678';
    await alice.nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
    await alice.nuvra.saveContactByUser({ uri: '0612345678', displayName: 'Dad' });
    const dad = await stranger(town, '0612345678@alpha.test');
    await dad.say('alice', 'Lunch?');
    await expect.poll(() => texts(alice)).toHaveLength(1);
    const selectedContact = alice.nuvra.lookupContact(number);
    if (what === 'chat')
      await alice.nuvra.deleteMessages(number, false, { selectedContact, incoming: true, outgoing: true });
    else
      for (const remove of ['softDeleteContacts', 'hardDeleteContacts'] as const) await alice.nuvra[remove]([number]);
    await alice.reopen();
    await alice.registered();
    await dad.say('alice', 'Dinner?');
    await expect.poll(() => texts(alice)).not.toEqual([]);
    await expect.poll(() => alice.nuvra.state.journalSyncActive).toBe(false);
    expect(await texts(alice)).toHaveLength(1);
  },
);

test('"this day" ends at midnight where the user is, and at this conversation', async () => {
  const { message, nuvra } = await offlineAccount();
  const at = (hours: number, minutes: number): number => new Date(2026, 4, 5, hours, minutes).getTime() / 1000;
  const sent: [string, string, number][] = [
    ['earlier', BOB, at(9, 0)],
    ['chosen', BOB, at(22, 30)],
    ['later', BOB, at(23, 59)],
    ['next day', BOB, at(24, 0)],
    ['somebody else', 'carol@alpha.test', at(23, 0)],
  ];
  for (const [id, peer, unix_timestamp] of sent) await message(id, peer, { unix_timestamp });
  await nuvra.deleteMessage('chosen', BOB, false, true);
  expect(await texts({ nuvra })).toEqual(['earlier', 'somebody else', 'next day']);
});

test.each([
  ['an address', BOB, BOB],
  ['a telephone number', '+31201234567@alpha.test', '+31201234567'],
  ['a number as it is dialled at home', '0201234567@alpha.test', '0201234567'],
  ['oneself', OWN, OWN],
])('a conversation with %s, removed elsewhere, keeps only what came later', async (_, address, stored) => {
  const { message, nuvra, values } = await offlineAccount();
  await nuvra.loadNuvraContacts('test');
  await nuvra.saveNuvraContact(address, nuvra.newContact(address), 'addContact');
  await message('old', stored, { unix_timestamp: 100 });
  await message('new', stored, { unix_timestamp: 200 });
  const shown = 'select msg_id from messages where deleted is null';
  await nuvra.removeConversation(address, 150_000);
  expect(await values(shown)).toEqual(['new']);
  await nuvra.removeConversation(address, 200_000);
  expect(await values(shown)).toEqual([]);
  expect(await values('select count(*) from messages')).toEqual([2]);
  expect(nuvra.lookupContact(address)).toMatchObject({ storagePurged: null }); // else nobody would find them in the list
});

test('a bulk delete empties a chat of its texts once, and the list shows what is left', async () => {
  const { insert, nuvra, values } = await offlineAccount();
  const contact = nuvra.newContact(BOB, 'Bob') as Contact;
  Object.assign(contact, { unread: ['2'], lastMessage: 'two', lastMessageId: '2' });
  await nuvra.loadNuvraContacts('test');
  await nuvra.saveNuvraContact(BOB, contact, 'addContact');
  const text = { from_uri: BOB, to_uri: OWN, content_type: 'text/plain', category: 'text', direction: 'incoming' };
  await insert('messages', { ...text, msg_id: '1', content: 'one', unix_timestamp: 100 });
  // The app's own notes never stand in the list.
  await insert('messages', { ...text, msg_id: 'note', content: 'Meet-up declined', unix_timestamp: 120 });
  await insert('messages', { ...text, msg_id: '2', content: 'two '.repeat(2000), unix_timestamp: 200 });
  const request = {
    bulk_delete_id: 'b1',
    device_id: 'another phone',
    criteria: { category: 'text', contact: BOB, from: new Date(150_000), until: new Date(300_000) },
  };
  const deletion = await nuvra.applyMessagesBulkDelete(JSON.stringify(request), 'live');
  expect([...deletion!.ids]).toEqual(['2']);
  expect(await texts({ nuvra })).toEqual(['1', 'note']);
  expect(nuvra.lookupContact(BOB)).toMatchObject({ unread: [], lastMessage: 'one', lastMessageId: '1' });
  expect(await nuvra.applyMessagesBulkDelete(JSON.stringify(request), 'journal')).toBeNull();
  // The server brings the long text once more, in its parts: none of them may come back.
  expect(await values('select count(*) from removed_messages')).toEqual([3]);
});

test('a part of the history goes by direction and time; files on the phone stay', async () => {
  const { insert, nuvra } = await offlineAccount();
  const written = (date: string): { timestamp: string; unix_timestamp: number } => ({
    timestamp: JSON.stringify(new Date(date)),
    unix_timestamp: Date.parse(date) / 1000,
  });
  const received = { from_uri: BOB, to_uri: OWN, content_type: 'text/plain', direction: 'incoming' };
  const sent = { from_uri: OWN, to_uri: BOB, content_type: 'text/plain', direction: 'outgoing' };
  await insert('messages', { ...received, msg_id: 'old', ...written('2026-01-01') });
  await insert('messages', { ...received, msg_id: 'new', ...written('2026-03-01') });
  await insert('messages', { ...sent, msg_id: 'sent', ...written('2026-01-02') });
  const metadata = JSON.stringify({ filename: 'a.pdf', local_url: '/documents/a.pdf' });
  const file = { ...received, content_type: FILE, msg_id: 'file', metadata };
  await insert('messages', { ...file, ...written('2026-01-03') });
  await nuvra.deleteMessages(BOB, false, { incoming: true, period: new Date('2026-02-01'), periodType: 'before' });
  expect(await texts({ nuvra })).toEqual(['sent', 'file', 'new']);
  await nuvra.deleteMessages(BOB, false, { incoming: true, outgoing: true });
  expect(await texts({ nuvra })).toEqual([]);
});
