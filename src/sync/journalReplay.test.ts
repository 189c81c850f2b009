import { expect, test, vi } from 'vitest';
import { OWN } from '../../test/offlineAccount';
import { libraryMessage, openReceiver, type Given, type Receiver } from '../../test/receiver';
import { nuvra2ChatMessage } from '../foundation/messageConverters';
import type { Account, JournalEntry } from '../nuvrartc/types';

const BOB = 'bob@alpha.test';
const MALLORY = 'mallory@alpha.test';
const METADATA = 'application/nuvra-message-metadata';
const start = Date.UTC(2026, 0, 1);

/** The entries are a second apart, unless they say when they were written. */
function journal(...given: [content: string, more?: Given][]): JournalEntry[] {
  return given.map(([content, more = {}], index) => {
    const time = start + index * 1000;
    const isOwn = more.sender === OWN;
    const message = libraryMessage(content, {
      id: `e${index}`,
      at: time,
      ...(isOwn && { state: 'accepted' }),
      ...more,
    });
    const { id, contentType, dispositionNotification, metadata, metadataString, receiver, sender, state, timestamp } =
      message;
    const told = { contentType, dispositionNotification, metadata, metadataString, receiver, sender, state, timestamp };
    return { id, content: message.content, ...told, time: new Date(time).toISOString() };
  });
}
const operation = (name: string, about: object, sender = OWN): [string, Given] => [
  JSON.stringify(about),
  { contentType: `application/nuvra-${name}`, sender },
];

async function catchUp({ nuvra }: Receiver, entries: JournalEntry[]): Promise<void> {
  nuvra._beginSync(false);
  await nuvra.syncConversations({ entries, more: false });
}
const stored = ({ values }: Receiver): Promise<unknown[]> =>
  values('select content from messages where ifnull(deleted, 0) = 0 order by unix_timestamp, msg_id');
const contact = ({ nuvra }: Receiver, address: string): object | undefined => {
  const { lastMessage, name, unread } = nuvra.lookupContact(address) ?? {};
  return name === undefined ? undefined : { lastMessage, name, unread };
};

test('both sides of a conversation arrive, and whoever is new gets a contact', async () => {
  const phone = await openReceiver();
  await catchUp(
    phone,
    journal(
      ['hello', { name: 'Bob' }],
      ['from the tablet', { sender: OWN, receiver: 'carol@alpha.test' }],
      ['and you?', { name: 'Bob' }],
    ),
  );
  expect(await stored(phone)).toEqual(['hello', 'from the tablet', 'and you?']);
  expect(contact(phone, BOB)).toEqual({ name: 'Bob', lastMessage: 'and you?', unread: ['e0', 'e2'] });
  expect(contact(phone, 'carol@alpha.test')).toMatchObject({ lastMessage: 'from the tablet', unread: [] });
  expect(phone.receipts).toEqual([`delivered e0 to ${BOB}`, `delivered e2 to ${BOB}`]);
  const inStep = {
    journalSyncActive: false,
    syncConversations: false,
    syncPercentage: 100,
    storageUpToDateBanner: true,
  };
  await expect.poll(() => phone.nuvra.state).toMatchObject(inStep);
});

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
  await nuvra._changeState({ keys: { public: '', private: '' }, keyEscrowChecked: true });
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
  await nuvra._useKeys(keys!);
  nuvra.selectChatContact(BOB);
  await expect.poll(() => contact(phone, BOB)).toMatchObject({ lastMessage: 'hello' });
});

test('a message that a push has shown gives way to the real one, whoever wrote first', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const [mine, hello] = journal(['mine', { sender: OWN, receiver: BOB }], ['hello']);
  await nuvra._changeState({ incomingMessage: { [BOB]: nuvra2ChatMessage(hello!) } });
  await catchUp(phone, [mine!, hello!]);
  expect(nuvra.state.incomingMessage).toEqual({});
});

test('senders hear only what they have asked for, also when the chat is opened', async () => {
  const phone = await openReceiver();
  const ways = [[], ['positive-delivery'], ['display'], ['positive-delivery', 'display']];
  await catchUp(phone, journal(...ways.map((asked): [string, Given] => ['hello', { asked }])));
  await expect.poll(() => phone.values('select received from messages order by msg_id')).toEqual([2, 2, 1, 1]);
  await phone.nuvra.confirmRead(BOB, 'initial_load');
  const heard = ['delivered e1', 'delivered e3', 'displayed e2', 'displayed e3'];
  await expect.poll(() => phone.receipts.toSorted()).toEqual(heard.map((receipt) => `${receipt} to ${BOB}`));
});

