import { expect, test, vi } from 'vitest';
import { changeState } from '../../../test/changeState';
import { OWN, type OfflineAccount, offlineAccount } from '../../../test/offlineAccount';
import type { Contact } from '../../contacts/contact';
import type { Nuvra } from '../../core/Nuvra';
import type { Value } from '../../platform/database';

const BOB = 'bob@alpha.test';
const NUMBER = '+31201234567';
const FILE = 'application/nuvra-file-transfer';
const METADATA = 'application/nuvra-message-metadata';

const shown = ({ state }: Nuvra): (string | null | undefined)[] => state.contactMessages.map(({ text }) => text);
const sent = { from_uri: OWN, to_uri: BOB, direction: 'outgoing' };

interface Chat extends OfflineAccount {
  contact: Contact;
  /** A text from Bob, written in this second. */
  text(content: string, second: number, more?: Record<string, Value>): Promise<void>;
}

/** Opened once: the loading that follows from choosing the chat is over. */
async function chatWithBob(...uris: string[]): Promise<Chat> {
  const account = await offlineAccount();
  const { message, nuvra } = account;
  const loaded = vi.spyOn(nuvra, 'getMessages');
  const contact = { ...nuvra.newContact(BOB, 'Bob')!, uris };
  await changeState(nuvra, { selectedContact: contact, contactsLoaded: true, allContacts: [contact] });
  await expect.poll(() => loaded).toHaveResolved();
  const text: Chat['text'] = (content, second, more) =>
    message(content, BOB, { content, unix_timestamp: second, direction: 'incoming', category: 'text', ...more });
  return { ...account, contact, text };
}

test('a chat shows what was exchanged with every address of its contact, newest first, and nothing else', async () => {
  const { contact, message, nuvra, text } = await chatWithBob('0031 20 123 45 67@alpha.test');
  await text('to me', 10);
  await text('to them', 20, sent);
  await message('3', NUMBER, { content: 'by phone', unix_timestamp: 30 });
  await text('deleted', 40, { deleted: 1 });
  await text('{}', 50, { content_type: METADATA });
  await text('File transfer available at x /webrtcgateway/filetransfer/', 60);
  await message('7', 'carol@alpha.test', { content: 'from carol' });
  const answered = await nuvra.getMessages(contact);
  expect(shown(nuvra)).toEqual(['by phone', 'to them', 'to me']);
  expect(answered.map(({ text }) => text)).toEqual(shown(nuvra));
  expect((await nuvra.getMessages('carol@alpha.test')).map(({ text }) => text)).toEqual(['from carol']);
  expect(shown(nuvra)).toHaveLength(3);
});

test('messages of one second keep the order in which they were written', async () => {
  const { contact, nuvra, text } = await chatWithBob();
  const written = (ms: string): Record<string, Value> => ({ timestamp: `"2026-01-01T00:00:00.${ms}Z"` });
  await text('second', 1_767_225_600, { ...written('200'), msg_id: 'a' });
  await text('first', 1_767_225_600, { ...written('100'), msg_id: 'z' });
  await nuvra.getMessages(contact);
  expect(shown(nuvra)).toEqual(['second', 'first']);
  await changeState(nuvra, { messageLimit: 1 });
  await nuvra.getMessages(contact);
  expect(shown(nuvra)).toEqual(['second']);
});

test('a long conversation comes in pages, and says when there are no more', async () => {
  const { contact, nuvra, text } = await chatWithBob();
  await changeState(nuvra, { messageLimit: 2 });
  for (const second of [1, 2, 3, 4]) await text(`${second}`, second);
  await nuvra.getMessages(contact);
  expect(shown(nuvra)).toEqual(['4', '3']);
  expect(nuvra.state.totalMessageExceeded).toBe(false);
  vi.spyOn(nuvra, '_sleep').mockResolvedValue(); // the phone may be too busy to draw in that time
  await nuvra.loadEarlierMessages({ pinned: true });
  expect(shown(nuvra)).toEqual([]);
  await nuvra.loadEarlierMessages();
  expect(shown(nuvra)).toEqual(['4', '3', '2', '1']);
  expect(nuvra.state.totalMessageExceeded).toBe(true);
  const { messageZoomFactor } = nuvra.state;
  await nuvra.loadEarlierMessages();
  expect(nuvra.state.messageZoomFactor).toBe(messageZoomFactor);
});

