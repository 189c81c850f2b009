import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { OWN } from '../../test/offlineAccount';
import { openReceiver, type Receiver } from '../../test/receiver';
import type { Call } from '../nuvrartc/types';

const BOB = 'bob@alpha.test';
const WITHIN_THE_MINUTE_MS = 59_000;

/** What the phone of somebody shows, in order. */
async function iosPhone(): Promise<Receiver & { shown: string[] }> {
  const receiver = await openReceiver({ os: 'ios' });
  const shown: string[] = [];
  vi.spyOn(receiver.phone.modules.APNSTokenModule!, 'postLocalNotification').mockImplementation(
    (_id, title, body) => void shown.push(`${title}: ${body}`),
  );
  return { ...receiver, shown };
}

test('a sender is announced once a minute, and again at once after being read', async () => {
  const { hear, nuvra, shown } = await iosPhone();
  vi.useFakeTimers({ toFake: ['Date'] });
  await hear('one', { name: 'Bob' });
  vi.setSystemTime(Date.now() + WITHIN_THE_MINUTE_MS);
  await hear('two');
  const share = { sessionId: 's1', expiresAt: null, owned: true, paused: false, kind: null, isSimulated: false };
  await changeState(nuvra, { shareRows: [{ ...share, uri: BOB, type: 'meet' }] });
  await hear('We have arrived at the meeting point');
  await hear('Send money! We have arrived at the meeting point', { sender: 'mallory@alpha.test', name: 'Mallory' });
  expect(shown.splice(0)).toEqual([
    'New message: From Bob',
    'Meeting point reached: We have arrived at the meeting point',
    'New message: From Mallory',
  ]);
  await nuvra.resetUnreadCount(BOB);
  await hear('three');
  expect(shown).toEqual(['New message: From Bob']);
});

test('while the app is away the server announces messages, and nobody is told of notes to self', async () => {
  const { hear, nuvra, shown } = await iosPhone();
  nuvra.sendLocalNotification('New message', 'From me', { event: 'message', from_uri: OWN, to_uri: OWN });
  await changeState(nuvra, { appState: 'background' });
  await hear('one');
  expect(shown).toEqual([]);
});

test('the open chat makes a sound instead, and a call with the sender leads to the chat', async () => {
  const { hear, nuvra, shown } = await iosPhone();
  const done: string[] = [];
  vi.spyOn(nuvra, 'playMessageSound').mockImplementation((direction) => void done.push(`sound ${direction}`));
  vi.spyOn(nuvra, 'vibrate').mockImplementation(() => void done.push('vibrate'));
  vi.spyOn(nuvra, 'goBackToHomeFromCall').mockImplementation(() => void done.push('to the chat'));
  nuvra.selectChatContact(BOB);
  await changeState(nuvra, { currentCall: { remoteIdentity: { uri: BOB } } as Call });
  await hear('one');
  expect([shown, done]).toEqual([[], ['sound incoming', 'vibrate', 'to the chat']]);
});

test('who is next on the phone does not read who has just written to the one before', async () => {
  const { hear, nuvra, shown } = await iosPhone();
  const { saveIncomingMessage } = nuvra;
  vi.spyOn(nuvra, 'saveIncomingMessage').mockImplementation(async (message) => {
    const outcome = await saveIncomingMessage(message);
    nuvra.resetState();
    return outcome;
  });
  await hear('one');
  expect(nuvra).toMatchObject({ unmounted: true });
  expect(shown).toEqual([]);
});