test('without the contacts nothing is applied, and no sync counts as complete', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const due = vi.spyOn(nuvra, 'afterFirstSync').mockResolvedValue();
  await phone.phone.keyValue.set(`deletedHere.${OWN}:messages`, JSON.stringify([['e0', start]]));
  vi.spyOn(nuvra, 'waitForContactsLoaded').mockResolvedValueOnce(false);
  nuvra._beginSync(true);
  await nuvra.syncConversations({ entries: journal(['secret'], ['hello']), more: false });
  expect(nuvra.state.journalSyncActive).toBe(false);
  expect(nuvra._neverInStep).toBe(OWN);
  await catchUp(phone, []);
  expect(await stored(phone)).toEqual(['hello']);
  await expect.poll(() => due).toHaveBeenCalledOnce();
});

test('what is due after the first sync is done once that is complete, though the connection broke on the way', async () => {
  const phone = await openReceiver();
  const due = vi.spyOn(phone.nuvra, 'afterFirstSync').mockResolvedValue();
  phone.nuvra._beginSync(true);
  await phone.nuvra.syncConversations({ entries: journal(['one']), more: false, error: 'Connection lost' });
  await catchUp(phone, journal(['one'], ['two']));
  await expect.poll(() => due).toHaveBeenCalledOnce();
});

test('what comes again changes nothing', async () => {
  const phone = await openReceiver();
  const entries = journal(
    ['one'],
    operation('conversation-read', { contact: BOB }),
    ['two'],
    [JSON.stringify({ action: 'label', value: 'x', messageId: 'e0' }), { contentType: METADATA }],
    ['mine', { sender: OWN, receiver: BOB }],
  );
  await catchUp(phone, entries);
  const before = { rows: await phone.values('select * from messages'), contact: contact(phone, BOB) };
  expect(before.contact).toMatchObject({ lastMessage: 'mine', unread: ['e2'] });
  phone.receipts.length = 0;
  const saved = vi.spyOn(phone.nuvra, 'saveNuvraContact');
  await catchUp(phone, entries);
  expect({ rows: await phone.values('select * from messages'), contact: contact(phone, BOB) }).toEqual(before);
  expect(phone.receipts).toEqual([]);
  expect(saved).not.toHaveBeenCalled();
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

test('what was read elsewhere is read here, and its senders hear nothing more', async () => {
  const phone = await openReceiver();
  await phone.hear('live', { id: 'live', at: start - 1000 });
  await phone.hear('just after it', { id: 'soon', at: start + 1001 });
  phone.receipts.length = 0;
  await catchUp(
    phone,
    journal(
      ['one'],
      operation('conversation-read', { contact: BOB }),
      // Bob's phone had no network when he wrote this.
      ['late', { at: start - 500 }],
      operation('conversation-read', { contact: BOB }, MALLORY),
    ),
  );
  expect(contact(phone, BOB)).toMatchObject({ unread: ['soon', 'e2'] });
  expect(await phone.values('select received from messages order by msg_id')).toEqual([2, 1, 2, 1]);
  expect(phone.receipts).toEqual([`delivered e2 to ${BOB}`]);
});

test('what was read elsewhere is read, though its sender has a clock that is fast', async () => {
  const phone = await openReceiver();
  const early = { id: 'early', at: start + 300_000 };
  await phone.hear('early', early);
  await catchUp(phone, journal(['early', early], operation('conversation-read', { contact: BOB }), ['new']));
  expect(contact(phone, BOB)).toMatchObject({ unread: ['e2'] });
  expect(await phone.values('select received from messages order by msg_id')).toEqual([1, 2]);
});

test('what is read elsewhere while this phone catches up does not stay unread here', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const [one, two] = journal(['one'], ['two']);
  nuvra._beginSync(false);
  void nuvra.syncConversations({ entries: [one!], more: true });
  nuvra.readConversation(BOB);
  await nuvra.syncConversations({ entries: [two!], more: false });
  expect(contact(phone, BOB)).toMatchObject({ lastMessage: 'two', unread: [] });
  await phone.hear('three', { id: 'three' });
  expect(contact(phone, BOB)).toMatchObject({ unread: ['three'] });
});

test('what is taken back while this phone catches up does not stay', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const [one, two] = journal(['one'], ['two']);
  nuvra._beginSync(false);
  void nuvra.syncConversations({ entries: [one!], more: true });
  await nuvra.removeMessage({ id: 'e0', sender: { uri: BOB }, receiver: OWN });
  await nuvra.syncConversations({ entries: [two!], more: false });
  await expect.poll(() => stored(phone)).toEqual(['two']);
});

