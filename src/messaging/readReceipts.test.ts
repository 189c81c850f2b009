import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { OWN } from '../../test/offlineAccount';
import { openReceiver } from '../../test/receiver';
import type { Contact } from '../contacts/contact';
import type { ChatMessage } from '../foundation/chatMessage';
import type { Disposition } from '../nuvrartc/types';
import type { Value } from '../platform/database';
import type { Receipt } from './receiptRules';

const BOB = 'bob@alpha.test';
const FILE = 'application/nuvra-file-transfer';
const DISPLAY = { disposition_notification: 'positive-delivery,display' };

const cases: [why: string, receipt: Partial<Receipt>, state: Disposition, sent: string[], received: number][] = [
  ['ordinary', {}, 'delivered', [`delivered m to ${BOB}`], 1],
  ['ordinary', {}, 'displayed', [`displayed m to ${BOB}`], 2],
  ['nobody wants to know', { saveOnly: true }, 'displayed', [], 2],
  ['metadata', { contentType: 'application/nuvra-message-metadata' }, 'delivered', [], 2],
  ['own recording', { contentType: FILE, content: '{"call_recording":true}' }, 'delivered', [], 2],
  ['telephone', { sender: { uri: '+31207654321' } }, 'delivered', [], 1],
  [
    'telephone in a file record',
    { sender: { uri: '+31207654321' }, metadata: { sender: { uri: '+31207654321@alpha.test' } } },
    'displayed',
    ['displayed m to +31207654321@alpha.test'],
    2,
  ],
  [
    'record that names somebody else',
    { metadata: { sender: { uri: OWN } } },
    'displayed',
    [`displayed m to ${BOB}`],
    2,
  ],
];

test('each message gets the receipts that it should, and its row remembers them', async () => {
  const { message, nuvra, receipts, values } = await openReceiver();
  await message('m', BOB, { direction: 'incoming' });
  for (const [why, receipt, state, sent, received] of cases) {
    await nuvra.ExecuteQuery('update messages set received = 0');
    receipts.length = 0;
    const whole = { id: 'm', sender: { uri: BOB }, timestamp: new Date(), ...receipt };
    expect([why, await nuvra.sendDispositionNotification(whole, state, true)]).toEqual([why, sent.length > 0]);
    expect([why, receipts, await values('select received from messages')]).toEqual([why, sent, [received]]);
  }
});

test('whose account is a number hears that they were read, also after a restart of the reader', async () => {
  const { hear, nuvra, receipts } = await openReceiver();
  await nuvra.healContactStore();
  const sender = '0612345678@alpha.test';
  await hear('Lunch?', { id: 'm1', sender });
  nuvra._abHealedAccounts.clear();
  await nuvra.healContactStore();
  await nuvra._tellWhatWasRead(sender);
  expect(receipts).toEqual([`delivered m1 to ${sender}`, `displayed m1 to ${sender}`]);
});

test('who wants to send no read receipts still tells that messages came, and what failed', async () => {
  const { message, nuvra, receipts, values } = await openReceiver();
  await message('read', BOB, { direction: 'incoming', received: 1, ...DISPLAY });
  await message('failed', BOB, { direction: 'incoming', received: 1, encrypted: 3, ...DISPLAY });
  await changeState(nuvra, { accountSetting: { ...nuvra.state.accountSetting, privacy: { readReceipts: false } } });
  await nuvra.confirmRead(BOB, 'initial_load');
  await expect.poll(() => values('select received from messages')).toEqual([2, 2]);
  expect(receipts).toEqual([`error failed to ${BOB}`]);
});

test('as long as a new phone has no address book, nobody hears that they were read', async () => {
  const { message, nuvra, receipts } = await openReceiver();
  await message('m', BOB, { direction: 'incoming', received: 1, ...DISPLAY });
  await changeState(nuvra, { addressBookServer: true, lastSyncId: null, lastSyncTimestamp: null });
  const receipt = { id: 'm', sender: { uri: BOB }, timestamp: new Date() };
  expect(await nuvra.sendDispositionNotification(receipt, 'displayed', true)).toBe(false);
  nuvra._abMarkImportFinished();
  expect(await nuvra.sendDispositionNotification(receipt, 'displayed', true)).toBe(true);
  expect(receipts).toEqual([`displayed m to ${BOB}`]);
});

test('a contact without receipts hears nothing', async () => {
  const { hear, insert, nuvra, receipts, values } = await openReceiver();
  await insert('contacts', { contact_id: 'b', uri: BOB, tags: 'noread' });
  await nuvra.loadNuvraContacts('test', true);
  await expect.poll(() => nuvra.lookupContact(BOB)).not.toBeNull();
  await hear('hello');
  await expect.poll(() => values('select received from messages')).toEqual([1]);
  await nuvra.confirmRead(BOB, 'initial_load');
  await expect.poll(() => values('select received from messages')).toEqual([2]);
  expect(receipts).toEqual([]);
});

