import { expect, test, vi } from 'vitest';
import { roomForm } from '../src/contacts/addressForms';
import { FILE } from '../src/foundation/contentTypes';
import type { JournalEntry } from '../src/nuvrartc/types';
import { encodeChunkMarker } from '../src/messaging/textChunks';
import { changeState } from './changeState';
import { written } from './kit';
import { OWN, offlineAccount, takeOver } from './offlineAccount';
import { openReceiver, type Receiver } from './receiver';

const BOB = 'bob@alpha.test';
const MALLORY = 'mallory@alpha.test';
const LUNCH = 'lunch@conference.alpha.test';

const visible = ({ values }: Receiver): Promise<unknown[]> =>
  values(`select content from messages where system is not 1 and ifnull(deleted, 0) = 0 order by content`);

test('nobody keeps a text out by using its id first, and each is taken back by who wrote it', async () => {
  const alice = await openReceiver();
  const { hear, nuvra, receipts } = alice;
  await hear('spam', { id: 'x', sender: MALLORY });
  await hear('more spam', { id: `x ${BOB}`, sender: MALLORY });
  await hear('I pay', { id: 'x', sender: BOB });
  await hear('I pay', { id: 'x', sender: BOB }); // once more, as by another road
  expect(await visible(alice)).toEqual(['I pay', 'more spam', 'spam']);
  await expect.poll(() => receipts).toContain(`delivered x to ${BOB}`);
  expect(nuvra.lookupContact(BOB)).toMatchObject({ lastMessage: 'I pay' });

  await nuvra.removeMessage({ id: 'x', sender: { uri: MALLORY }, receiver: OWN });
  expect(await visible(alice)).toEqual(['I pay', 'more spam']);
  await nuvra.removeMessage({ id: 'x', sender: { uri: BOB }, receiver: OWN });
  expect(await visible(alice)).toEqual(['more spam']);
});

test.each([
  ['in its order', (entries: JournalEntry[]) => entries],
  ['the other way round', (entries: JournalEntry[]) => entries.toReversed()],
])('the journal brings every text of one id, %s, and what was deleted of them stays away', async (_, inOrder) => {
  const alice = await openReceiver();
  const { nuvra } = alice;
  const time = new Date().toISOString();
  const entry = (sender: string, content: string, receiver = OWN): JournalEntry => ({
    id: 'x',
    content,
    contentType: 'text/plain',
    sender: { uri: sender, displayName: '', toString: () => sender },
    receiver,
    timestamp: new Date(),
    time,
    state: 'delivered',
    dispositionNotification: [],
    metadata: null,
    metadataString: null,
  });
  const entries = inOrder([entry(BOB, 'I pay'), entry(OWN, 'You do', 'carol@alpha.test'), entry(MALLORY, 'spam')]);
  const sync = async (): Promise<void> => {
    nuvra._beginSync(false);
    await nuvra.syncConversations({ entries, more: false });
    await nuvra._journalTurn;
  };
  await sync();
  expect(await visible(alice)).toEqual(['I pay', 'You do', 'spam']);
  const [spam] = await nuvra.getMessages(MALLORY);
  await nuvra.deleteMessage(spam!._id, MALLORY, false);
  await sync();
  expect(await visible(alice)).toEqual(['I pay', 'You do']);
});

test('what was said in a room is kept once, also where its id was used before the phone heard it', async () => {
  const alice = await openReceiver();
  await alice.hear('spam', { id: 'x', sender: MALLORY });
  for (let time = 0; time < 2; time += 1)
    await alice.nuvra.saveConferenceMessage(LUNCH, { ...written('I pay', 'x'), direction: 'incoming' });
  expect(await visible(alice)).toEqual(['I pay', 'spam']);
  expect(await alice.nuvra.getMessages(LUNCH)).toMatchObject([{ text: 'I pay' }]);
});

test('deleting a whole kind of message with somebody takes nothing from others that refers to the same ids', async () => {
  const alice = await openReceiver();
  await alice.message('x', MALLORY, { direction: 'incoming', unix_timestamp: 100 });
  for (const peer of [MALLORY, BOB])
    await alice.message(`of ${peer}`, peer, { direction: 'incoming', related_msg_id: 'x', content: peer });
  const criteria = { content_type: 'text/plain', contact: MALLORY, from: new Date(0), until: new Date() };
  await alice.nuvra.applyMessagesBulkDelete(JSON.stringify({ bulk_delete_id: 'b', cascade: true, criteria }), 'live');
  expect(await visible(alice)).toEqual([BOB]);
});

test('the pieces of a text have nothing deleted that somebody else wrote', async () => {
  const alice = await openReceiver();
  const { hear, nuvra } = alice;
  await hear('I pay', { id: 'x', sender: BOB });
  await changeState(nuvra, { registrationState: 'registered' });
  // Nobody waits for the others.
  vi.spyOn(nuvra._session, 'after').mockImplementation((_ms, run) => {
    queueMicrotask(run);
    return () => undefined;
  });
  const piece = (idx: number, text: string): string => encodeChunkMarker(5, idx, 3) + text;
  await hear(piece(2, 'the end'), { id: 'x', sender: MALLORY });
  await expect.poll(() => visible(alice)).toEqual(['I pay', 'the end']);
  await hear(piece(0, 'beginning and '), { id: 'y', sender: MALLORY });
  await expect.poll(() => visible(alice)).toEqual(['I pay', 'beginning and the end']);
});

test('a backup brings nothing twice whose conversation has moved since', async () => {
  const { message, nuvra, values } = await openReceiver();
  await message('number', '0612345678');
  await message('recording', OWN, { content_type: FILE });
  await message('room', 'tea@videoconference.alpha.test');
  const { path } = await nuvra.backupMessages();
  await nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
  await nuvra._abMigrateStoreToCanonical();
  await nuvra._moveAddresses(OWN, roomForm);
  await nuvra.ExecuteQuery('update messages set from_uri = ? where from_uri = ?', [BOB, OWN]); // once it is known whose call it was
  const peers = ['+31612345678', BOB, 'tea@conference.alpha.test'];
  expect(await values('select from_uri from messages order by msg_id')).toEqual(peers);
  expect(await nuvra.loadMessageBackup(path!)).toMatchObject({ total: 3, newCount: 0 });
});

test.each([
  ['from a number', '+31201234567@alpha.test', BOB, BOB],
  ['to an extension, which the server knows with its domain', OWN, '1001', '1001@alpha.test'],
])('what was sent %s is known when it comes again, and stays deleted', async (_, own, to, receiver) => {
  const { nuvra: former } = await offlineAccount();
  const nuvra = await takeOver(former, own);
  await nuvra._insertMessageRow({ account: own, msg_id: 'x', from_uri: own, to_uri: to, direction: 'outgoing' });
  expect(await nuvra._idHere('x', receiver)).toBe('x');
  expect(await nuvra._idHere('x', MALLORY)).not.toBe('x');
  await nuvra.deleteMessage('x', to, false);
  const isDeleted = await nuvra._removedAmong(own, 'deleted', ['x']);
  expect([isDeleted('x', receiver), isDeleted('x', MALLORY)]).toEqual([true, false]);
});
