import { expect, test, vi } from 'vitest';
import { BOB, catchUp, catchUpInPages, contact, journal, MALLORY, operation, start, stored } from '../../test/catchUp';
import { changeState } from '../../test/changeState';
import { OWN } from '../../test/offlineAccount';
import { openReceiver } from '../../test/receiver';

const METADATA = 'application/nuvra-message-metadata';

test('what is taken back while this phone catches up does not stay', async () => {
  const phone = await openReceiver();
  const [one, two] = journal(['one'], ['two']);
  const removal = { id: 'e0', sender: { uri: BOB }, receiver: OWN };
  await catchUpInPages(phone, [[one!], [two!]], () => phone.nuvra.removeMessage(removal));
  await expect.poll(() => stored(phone)).toEqual(['two']);
});

test('what was deleted on this phone does not come back, until a complete sync has passed it', async () => {
  const phone = await openReceiver();
  const entries = journal(['secret'], ['hello'], ['to carol', { sender: OWN, receiver: 'Carol@alpha.test' }]);
  const { keyValue } = phone.phone;
  await phone.nuvra._noteRemoved(OWN, 'deleted', [['e0', BOB]], start);
  await keyValue.set(`deletedHere.${OWN}:conversations`, JSON.stringify([['carol@alpha.test', start + 2000]]));
  await catchUp(phone, entries);
  expect(await stored(phone)).toEqual(['hello']);
  expect(phone.nuvra.lookupContact('carol@alpha.test')).toBeNull();
  expect(await phone.values('select count(*) from removed_messages')).toEqual([0]);
});

test('what was deleted before an update of the app does not come back after it', async () => {
  const phone = await openReceiver();
  await phone.phone.keyValue.set(`deletedHere.${OWN}:messages`, JSON.stringify([['e0', start]]));
  await catchUp(phone, journal(['secret'], ['hello']));
  expect(await stored(phone)).toEqual(['hello']);
  expect(await phone.phone.keyValue.get(`deletedHere.${OWN}:messages`)).toBeNull();
});

test('the recording of a call stays away with the conversation that was deleted here', async () => {
  const phone = await openReceiver();
  const recording = JSON.stringify({ filename: 'call.wav', url: 'https://alpha.test/call.wav', call_recording: true });
  vi.spyOn(phone.nuvra, '_rerouteCallRecording').mockImplementation((entry) => {
    if (entry.content !== recording) return null;
    Object.assign(entry, { sender: { uri: BOB }, receiver: OWN });
    return BOB;
  });
  await phone.phone.keyValue.set(`deletedHere.${OWN}:conversations`, JSON.stringify([[BOB, start + 500]]));
  const toOneself = { sender: OWN, receiver: OWN };
  const file = { ...toOneself, contentType: 'application/nuvra-file-transfer' };
  await catchUp(phone, journal([recording, file], ['a note', toOneself]));
  expect(await stored(phone)).toEqual(['a note']);
});

test('what is deleted here while the phone catches up does not come back', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const [one, two, secret] = journal(['one'], ['two'], ['secret']);
  await phone.hear('secret', { id: 'e2', at: start });
  vi.spyOn(nuvra, '_yieldToEventLoop').mockImplementationOnce(() => nuvra.deleteMessage('e2', BOB, false));
  await catchUpInPages(phone, [[one!, two!], [secret!]]);
  expect(await stored(phone)).toEqual(['one', 'two']);
  expect(contact(phone, BOB)).toMatchObject({ lastMessage: 'two', unread: ['e0', 'e1'] });
});

test('of a conversation that was deleted here, what was not read yet comes, also to a phone whose clock is ahead', async () => {
  const phone = await openReceiver();
  await changeState(phone.nuvra, { registrationState: 'registered' });
  phone.nuvra._conversationRemoveFloor = start + 3_600_000; // when the account came to this phone, by its own clock
  await catchUp(phone, journal(['secret']));
  await phone.nuvra.deleteMessages(BOB, false, { incoming: true, outgoing: true });
  await catchUp(phone, journal(['secret'], ['again']));
  expect(await stored(phone)).toEqual(['again']);
});

test('of a conversation that is deleted while a new phone goes on loading after a restart, only news comes', async () => {
  const phone = await openReceiver();
  phone.nuvra._conversationRemoveFloor = start + 1000;
  await catchUp(phone, journal(['old']));
  await phone.nuvra.deleteMessages(BOB, false, { incoming: true, outgoing: true });
  await catchUp(phone, journal(['old'], ['also old'], ['new']));
  expect(await stored(phone)).toEqual(['new']);
});

test('what was removed with somebody who is no contact does not come back', async () => {
  const phone = await openReceiver();
  const { message, nuvra } = phone;
  nuvra._conversationRemoveFloor = 0;
  await message('e0', BOB, { content: 'hello', unix_timestamp: start / 1000 });
  await nuvra.removeConversation(BOB, start + 1000);
  await catchUp(phone, journal(['hello'], operation('conversation-remove', { contact: BOB }), ['again']));
  expect(await stored(phone)).toEqual(['again']);
});