test('who is blocked by now hears nothing of earlier messages', async () => {
  const { hear, nuvra, receipts, values } = await openReceiver();
  const online = vi.spyOn(nuvra, 'canSend').mockReturnValue(false);
  await hear('hello');
  online.mockReturnValue(true);
  nuvra.toggleBlocked(nuvra.lookupContact(BOB)!);
  await expect.poll(() => nuvra.isBlockedUri(BOB)).toBe(true);
  await nuvra.sendPendingMessages();
  await nuvra.confirmRead(BOB, 'initial_load');
  await expect.poll(() => values('select received from messages')).toEqual([2]);
  expect(receipts).toEqual([]);
});

test('what could not be told offline, or was lost on the way, is told later', async () => {
  const { hear, nuvra, receipts, values } = await openReceiver();
  const online = vi.spyOn(nuvra, 'canSend').mockReturnValue(false);
  await hear('hello', { id: 'm1' });
  await hear('no receipt wanted', { id: 'm2', asked: ['positive-delivery'] });
  await nuvra.confirmRead(BOB, 'initial_load');
  await expect.poll(() => values('select received from messages order by msg_id')).toEqual([0, 2]);
  online.mockReturnValue(true);
  const sending = vi.spyOn(nuvra.state.account!, 'sendDispositionNotification');
  sending.mockImplementationOnce((_address, _id, _time, _state, done) => done?.(new Error('No answer')));
  await nuvra.confirmRead(BOB, 'ready');
  expect(receipts).toEqual([]);
  await nuvra.confirmRead(BOB, 'registered');
  await expect.poll(() => values('select received from messages order by msg_id')).toEqual([2, 2]);
  expect(receipts).toEqual([`displayed m1 to ${BOB}`]);
});

test('opening a chat confirms what was seen: no sounds, no files that are still sealed, nothing of others', async () => {
  const { message, nuvra, receipts } = await openReceiver();
  const add = (id: string, more: Record<string, Value> = {}, peer = BOB): Promise<void> =>
    message(id, peer, { direction: 'incoming', received: 1, ...DISPLAY, ...more });
  await add('text');
  await add('sound', { content_type: FILE, metadata: '{"filename":"a.mp3"}' });
  await add('sealed', { content_type: FILE, metadata: '{"filename":"a.png"}', encrypted: 1 });
  await add('told', { received: 2 });
  await add('deleted', { deleted: 1 });
  await add('note', { system: 1 });
  await add('other', {}, 'carol@alpha.test');
  await nuvra.confirmRead(BOB, 'initial_load');
  await nuvra.confirmRead(BOB, 'ready');
  expect(receipts).toEqual([`displayed text to ${BOB}`]);
  const metadata = { transfer_id: 'sound', filename: 'a.mp3', sender: { uri: BOB } };
  const played = { _id: 'sound', metadata, contentType: FILE, user: { _id: BOB } } as unknown as ChatMessage;
  nuvra.markAudioMessageDisplayed(played);
  nuvra.markAudioMessageDisplayed(played);
  expect(receipts.slice(1)).toEqual([`displayed sound to ${BOB}`]);
});

test('thousands of unread messages are confirmed little by little, the newest first', async () => {
  const { nuvra, receipts, values } = await openReceiver();
  await nuvra.ExecuteQuery(
    `with recursive numbers (n) as (select 1 union all select n + 1 from numbers where n < 1000)
     insert into messages (account, msg_id, from_uri, to_uri, direction, content_type, content, received)
     select ?1, 'm' || n, ?2, ?1, 'incoming', 'text/plain', 'hello', 1 from numbers`,
    [OWN, BOB],
  );
  await nuvra.confirmRead(BOB, 'initial_load');
  expect(receipts[0]).toBe(`displayed m1000 to ${BOB}`);
  expect(receipts.length).toBeLessThan(200);
  await expect.poll(() => values('select count(*) from messages where received < 2')).toEqual([0]);
  expect(new Set(receipts).size).toBe(1000);
  expect(receipts).toHaveLength(1000);
});

test('reading clears the unread count, missed calls with it, and tells the other devices once', async () => {
  const { insert, nuvra, receipts, values } = await openReceiver();
  await insert('contacts', {
    contact_id: 'b',
    remote_id: 'r',
    uri: BOB,
    tags: 'missed,friends',
    unread_messages: 'm1,call1',
    last_call_id: 'call2',
  });
  await nuvra.loadNuvraContacts('test', true);
  await expect.poll(() => nuvra.lookupContact(BOB)).not.toBeNull();
  await changeState(nuvra, { missedCalls: ['call1', 'call2', 'call3'] });
  const told = vi.spyOn(nuvra, 'addJournal');
  const grouped = vi.spyOn(nuvra, 'replicateGroup');
  await nuvra.confirmRead(BOB, 'initial_load');
  await nuvra.confirmRead(BOB, 'ready');
  expect(nuvra.state.missedCalls).toEqual(['call3']);
  expect(nuvra.lookupContact(BOB)).toMatchObject<Partial<Contact>>({ unread: [], tags: ['friends'] });
  expect(await values('select unread_messages from contacts')).toEqual(['']);
  expect(told).toHaveBeenCalledExactlyOnceWith(BOB, 'readConversation');
  expect(grouped).toHaveBeenCalledExactlyOnceWith(expect.anything(), { only: ['missed'] });
  expect(receipts).toEqual([]);
});
