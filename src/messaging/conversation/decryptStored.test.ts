import { expect, test, vi } from 'vitest';
import { changeState } from '../../../test/changeState';
import { OWN } from '../../../test/offlineAccount';
import { openReceiver, type Receiver } from '../../../test/receiver';
import { METADATA } from '../../foundation/contentTypes';
import { encodeChunkMarker } from '../textChunks';

const BOB = 'bob@alpha.test';
const OTHER_KEY = 'for another key';

const sealed = (text: string): string => `-----BEGIN PGP MESSAGE-----\n${text}\n-----END PGP MESSAGE-----`;

/** Bob's messages came before the account had its key on this phone. The key opens all but one. */
async function sealedChat(texts: Record<string, string>, contentType = 'text/plain'): Promise<Receiver> {
  const receiver = await openReceiver();
  const { message, nuvra, phone } = receiver;
  vi.spyOn(phone.pgp, 'decrypt').mockImplementation(async (armour) => {
    const text = armour.split('\n').slice(1, -1).join('\n');
    if (text === OTHER_KEY) throw Object.assign(new Error('Not for this key'), { code: 'wrong-key' });
    return text;
  });
  for (const [index, [id, text]] of Object.entries(texts).entries()) {
    const row = { direction: 'incoming', encrypted: 1, received: 1, content_type: contentType, category: 'text' };
    await message(id, BOB, { ...row, content: sealed(text), unix_timestamp: 100 + index });
  }
  const bob = nuvra.newContact(BOB, 'Bob')!;
  Object.assign(bob, { lastMessageId: Object.keys(texts).at(-1), unread: Object.keys(texts) });
  await nuvra.saveNuvraContact(BOB, bob, 'lookup');
  return receiver;
}
const shown = ({ nuvra }: Receiver): unknown[] => nuvra.state.contactMessages.map(({ text }) => text);

test('sealed texts open when their chat does, and their sender hears that they were read, or could not be', async () => {
  const chat = await sealedChat({ m1: 'see https://alpha.test', m2: OTHER_KEY, m3: 'hello' });
  const { nuvra, receipts, values } = chat;
  nuvra.selectChatContact(BOB);
  await expect.poll(() => shown(chat)).toEqual(['hello', ' - decryption failed', 'see https://alpha.test']);
  expect(nuvra.state.contactMessages[1]).toMatchObject({ failed: true });
  expect(await values('select encrypted from messages order by msg_id')).toEqual([2, 3, 2]);
  expect(await values('select has_link from messages order by msg_id')).toEqual([1, null, 0]);
  expect(await values(`select content_encrypted from messages where msg_id = 'm3'`)).toEqual([sealed('hello')]);
  await expect.poll(() => nuvra.lookupContact(BOB)?.lastMessage).toBe('hello');
  await expect
    .poll(() => receipts.toSorted())
    .toEqual([`displayed m1 to ${BOB}`, `displayed m3 to ${BOB}`, `error m2 to ${BOB}`]);
});

test('a long text that was stored in pieces becomes one message, and only then is its HTML judged', async () => {
  const piece = (index: number, text: string): string => encodeChunkMarker(7, index, 2) + text;
  const chat = await sealedChat(
    { first: piece(0, '<p>Hello <scr'), second: piece(1, 'ipt>harm()</script>Ann</p>') },
    'text/html',
  );
  const { nuvra, values } = chat;
  nuvra.selectChatContact(BOB);
  await expect.poll(() => nuvra.state.contactMessages.map(({ html }) => html)).toEqual(['<p>Hello Ann</p>']);
  expect(await values('select msg_id from messages')).toEqual(['first']);
  await expect.poll(() => nuvra.lookupContact(BOB)).toMatchObject({ lastMessageId: 'first', lastMessage: 'Hello Ann' });
});

