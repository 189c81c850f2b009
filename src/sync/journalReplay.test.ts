import { expect, onTestFinished, test, vi } from 'vitest';
import { BOB, catchUp, contact, journal, operation, start, stored } from '../../test/catchUp';
import { changeState } from '../../test/changeState';
import { OWN } from '../../test/offlineAccount';
import { type Given, openReceiver } from '../../test/receiver';
import type { Account } from '../nuvrartc/types';

const METADATA = 'application/nuvra-message-metadata';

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

test('without the contacts nothing is applied, and no sync counts as complete', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const due = vi.spyOn(nuvra, 'afterFirstSync').mockResolvedValue();
  await nuvra._noteRemoved(OWN, 'deleted', [['e0', BOB]], start);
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
  await changeState(nuvra, { keys: { public: '', private: '' }, keyEscrowChecked: true });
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
  nuvra._useKeys(keys);
  await nuvra._openWhatWasClosed(nuvra.state.accountId, false);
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
  await changeState(nuvra, { account: { ...nuvra.state.account!, syncConversations: asked } as unknown as Account });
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

test('an entry that nobody can handle is passed over alone', async () => {
  const phone = await openReceiver();
  const take = phone.nuvra._newsIn;
  vi.spyOn(phone.nuvra, '_newsIn').mockImplementation((replay, message) => {
    if (message.text === null && message.entry.content === 'bad')
      throw new RangeError('Maximum call stack size exceeded');
    return take(replay, message);
  });
  await catchUp(phone, journal(['one'], ['two'], ['bad'], ['three'], ['four']));
  expect(await stored(phone)).toEqual(['one', 'two', 'three', 'four']);
  await expect.poll(() => phone.nuvra.state.lastSyncId).toBe('e4');
});

test('a sync that failed is repeated, each time a little later, as long as the phone is connected', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const asked = vi.fn();
  await changeState(nuvra, {
    account: { ...nuvra.state.account!, syncConversations: asked } as unknown as Account,
    registrationState: 'registered',
  });
  nuvra._syncCursorHydratedFor = nuvra.state.accountId;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  nuvra._requestRegisteredJournalSync();
  for (const [times, seconds] of [10, 20, 40].entries()) {
    await nuvra.syncConversations({ entries: [], more: false, error: 'No answer from the server' });
    vi.advanceTimersByTime(seconds * 1000 - 1);
    expect(asked).toHaveBeenCalledTimes(times + 1);
    vi.advanceTimersByTime(1);
    expect(asked).toHaveBeenCalledTimes(times + 2);
  }
});
