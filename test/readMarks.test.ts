import { expect, test, vi } from 'vitest';
import type { Nuvra } from '../src/core/Nuvra';
import { rowsOf } from '../src/foundation/database';
import type { Account } from '../src/nuvrartc/types';
import { changeState } from './changeState';
import { addressOf, type Handset, openTown, say } from './kit';
import { openReceiver } from './receiver';

const ALICE = addressOf('alice');
const BOB = addressOf('bob');

/** How far each of the user's own messages got, as this phone knows it. */
async function states({ address, nuvra }: Handset): Promise<unknown[]> {
  const result = await nuvra.ExecuteQuery(
    `select msg_id || ' ' || ifnull(state, '-') || ' ' || ifnull(received, '-') as state from messages
     where from_uri = ? and to_uri <> from_uri order by timestamp`,
    [address],
  );
  return rowsOf(result).map(({ state }) => state);
}

/** The account is registered at a server that only listens for chats that were read. */
async function register(nuvra: Nuvra, markConversationRead: (address: string) => void, more = {}): Promise<void> {
  const account = { ...nuvra.state.account, markConversationRead } as unknown as Account;
  await changeState(nuvra, { account, registrationState: 'registered', ...more });
}

test('a phone that is killed while it catches up still hears that a message was read meanwhile', async () => {
  const town = await openTown();
  const [phone, tablet] = [await town.signIn('alice'), await town.signIn('alice', { phone: 'tablet' })];
  const bob = await town.signIn('bob');
  await expect.poll(() => tablet.nuvra.syncRequested).toBe(false);
  tablet.loseNetwork();
  await say(phone, BOB, 'hello', 'hello');
  await expect.poll(() => states(phone)).toEqual(['hello delivered -']);

  const applies = vi.spyOn(tablet.nuvra, '_applyPage').mockReturnValue(new Promise(() => undefined));
  tablet.regainNetwork();
  await expect.poll(() => applies.mock.calls.length).toBe(1);
  bob.nuvra.selectChatContact(ALICE);
  await bob.nuvra.confirmRead(ALICE, 'initial_load');
  await expect.poll(() => states(phone)).toEqual(['hello displayed 1']);
  await expect.poll(() => tablet.platform.keyValue.get(`earlyReport:${ALICE}:hello`)).toBe('displayed');
  tablet.kill();
  await tablet.open();
  await expect.poll(() => states(tablet)).toEqual(['hello displayed 1']);
});

test.each([
  ['an open', true, ['read', 'seen']],
  ['a closed', false, []],
])('what is still being opened for %s chat is not marked as read before it is there', async (_, isOpen, marks) => {
  const { hear, nuvra, phone, receipts } = await openReceiver();
  await hear('hello', { id: 'old' });
  let decrypted = (_text: string): void => undefined;
  vi.spyOn(phone.pgp, 'decrypt').mockReturnValue(new Promise((done) => (decrypted = done)));
  const marked: string[] = [];
  const seen = (): boolean => receipts.includes(`displayed new to ${BOB}`);
  await register(nuvra, () => void marked.push('read', seen() ? 'seen' : 'unseen'));

  const heard = hear('-----BEGIN PGP MESSAGE-----\nsealed\n-----END PGP MESSAGE-----', { id: 'new' });
  if (isOpen) nuvra.selectChatContact(BOB);
  await nuvra.confirmRead(BOB, 'initial_load');
  decrypted('news');
  await heard;
  await expect.poll(() => nuvra.outgoingJournalEntries).toEqual(isOpen ? expect.anything() : {});
  await expect.poll(() => marked).toEqual(marks);
  expect(nuvra.lookupContact(BOB)?.unread).toEqual(isOpen ? [] : ['new']);
});

test('of what was read without a network its sender hears before the other devices do', async () => {
  const { hear, nuvra, receipts } = await openReceiver();
  await hear('hello', { id: 'hello' });
  const { connection } = nuvra.state;
  await changeState(nuvra, { connection: null });
  await nuvra.confirmRead(BOB, 'initial_load');
  receipts.length = 0;
  await register(nuvra, (address) => void receipts.push(`read ${address}`), { connection });
  nuvra._sendJournalEntries();
  await expect.poll(() => receipts).toEqual([`displayed hello to ${BOB}`, `read ${BOB}`]);
});

test('who reads what a telephone number has written does so on all devices', async () => {
  const { hear, nuvra } = await openReceiver();
  await hear('hello', { sender: '+31201234567@alpha.test' });
  const marked: string[] = [];
  await register(nuvra, (address) => void marked.push(address), { defaultDomain: 'alpha.test' });
  nuvra.selectChatContact('+31201234567@alpha.test');
  await expect.poll(() => nuvra.state.selectedContact?.uri).toBe('+31201234567');
  await expect.poll(() => marked).toEqual(['+31201234567@alpha.test']);
  await nuvra.confirmRead('+31201234567', 'initial_load');
  expect(marked).toHaveLength(1);
});

test.each(['before', 'after'])(
  'a voice message that came %s its chat was opened is no news on the other devices, though its sender hears nothing yet',
  async (when) => {
    const { hear, nuvra, receipts } = await openReceiver();
    const marked: string[] = [];
    await register(nuvra, (address) => void marked.push(address));
    const song = JSON.stringify({ filename: 'song.mp3', filetype: 'audio/mpeg', url: 'https://alpha.test/song.mp3' });
    const comes = (): Promise<void> => hear(song, { id: 'song', contentType: 'application/nuvra-file-transfer' });
    if (when === 'before') await comes();
    nuvra.selectChatContact(BOB);
    await expect.poll(() => nuvra.state.selectedContact?.uri).toBe(BOB);
    if (when === 'after') await comes();
    await expect.poll(() => marked).toEqual([BOB]);
    expect(receipts).toEqual([`delivered song to ${BOB}`]);
  },
);