test('a chat that ends with a call and a file has a preview as soon as its texts can be read', async () => {
  const { message, nuvra } = await sealedChat({ m1: 'Lunch?' });
  const note = { direction: 'incoming', system: 1, call_id: 'c1', content: '10:00 - Missed call' };
  await message('call', BOB, { ...note, unix_timestamp: 300 });
  const bob = nuvra.lookupContact(BOB)!;
  await nuvra.saveNuvraContact(BOB, Object.assign(bob, { lastMessageId: 'a file' }), 'lookup');
  await changeState(nuvra, { keys: { private: 'own key', public: 'public' } });
  await nuvra._openNewestTexts();
  expect(nuvra.lookupContact(BOB)?.lastMessage).toBe('10:00 - Missed call');
});

test('their senders hear that they were read once all are open, unless the user has left the chat by then', async () => {
  const chat = await sealedChat({ m1: 'hello' });
  const { nuvra, phone, receipts } = chat;
  const account = [OWN, await phone.secrets.protect('own key')];
  await nuvra.ExecuteQuery(`insert into accounts (account, private_key, active) values (?, ?, '1')`, account);
  let open = (_text: string): void => undefined;
  const text = new Promise<string>((opened) => (open = opened));
  const decrypt = vi.spyOn(phone.pgp, 'decrypt').mockReturnValue(text);
  const bob = nuvra.lookupContact(BOB)!;
  await changeState(nuvra, { selectedContact: bob });
  const glance = nuvra._fastLoadInitialMessages(BOB);
  await expect.poll(() => decrypt).toHaveBeenCalled();
  await nuvra.getMessages(bob);
  open('hello');
  await glance;
  await expect.poll(() => receipts).toEqual([`displayed m1 to ${BOB}`]);

  await chat.message('m2', BOB, { direction: 'incoming', encrypted: 1, received: 1, content: sealed('bye') });
  decrypt.mockImplementation(async () => {
    await changeState(nuvra, { selectedContact: null });
    return 'bye';
  });
  await nuvra.getMessages(bob);
  await expect.poll(() => chat.values(`select content from messages where msg_id = 'm2'`)).toEqual(['bye']);
  await expect.poll(() => nuvra.state.decryptingMessages[BOB]).toEqual([]);
  await nuvra._sleep(50);
  expect(receipts).toHaveLength(1);
});

test('without a key they wait', async () => {
  const chat = await sealedChat({ m1: 'hello' });
  const { nuvra, values } = chat;
  await changeState(nuvra, { keys: { public: '', private: '' }, keyEscrowChecked: true });
  nuvra.selectChatContact(BOB);
  await expect.poll(() => shown(chat)).toEqual(['']);
  await changeState(nuvra, { keys: { public: '', private: 'restored' } });
  expect(await values('select encrypted from messages')).toEqual([1]);
  await nuvra.getMessages(BOB);
  await expect.poll(() => shown(chat)).toEqual(['hello']);
});

test('a caption that the user has sent can be read here already, and is not opened again with each chat', async () => {
  const { message, nuvra, phone } = await openReceiver();
  const decrypt = vi.spyOn(phone.pgp, 'decrypt');
  const caption = JSON.stringify({ action: 'label', messageId: 'photo', value: 'From the lake' });
  await message('n1', OWN, { to_uri: BOB, encrypted: 1, content: caption, content_type: METADATA });
  await nuvra._openSealedNotes();
  expect(decrypt).not.toHaveBeenCalled();
});

test('texts that are still being opened when somebody signs out leave no trace with the next account', async () => {
  const { nuvra, phone } = await sealedChat({ m1: 'hello' });
  let open = (_text: string): void => undefined;
  vi.spyOn(phone.pgp, 'decrypt').mockReturnValue(new Promise((opened) => (open = opened)));
  const opening = vi.spyOn(nuvra, '_openTexts');
  nuvra.selectChatContact(BOB);
  await expect.poll(() => nuvra.state.decryptingMessages).toEqual({ [BOB]: ['m1'] });
  const next = nuvra.resetState();
  open('hello');
  await opening.mock.results[0]!.value;
  expect(next.state.decryptingMessages).toEqual({});
});
