import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { OWN } from '../../test/offlineAccount';
import { openReceiver, type Receiver } from '../../test/receiver';
import type { Nuvra } from '../core/Nuvra';
import type { Account, Done } from '../nuvrartc/types';

const BOB = 'bob@alpha.test';
const CAROL = 'carol@alpha.test';

interface Server {
  phone: Receiver;
  nuvra: Nuvra;
  /** What the server was asked for and has not answered yet. */
  asked: Record<string, Done>;
  /** Connects anew, as this account. */
  connect(id?: string): Promise<void>;
  /** As the library says that nobody knows what became of it. */
  noAnswer: Error;
}

async function openServer(): Promise<Server> {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const asked: Record<string, Done> = {};
  const note =
    (what: string) =>
    (about: string | { id: string; receiver: string }, ...rest: unknown[]): void => {
      const subject = typeof about === 'string' ? about : `${about.id} of ${about.receiver}`;
      asked[`${what} ${subject}`] = rest.at(-1) as Done;
    };
  const connect = async (id = OWN): Promise<void> => {
    const account = {
      ...phone.nuvra.state.account,
      id,
      removeConversation: note('remove'),
      removeMessage: note('delete'),
      markConversationRead: note('read'),
    } as unknown as Account;
    await changeState(nuvra, { account, accountId: id, registrationState: 'registered' });
  };
  await connect();
  const { NoAnswer } = await import('../nuvrartc'); // the app's own
  return { phone, nuvra, asked, connect, noAnswer: new NoAnswer('Connection lost') };
}
const take = (asked: Record<string, Done>): string[] => {
  const names = Object.keys(asked);
  for (const name of names) delete asked[name];
  return names;
};

test('an entry is carried until the server has said yes or no, and outlives the app', async () => {
  const { asked, connect, noAnswer, nuvra, phone } = await openServer();
  const stored = async (): Promise<number> =>
    Object.keys(JSON.parse((await phone.phone.keyValue.get('outgoingJournalEntries')) ?? '{}') as object).length;
  nuvra.addJournal('m1', 'removeMessage', { uri: '+31201234567' });
  nuvra.addJournal(BOB, 'removeConversation');
  nuvra.addJournal('', 'removeMessage');
  await expect.poll(stored).toBe(2);
  expect(Object.keys(asked)).toEqual(['delete m1 of +31201234567@alpha.test', `remove ${BOB}`]);
  asked['delete m1 of +31201234567@alpha.test']!(noAnswer);
  asked[`remove ${BOB}`]!(new Error('403 Forbidden'));
  await expect.poll(stored).toBe(1);

  take(asked);
  nuvra.replayJournal();
  nuvra.replayJournal();
  expect(take(asked)).toEqual(['delete m1 of +31201234567@alpha.test']);
  nuvra.replayJournal();
  expect(take(asked)).toEqual([]);
  await connect(); // the account before never answers
  nuvra.replayJournal();
  asked['delete m1 of +31201234567@alpha.test']!(null);
  await expect.poll(stored).toBe(0);
});

test.each([
  ['403 Forbidden', 'Deleted on this phone only'],
  ['404 Not found', ''],
])('a deletion that the server answers with "%s" is over, and the user reads "%s"', async (answer, title) => {
  const { asked, nuvra } = await openServer();
  nuvra.addJournal('m1', 'removeMessage', { uri: BOB });
  asked[`delete m1 of ${BOB}`]!(new Error(answer));
  expect(nuvra.outgoingJournalEntries).toEqual({});
  expect(nuvra.state.infoModalTitle).toBe(title);
});

test('what one account has removed stays with the others of the phone', async () => {
  const { asked, connect, nuvra } = await openServer();
  await changeState(nuvra, { account: null });
  nuvra.addJournal(BOB, 'removeConversation');
  await connect(CAROL);
  nuvra.replayJournal();
  expect(take(asked)).toEqual([]);
  await connect();
  nuvra.replayJournal();
  expect(take(asked)).toEqual([`remove ${BOB}`]);
});

test('that a chat was read is said once, after catching up, and only while it is true', async () => {
  const { asked, nuvra, phone } = await openServer();
  await changeState(nuvra, { registrationState: 'failed' }); // the line is back, the account not yet
  nuvra.addJournal(BOB, 'readConversation');
  expect(take(asked)).toEqual([]);
  await changeState(nuvra, { registrationState: 'registered' });
  nuvra.syncRequested = true;
  nuvra.addJournal(BOB, 'readConversation');
  nuvra.addJournal(CAROL, 'readConversation');
  expect(take(asked)).toEqual([]);
  await changeState(nuvra, { selectedContact: null });
  await phone.hear('new', { sender: CAROL });
  await expect.poll(() => nuvra.lookupContact(CAROL)?.unread).toHaveLength(1);
  nuvra.syncRequested = false;
  nuvra.replayJournal();
  await expect.poll(() => take(asked)).toEqual([`read ${BOB}`]);
  expect(Object.values(nuvra.outgoingJournalEntries)).toHaveLength(1);
});

test.each([
  ['has succeeded', [undefined]],
  ['was refused three times', ['503 Busy', '503 Busy']],
])('what may concern missed messages, too, waits until catching up %s', async (_, answers) => {
  const { asked, nuvra } = await openServer();
  const catchUp = (error?: string): Promise<void> => {
    nuvra._beginSync(false);
    return nuvra.syncConversations({ entries: [], more: false, error });
  };
  await catchUp('503 Busy');
  nuvra.addJournal(BOB, 'readConversation');
  nuvra.addJournal(CAROL, 'removeConversation');
  for (const error of answers) {
    expect(asked).toEqual({});
    await catchUp(error);
  }
  await expect.poll(() => Object.keys(asked).toSorted()).toEqual([`read ${BOB}`, `remove ${CAROL}`]);
});

test('thousands of messages are deleted everywhere without writing the list for each', async () => {
  const { asked, nuvra, phone } = await openServer();
  const written = vi.spyOn(phone.phone.keyValue, 'set');
  const ids = Array.from({ length: 2000 }, (_, index) => `m${index}`);
  await nuvra.deleteFiles(BOB, ids, true);
  expect(Object.keys(asked)).toHaveLength(2000);
  for (const done of Object.values(asked)) {
    done(null);
    await Promise.resolve(); // each answer comes by itself
  }
  await expect.poll(() => phone.phone.keyValue.get('outgoingJournalEntries')).toBe('{}');
  expect(written.mock.calls.filter(([key]) => key === 'outgoingJournalEntries').length).toBeLessThan(5);
});