test('a filter finds all of a kind, and outlasts what happens meanwhile', async () => {
  const { contact, nuvra, text } = await chatWithBob();
  const photo = JSON.stringify({ filename: 'sea.jpg' });
  await text('see https://alpha.test', 10, { ...sent, encrypted: 1 }); // sent sealed, readable here
  await text('hello', 20, { pinned: 1 });
  await text('photo', 30, { content: photo, metadata: photo, content_type: FILE, category: 'image' });
  const found = async (filter: Parameters<Nuvra['getMessages']>[1]): Promise<unknown[]> => {
    await nuvra.getMessages(contact, filter);
    return nuvra.state.contactMessages.map(({ _id }) => _id);
  };
  expect(await found({ category: 'image' })).toEqual(['photo']);
  expect(await found({ category: 'text' })).toEqual(['hello', 'see https://alpha.test']);
  expect(await found({ pinned: true })).toEqual(['hello']);
  expect(await found({ dateFrom: 20, dateTo: new Date(30_999) })).toEqual(['photo', 'hello']);
  expect(await found({ category: 'links' })).toEqual(['see https://alpha.test']);
  expect(await found({ origin: 'bulk-delete' })).toEqual(['see https://alpha.test']);
  expect(await found({ origin: 'new-key' })).toEqual(['see https://alpha.test']);
  expect(await found({ origin: '/ready' })).toHaveLength(3);
});

test('days are counted on the calendar of the user, for what a filter would find', async () => {
  const { contact, nuvra, text } = await chatWithBob();
  const at = (day: number, hour: number): number => new Date(2024, 2, day, hour).getTime() / 1000;
  await text('see https://alpha.test', at(5, 0), sent);
  await text('late', at(5, 23));
  await text('next day', at(6, 0));
  await text('{}', at(6, 1), { content_type: METADATA, category: null });
  expect(await nuvra.getContactDateIndex(contact)).toEqual([
    { day_id: '2024-03-06', count: 1 },
    { day_id: '2024-03-05', count: 2 },
  ]);
  expect(await nuvra.getContactDateIndex(BOB, 'links')).toEqual([{ day_id: '2024-03-05', count: 1 }]);
  await nuvra.getMessages(contact);
  await nuvra.pinMessage('late');
  await expect.poll(() => nuvra.state.contactMessages.map(({ pinned }) => pinned)).toEqual([false, true, false]);
  expect(await nuvra.getContactDateIndex(contact, null, { pinned: true })).toEqual([
    { day_id: '2024-03-05', count: 1 },
  ]);
  await nuvra.unpinMessage('late');
  expect(await nuvra.getContactDateIndex(contact, null, { pinned: true })).toEqual([]);
});

test('what was said about the messages comes with them: the latest counts, but no peer overrules the user', async () => {
  const { contact, nuvra, text } = await chatWithBob();
  await text('photo', 10);
  const say = (value: string, second: number, more: Record<string, Value>): Promise<void> =>
    text(value, second, {
      content: JSON.stringify({ action: 'label', value, messageId: 'photo' }),
      content_type: METADATA,
      related_msg_id: 'photo',
      ...more,
    });
  await say('later', 30, {});
  await say('earlier', 20, {});
  await say('by mallory', 40, { from_uri: 'mallory@alpha.test' });
  await nuvra.getMessages(contact);
  expect(shown(nuvra)).toEqual(['later']);
  await say('mine', 15, sent);
  await nuvra.getMessages(contact);
  expect(shown(nuvra)).toEqual(['mine']);
  expect(nuvra.state.messagesMetadata['photo']).toMatchObject([{ action: 'label', author: OWN }]);
  expect(nuvra.lookupContact(BOB)?.messagesMetadata).toBe(nuvra.state.messagesMetadata);
});

