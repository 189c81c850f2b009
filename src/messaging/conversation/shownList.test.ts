import { expect, test, vi } from 'vitest';
import { OWN, type OfflineAccount, offlineAccount } from '../../../test/offlineAccount';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { Account } from '../../nuvrartc/types';

const BOB = 'bob@alpha.test';
const NUMBER = '+31201234567';

async function openChatWith(address: string): Promise<OfflineAccount> {
  const account = await offlineAccount();
  const { nuvra } = account;
  const loaded = vi.spyOn(nuvra, 'getMessages');
  nuvra.setState({ selectedContact: nuvra.newContact(address, 'Bob'), contactsLoaded: true });
  await expect.poll(() => loaded).toHaveResolved();
  return account;
}

const write = (_id: string, second = 0): ChatMessage => ({
  _id,
  key: _id,
  text: _id,
  createdAt: new Date(Date.UTC(2026, 0, 1, 0, 0, second)),
  direction: 'outgoing',
  contentType: 'text/plain',
  metadata: {},
  user: {},
});

const shown = ({ nuvra }: OfflineAccount): string[] => nuvra.state.contactMessages.map(({ text }) => text ?? '');

test('messages find their place in the open chat, each once', async () => {
  const chat = await openChatWith(BOB);
  const { nuvra } = chat;
  expect(nuvra._appendContactMessage(BOB, write('second', 2))).toBe(true);
  expect(nuvra._appendContactMessage(BOB, write('first', 1))).toBe(true);
  expect(nuvra._appendContactMessage(BOB, write('first', 1))).toBe(false);
  expect(nuvra._appendContactMessage('carol@alpha.test', write('elsewhere'))).toBe(false);
  await expect.poll(() => shown(chat)).toEqual(['second', 'first']);

  expect(nuvra._patchContactMessage('first', { ...write('first', 1), text: 'changed' })).toBe(true);
  expect(nuvra._patchContactMessage('constructor', write('constructor'))).toBe(false);
  expect(nuvra._patchContactMessage('second', write('second', 0))).toBe(true);
  await expect.poll(() => shown(chat)).toEqual(['changed', 'second']);
  expect(nuvra._removeContactMessage('second')).toBe(true);
  expect(nuvra._removeContactMessage('second')).toBe(false);
  await expect.poll(() => shown(chat)).toEqual(['changed']);
});

test('a sent text is one bubble, however long it is, and its marks never go back', async () => {
  const chat = await openChatWith(BOB);
  const { nuvra, values } = chat;
  const sound = vi.spyOn(nuvra, 'playMessageSound').mockReturnValue();
  await nuvra.sendMessage(BOB, { ...write('long'), text: 'x'.repeat(9000) });
  await expect.poll(() => shown(chat)).toEqual(['x'.repeat(9000)]);
  expect(nuvra.state.contactMessages[0]).toMatchObject({ pending: true, sent: false });

  nuvra._textsUnderway.set('long', 'sent'); // else it is still to leave
  for (const state of ['accepted', 'delivered', 'displayed', 'delivered', 'failed', 'displayed'] as const) {
    nuvra.messageStateChanged('long', state, {});
  }
  const bubble = { pending: false, sent: true, received: true, failed: false };
  await expect.poll(() => nuvra.state.contactMessages[0]).toMatchObject(bubble);
  expect(await values('select state from messages')).toEqual(['displayed']);
  expect(sound).toHaveBeenCalledTimes(1);
});

test('a report belongs to one account, also when both accounts of a phone have the message', async () => {
  const { nuvra, insert, values } = await offlineAccount();
  await insert('messages', { msg_id: 'm', direction: 'outgoing', pending: 1 });
  await insert('messages', { account: BOB, msg_id: 'm', direction: 'incoming', received: 1 });
  await nuvra.updateMessageState('m', 'failed', 'test');
  expect(await values(`select state from messages order by account`)).toEqual(['failed', null]);
});

test("the app's own notes come back with the conversation, and show in the open chat", async () => {
  const chat = await openChatWith(NUMBER);
  const { nuvra, values } = chat;
  await new Promise<void>((set) => nuvra.setState({ account: { id: OWN } as Account }, set));
  await nuvra.saveSystemMessage(`${NUMBER}@alpha.test`, 'Missed call', 'incoming');
  await nuvra.saveSystemMessage(BOB, 'See https://alpha.test', 'outgoing');
  await nuvra.renderSystemMessage(NUMBER, 'Just a moment');
  await expect.poll(() => shown(chat).sort()).toEqual(['Just a moment', 'Missed call']);
  expect(await values(`select from_uri || ' ' || to_uri || ' ' || has_link from messages order by rowid`)).toEqual([
    `${NUMBER} ${OWN} 0`,
    `${OWN} ${BOB} 1`,
  ]);
});

test("a note about a person's other address shows in their open chat as well", async () => {
  const chat = await openChatWith(BOB);
  const { nuvra } = chat;
  nuvra.setState({ selectedContact: { ...nuvra.state.selectedContact!, uris: ['bob@beta.test'] } });
  await nuvra.renderSystemMessage('bob@beta.test', 'Missed call', 'incoming');
  expect(shown(chat)).toEqual(['Missed call']);
});

test('a chat sound is heard at most every ten seconds each way, and never when it would disturb', async () => {
  const { nuvra } = await offlineAccount();
  await nuvra._accountTurns.settled(); // the account brings its own
  vi.useFakeTimers({ toFake: ['Date'] });
  const played: string[] = [];
  vi.spyOn(nuvra, 'playBundledSound').mockImplementation((name) => void played.push(name));
  const later = (ms: number): void => void vi.setSystemTime(Date.now() + ms);
  nuvra.playMessageSound();
  later(9999);
  nuvra.playMessageSound('outgoing');
  nuvra.playMessageSound();
  later(1);
  nuvra.playMessageSound();
  expect(played.splice(0)).toEqual(['beluga_in.wav', 'beluga_out.wav', 'beluga_in.wav']);

  const { accountSetting } = nuvra.state;
  for (const silent of [
    { accountSetting: { ...accountSetting, privacy: { dnd: true } } },
    { accountSetting: { ...accountSetting, device: { chatSounds: false } } },
    { appState: 'background' as const },
  ]) {
    later(10_000);
    await new Promise<void>((set) => nuvra.setState({ accountSetting, appState: 'active', ...silent }, set));
    nuvra.playMessageSound();
  }
  expect(played).toEqual([]);
});
