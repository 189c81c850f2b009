import { expect, test, vi } from 'vitest';
import { BOB, catchUp, contact, journal, operation, start } from '../../test/catchUp';
import { changeState } from '../../test/changeState';
import { OWN } from '../../test/offlineAccount';
import { openReceiver } from '../../test/receiver';
import { nuvra2ChatMessage } from '../foundation/messageConverters';
import { readIncoming } from '../messaging/incomingMessages';

test('whoever has written is known by name, also when the user had the first and the last word', async () => {
  const phone = await openReceiver();
  const own = { sender: OWN, receiver: BOB };
  await catchUp(phone, journal(['hello?', own], ['yes?', { name: 'Bob' }], ['nothing', own]));
  expect(phone.nuvra.lookupContact(BOB)).toMatchObject({ name: 'Bob', tags: ['messages'], direction: 'outgoing' });
});

test('the contact list shows the last of several messages of one second, over whichever road they came', async () => {
  const phone = await openReceiver();
  await phone.hear('second', { id: 'e1', at: start + 900 });
  await catchUp(phone, journal(['first', { at: start + 100 }], ['second', { at: start + 900 }]));
  expect(contact(phone, BOB)).toMatchObject({ lastMessage: 'second' });
  await catchUp(phone, journal(['third', { id: 'e3', at: start + 950 }]));
  expect(contact(phone, BOB)).toMatchObject({ lastMessage: 'third' });
});

test('a text stands for the file after it, and a sealed one shows in the list as soon as its chat has opened it', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const { keys } = nuvra.state;
  const file = JSON.stringify({ filename: 'sea.png', url: 'https://alpha.test/sea.png' });
  await changeState(nuvra, { keys: { public: '', private: '' }, keyEscrowChecked: true });
  await catchUp(
    phone,
    journal(
      ['look', { sender: OWN, receiver: BOB }],
      [file, { contentType: 'application/nuvra-file-transfer' }],
      ['-----BEGIN PGP MESSAGE-----\nhello\n-----END PGP MESSAGE-----'],
    ),
  );
  expect(contact(phone, BOB)).toMatchObject({ lastMessage: 'look' });
  vi.spyOn(phone.phone.pgp, 'decrypt').mockResolvedValue('hello');
  nuvra._useKeys(keys!);
  nuvra.selectChatContact(BOB);
  await expect.poll(() => contact(phone, BOB)).toMatchObject({ lastMessage: 'hello' });
});

test('a message that a push has shown gives way to the real one, whoever wrote first', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const [mine, hello] = journal(['mine', { sender: OWN, receiver: BOB }], ['hello']);
  await changeState(nuvra, { incomingMessage: { [BOB]: nuvra2ChatMessage(readIncoming(hello!, null, OWN)!) } });
  await catchUp(phone, [mine!, hello!]);
  expect(nuvra.state.incomingMessage).toEqual({});
});

test('an old message does not push aside what came live', async () => {
  const phone = await openReceiver();
  await phone.hear('live', { id: 'live', at: start + 60_000 });
  await catchUp(phone, journal(['missed']));
  expect(contact(phone, BOB)).toMatchObject({ lastMessage: 'live', unread: ['live', 'e0'] });
});

test('a missed text stands in the list for a picture that has come live since', async () => {
  const phone = await openReceiver();
  const picture = JSON.stringify({ filename: 'sea.png', url: 'https://alpha.test/sea.png' });
  await phone.hear(picture, { id: 'live', at: start + 60_000, contentType: 'application/nuvra-file-transfer' });
  await catchUp(phone, journal(['missed']));
  expect(contact(phone, BOB)).toMatchObject({ lastMessage: 'missed', unread: ['live', 'e0'] });
  expect(phone.nuvra.lookupContact(BOB)?.lastMessageId).toBe('live');
});

test('a text that was taken back is not read in the list either, though a picture has come after it', async () => {
  const phone = await openReceiver();
  const picture = JSON.stringify({ filename: 'sea.png', url: 'https://alpha.test/sea.png' });
  await phone.hear('hello', { id: 'hello', at: start });
  await phone.hear('secret', { id: 'secret', at: start + 1000 });
  await phone.hear(picture, { id: 'photo', at: start + 2000, contentType: 'application/nuvra-file-transfer' });
  await phone.nuvra.resetUnreadCount(BOB);
  await catchUp(phone, journal(operation('message-remove', { message_id: 'secret', contact: OWN }, BOB)));
  expect(phone.nuvra.lookupContact(BOB)).toMatchObject({ lastMessage: 'hello', lastMessageId: 'photo' });
  expect(await phone.values('select last_message from contacts')).toEqual(['hello']);
});

test('the journal knows when it has nothing new about a contact', async () => {
  const { hear, nuvra } = await openReceiver();
  await hear('hello', { id: 'm1' });
  await expect.poll(() => nuvra.state.allContacts).toHaveLength(1);
  const contact = nuvra.lookupContact(BOB)!;
  expect(await nuvra._journalContactUnchanged({ ...contact, uri: 'Bob@alpha.test' })).toBe(true);
  for (const change of [{ unread: [] }, { lastMessageId: 'm2' }, { timestamp: new Date(0) }, { uri: 'x@alpha.test' }])
    expect(await nuvra._journalContactUnchanged({ ...contact, ...change })).toBe(false);
});