test('an answer shows its question, also when that is further up, but nothing of another conversation', async () => {
  const { contact, message, nuvra, text } = await chatWithBob();
  await text('Shall we?', 1, { ...sent, msg_id: 'asked' });
  await message('secret', 'carol@alpha.test', { content: 'Only for Carol', unix_timestamp: 2 });
  const answer = (id: string, value: string): Promise<void> =>
    text(JSON.stringify({ messageId: id, action: 'reply', value }), 3, { content_type: METADATA, related_msg_id: id });
  await text('Yes', 4, { msg_id: 'yes' });
  await answer('yes', 'asked');
  await text('Really?', 5, { msg_id: 'really' });
  await answer('really', 'secret');
  await changeState(nuvra, { messageLimit: 2 });
  await nuvra.getMessages(contact);
  expect(shown(nuvra)).toEqual(['Really?', 'Yes']);
  expect(nuvra.state.quotedMessages.map(({ text }) => text)).toEqual(['Shall we?']);
  await nuvra.getMessages(contact, { category: 'text', pinned: true });
  expect(nuvra.state.quotedMessages).toEqual([]);
});

test('what arrives while a chat is read is not lost, and a late answer does not replace a newer one', async () => {
  const { contact, nuvra, text } = await chatWithBob();
  await text('stored', 10);
  const loading = nuvra.getMessages(contact);
  await nuvra.renderSystemMessage(BOB, 'just now');
  await loading;
  expect(shown(nuvra)).toEqual(['just now', 'stored']);
  await Promise.all([nuvra.getMessages(contact), nuvra.getMessages(contact, { category: 'image' })]);
  expect(shown(nuvra)).toEqual([]);
});

test('a note that is shown before a chat has begun to be read stays in it', async () => {
  const { contact, nuvra, text } = await chatWithBob();
  await text('stored', 10);
  await changeState(nuvra, { selectedContact: null });
  await changeState(nuvra, { selectedContact: contact });
  await nuvra.renderSystemMessage(BOB, 'Domain not found');
  await expect.poll(() => shown(nuvra)).toEqual(['Domain not found', 'stored']);
});

test('what is deleted while a chat is read does not come back into it', async () => {
  const { contact, nuvra, text } = await chatWithBob();
  for (const [index, content] of ['one', 'two', 'three'].entries()) await text(content, index + 1);
  await nuvra.getMessages(contact);
  const { _convertRows } = nuvra;
  vi.spyOn(nuvra, '_convertRows').mockImplementationOnce(async (rows) => {
    const messages = await _convertRows(rows);
    await nuvra.deleteMessage('one', BOB, false);
    await nuvra.deleteMessageSync('two', BOB);
    return messages;
  });
  await nuvra.getMessages(contact);
  expect(shown(nuvra)).toEqual(['three']);
});

test('a message that a push has shown stands in the chat until it comes', async () => {
  const { contact, nuvra, text } = await chatWithBob();
  const pushed = { ...(await nuvra.getMessages(contact))[0]!, _id: 'pushed', text: 'from a push', metadata: {} };
  const message = {
    ...pushed,
    contentType: 'text/plain',
    createdAt: new Date(),
    user: {},
    direction: 'incoming' as const,
  };
  await changeState(nuvra, { incomingMessage: { [BOB]: { ...message, key: 'pushed' } } });
  await nuvra.getMessages(contact);
  expect(shown(nuvra)).toEqual(['from a push']);
  await text('the real one', 10, { msg_id: 'pushed' });
  await nuvra.getMessages(contact);
  expect(shown(nuvra)).toEqual(['the real one']);
});

test('a chat that was opened from outside shows its newest messages before anybody is signed in', async () => {
  const { message, nuvra, phone } = await offlineAccount();
  for (let second = 1; second <= 25; second += 1)
    await message(`m${second}`, BOB, { content: `${second}`, unix_timestamp: second, direction: 'incoming' });
  const account = [OWN, await phone.secrets.protect('own key')];
  await nuvra.ExecuteQuery(`insert into accounts (account, private_key, active) values (?, ?, '1')`, account);
  const selectedContact = nuvra.newContact(BOB, 'Bob');
  await changeState(nuvra, { accountId: '', selectedContact, chatOpenLoading: true, chatOpenUri: BOB });
  await nuvra._fastLoadInitialMessages(BOB);
  expect(shown(nuvra)).toHaveLength(20);
  expect(shown(nuvra)[0]).toBe('25');
  expect(nuvra.state).toMatchObject({ chatOpenLoading: false, chatOpenUri: null });

  await message('late', BOB, { content: 'late', unix_timestamp: 30 });
  await nuvra._fastLoadInitialMessages(BOB);
  expect(shown(nuvra)[0]).toBe('25'); // the rest is the full loading's
});