test('what was deleted on this phone does not come back, until a complete sync has passed it', async () => {
  const phone = await openReceiver();
  const entries = journal(['secret'], ['hello'], ['to carol', { sender: OWN, receiver: 'Carol@alpha.test' }]);
  const { keyValue } = phone.phone;
  await keyValue.set(`deletedHere.${OWN}:messages`, JSON.stringify([['e0', start]]));
  await keyValue.set(`deletedHere.${OWN}:conversations`, JSON.stringify([['carol@alpha.test', start + 2000]]));
  await catchUp(phone, entries);
  expect(await stored(phone)).toEqual(['hello']);
  expect(phone.nuvra.lookupContact('carol@alpha.test')).toBeNull();
  expect(await keyValue.get(`deletedHere.${OWN}:messages`)).toBe('[]');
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

test('what was deleted here does not come back with the rest of a long text that is still being sent', async () => {
  const phone = await openReceiver();
  const [first, secret, second] = journal([`${marked(0)}Hello `], ['secret'], [`${marked(1)}Bob`]);
  await phone.hear('secret', { id: 'e1', at: start });
  await phone.nuvra.deleteMessage('e1', BOB, false);
  await catchUp(phone, [first!, secret!]);
  await catchUp(phone, [first!, secret!, second!]);
  expect(await stored(phone)).toEqual(['Hello Bob']);
});

test('what is deleted here while the phone catches up does not come back', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const [one, two, secret] = journal(['one'], ['two'], ['secret']);
  await phone.hear('secret', { id: 'e2', at: start });
  vi.spyOn(nuvra, '_yieldToEventLoop').mockImplementationOnce(() => nuvra.deleteMessage('e2', BOB, false));
  nuvra._beginSync(false);
  void nuvra.syncConversations({ entries: [one!, two!], more: true });
  await nuvra.syncConversations({ entries: [secret!], more: false });
  expect(await stored(phone)).toEqual(['one', 'two']);
  expect(contact(phone, BOB)).toMatchObject({ lastMessage: 'two', unread: ['e0', 'e1'] });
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

test('of several devices the last one that was told to answers by itself', async () => {
  const phone = await openReceiver();
  const handled = vi.spyOn(phone.nuvra, 'handleMessageMetadata');
  const note = (device: string): [string, Given] => [
    JSON.stringify({ action: 'autoanswer', value: true, uri: BOB, device }),
    { contentType: METADATA, sender: OWN, receiver: OWN },
  ];
  await catchUp(phone, journal(note('tablet'), note('phone')));
  expect(handled.mock.calls.map(([, body]) => (JSON.parse(body) as { device: string }).device)).toEqual(['phone']);
});

/** In front of each of two pieces. */
const marked = (index: number): string =>
  `\u2060\u2061\u200c\u200d${['\u200b', '\u200c'][index]}\u200d\u200c\u200b\u2061\u2060`;

test('a long text whose pieces come in different pages is one message', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const [first, other, second] = journal([`${marked(0)}Hello `], ['other'], [`${marked(1)}Bob`]);
  nuvra._beginSync(false);
  void nuvra.syncConversations({ entries: [first!, other!], more: true });
  await nuvra.syncConversations({ entries: [second!], more: false });
  expect(await stored(phone)).toEqual(['Hello Bob', 'other']);
  await catchUp(phone, [first!, other!, second!]);
  expect(await stored(phone)).toEqual(['Hello Bob', 'other']);
  expect(contact(phone, BOB)).toMatchObject({ unread: ['e1', 'e0'] });
});

test('long HTML that got short when it was cleaned leaves no fragment when it comes again', async () => {
  const phone = await openReceiver();
  const html = { contentType: 'text/html' };
  const script = `<script>${'long();'.repeat(600)}</script>`;
  const pieces = journal([`${marked(0)}<p>Hello</p>${script}`, html], [`${marked(1)}<p>Bob</p>`, html]);
  for (let times = 0; times < 2; times += 1) await catchUp(phone, pieces);
  expect(await stored(phone)).toEqual(['<p>Hello</p><p>Bob</p>']);
  expect(phone.nuvra._chunkBuffers).toEqual(new Map());
});

test('a long text that is being sent while the phone catches up is one message, also when the app ends meanwhile', async () => {
  const phone = await openReceiver();
  const rest = 'and so on '.repeat(500);
  const [earlier, first, second] = journal(['earlier'], [`${marked(0)}Hello `], [marked(1) + rest]);
  await catchUp(phone, [earlier!, first!]);
  expect(phone.nuvra.state.lastSyncId).toBe('e0'); // the beginning is only in memory
  await phone.hear(second!.content, { id: 'e2' });
  expect(await stored(phone)).toEqual(['earlier', `Hello ${rest}`]);
  await catchUp(phone, [first!, second!]);
  expect(await stored(phone)).toEqual(['earlier', `Hello ${rest}`]);
  await expect.poll(() => phone.nuvra.state.lastSyncId).toBe('e2');
});

test('what is reported of a message from another device counts, though the journal is yet to bring it', async () => {
  const phone = await openReceiver();
  const { nuvra, values } = phone;
  nuvra._beginSync(false);
  nuvra.messageStateChanged('e0', 'displayed', {});
  await nuvra.syncConversations({ entries: journal(['mine', { sender: OWN, receiver: BOB }]), more: false });
  await expect.poll(() => values('select received from messages')).toEqual([1]);
});

test('what was said about messages before a new phone had its key is there once it has', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const keys = nuvra.state.keys!;
  const note = (id: string, action: string, messageId: string, value: unknown, more: Given = {}): [string, Given] => [
    `-----BEGIN PGP MESSAGE-----\n${JSON.stringify({ action, messageId, value })}\n-----END PGP MESSAGE-----`,
    { id, contentType: METADATA, ...more },
  ];
  await nuvra._changeState({ keys: { public: '', private: '' }, keyEscrowChecked: true });
  const own = { sender: OWN, receiver: BOB };
  await catchUp(
    phone,
    journal(
      ['a picture', { id: 'photo' }],
      ['how nice', { id: 'answer', ...own }],
      note('n1', 'label', 'photo', 'At the sea'),
      note('n2', 'reply', 'answer', 'photo', own),
      note('n3', 'location', 'old', {}),
    ),
  );
  expect(contact(phone, BOB)).toMatchObject({ lastMessage: 'how nice', unread: ['photo'] });
  expect(phone.receipts).toEqual([`delivered photo to ${BOB}`]);
  nuvra.selectChatContact(BOB);
  const shown = (): unknown[] => nuvra.state.contactMessages.map(({ replyId, text }) => [text, replyId]);
  await expect.poll(shown).toEqual([
    ['how nice', undefined],
    ['a picture', undefined],
  ]);

  vi.spyOn(phone.phone.pgp, 'decrypt').mockImplementation(async (armour) => armour.split('\n')[1]!);
  await nuvra._useKeys(keys);
  await expect.poll(shown).toEqual([
    ['how nice', 'photo'],
    ['At the sea', undefined],
  ]);
  const about = await phone.values(`select related_msg_id from messages where content_type = '${METADATA}'`);
  expect(about).toEqual(['photo', 'answer']);
});

test('fetching messages again waits for a sync that begins in the same moment, and spares what comes live', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const asked = vi.fn();
  await nuvra._changeState({ account: { ...nuvra.state.account!, syncConversations: asked } as unknown as Account });
  await phone.hear('damaged', { id: 'e0', at: start });
  const refetched = nuvra.refetchMessages(366);
  nuvra._beginSync(false);
  await phone.hear('live', { id: 'live', at: start + 5000 });
  expect(asked).not.toHaveBeenCalled();
  await nuvra.syncConversations({ entries: journal(['missed', { id: 'e1' }]), more: false });
  await refetched;
  expect(asked).toHaveBeenCalledExactlyOnceWith(null, { since: new Date(0) });

  await phone.hear('also live', { id: 'also live', at: start + 6000 });
  await nuvra.syncConversations({ entries: journal(['hello'], ['missed'], ['live', { id: 'live' }]), more: false });
  expect(await stored(phone)).toEqual(['hello', 'missed', 'live', 'also live']);
});

test('a conversation that was deleted and restored stays when messages are fetched again: the server has it no more', async () => {
  const phone = await openReceiver();
  const { message, nuvra } = phone;
  await phone.phone.keyValue.set(`conversationRemoved.${OWN}`, JSON.stringify([['bob@alpha.test', start + 500]]));
  const row = { direction: 'incoming', unix_timestamp: start / 1000 };
  await message('restored', 'Bob@alpha.test', { ...row, content: 'restored' });
  await message('later', BOB, { ...row, content: 'damaged', unix_timestamp: start / 1000 + 1 });
  nuvra._beginSync(false, { days: 366, lastRow: Number.MAX_SAFE_INTEGER });
  await nuvra.syncConversations({ entries: journal(['later', { id: 'later', at: start + 1000 }]), more: false });
  expect(await stored(phone)).toEqual(['restored', 'later']);
});