test('what was removed on another device goes here too, though the conversation went on since', async () => {
  const phone = await openReceiver();
  phone.nuvra._conversationRemoveFloor = 0;
  await phone.hear('secret', { at: start - 1000 });
  await phone.hear('written here, and not sent yet', { at: start - 500 });
  await phone.nuvra.ExecuteQuery(`update messages set pending = 1 where content like 'written here%'`);
  await phone.hear('again', { at: start + 1000 });
  const [content, removal] = operation('conversation-remove', { contact: BOB });
  const byClockAhead = { ...removal, at: start + 20_000 };
  await catchUp(phone, journal([content, byClockAhead]));
  const left = await phone.values('select content from messages where deleted is null');
  expect(left).toEqual(['written here, and not sent yet', 'again']);
  expect(contact(phone, BOB)).toMatchObject({ lastMessage: 'again' });
});

test('whoever is restored from the Deleted folder still has what came after an older removal', async () => {
  const phone = await openReceiver();
  phone.nuvra._conversationRemoveFloor = 0;
  await phone.hear('secret', { at: start - 1000 });
  await phone.hear('again', { at: start + 1000 });
  await phone.nuvra.softDeleteContacts([BOB]);
  await catchUp(phone, journal(operation('conversation-remove', { contact: BOB })));
  await phone.nuvra.restoreContacts([BOB]);
  expect(await stored(phone)).toEqual(['again']);
});

test('nobody but the user removes conversations, and peers take back only what they wrote', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const calls = {
    messages: vi.spyOn(nuvra, 'deleteMessageSync').mockResolvedValue(),
    conversations: vi.spyOn(nuvra, 'removeConversation').mockResolvedValue(),
    bulk: vi.spyOn(nuvra, 'applyMessagesBulkDelete'),
    files: vi.spyOn(nuvra, 'applyFilesPurge'),
    recordings: vi.spyOn(nuvra, 'placeCallRecording'),
  };
  nuvra._conversationRemoveFloor = start - 1;
  await phone.hear('hello', { id: 'bobs', at: start - 60_000 });
  const recording = JSON.stringify({ action: 'call_recording', fileTransferId: 'x' });
  await catchUp(
    phone,
    journal(
      operation('message-remove', { message_id: 'bobs', contact: BOB }, MALLORY),
      operation('conversation-remove', { contact: BOB }, MALLORY),
      operation('messages-bulk-delete', { contact: BOB }, MALLORY),
      operation('files-purge', {}, MALLORY),
      [recording, { contentType: METADATA, sender: MALLORY }],
    ),
  );
  for (const call of Object.values(calls)) expect(call).not.toHaveBeenCalled();
  expect(contact(phone, BOB)).toMatchObject({ unread: ['bobs'] });

  const removals = journal(
    operation('message-remove', { message_id: 'bobs', contact: 'carol@alpha.test' }, BOB),
    operation('conversation-remove', { contact: BOB }),
  );
  await catchUp(phone, removals);
  expect(calls.messages.mock.calls).toEqual([['bobs', BOB]]);
  expect(calls.conversations.mock.calls).toEqual([[BOB, start + 1000]]);
  expect(contact(phone, BOB)).toMatchObject({ unread: [] });
  // A conversation that was restored since must not vanish again.
  await catchUp(phone, removals);
  expect(calls.conversations).toHaveBeenCalledOnce();
});

test('a picture that was taken back while the phone was away leaves nothing on it', async () => {
  const phone = await openReceiver();
  const { files } = phone.phone;
  const file = { filename: 'sea.png', url: 'https://alpha.test/sea.png' };
  await phone.hear(JSON.stringify(file), { id: 'photo', contentType: 'application/nuvra-file-transfer' });
  const folder = `${files.documents}/${OWN}/${BOB}/photo`;
  await files.makeFolder(folder);
  await files.writeText(`${folder}/sea.png`, 'waves');
  await catchUp(phone, journal(operation('message-remove', { message_id: 'photo', contact: OWN }, BOB)));
  expect(await stored(phone)).toEqual([]);
  await expect.poll(() => files.exists(folder)).toBe(false);
});

test('a conversation that was deleted and restored stays when messages are fetched again: the server has it no more', async () => {
  const phone = await openReceiver();
  const { message, nuvra } = phone;
  const row = { direction: 'incoming', unix_timestamp: start / 1000 };
  await message('restored', 'Bob@alpha.test', { ...row, content: 'restored' });
  await message('later', BOB, { ...row, content: 'damaged', unix_timestamp: start / 1000 + 1 });
  nuvra._renewingMessages = true;
  nuvra._beginSync(false);
  await nuvra.syncConversations({ entries: journal(['later', { id: 'later', at: start + 1000 }]), more: false });
  expect(await stored(phone)).toEqual(['restored', 'later']);
});
