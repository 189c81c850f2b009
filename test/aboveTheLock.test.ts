import { expect, test } from 'vitest';
import { METADATA } from '../src/foundation/contentTypes';
import { metadataMessage } from '../src/foundation/metadataMessage';
import type { Call } from '../src/nuvrartc/types';
import { befriend, type Handset, openTown, say, type Town } from './kit';
import { answer, canBeWoken, dial, isAtRest, refuse, talk } from './kit/calling';

const WAIT = { interval: 5 };
const TEA = 'tea@conference.alpha.test';

/** Bob has locked his phone, an Android, and alice calls him. */
async function answeredOnTheLockScreen(
  before = (_bob: Handset): void => undefined,
): Promise<{ town: Town; alice: Handset; bob: Handset }> {
  const town = await openTown();
  const bob = await town.signIn('bob', { permissions: 'granted' });
  const alice = await town.signIn('alice', { permissions: 'granted' });
  await befriend(alice, 'bob');
  await befriend(bob, 'alice');
  await canBeWoken(bob);
  before(bob);
  bob.phone.lock();
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  expect(bob.phone.view()).toMatchObject({ isLocked: true, isAboveLock: true });
  return { town, alice, bob };
}
const press = (name: string): void => document.querySelector<HTMLElement>(`[aria-label="${name}"]`)!.click();
const showsLock = ({ phone }: Handset): unknown => phone.view().appState === 'background' && !phone.view().isAboveLock;

test('whoever leaves a call above the lock sees the lock screen, and they go on talking', async () => {
  const { town, alice, bob } = await answeredOnTheLockScreen();
  bob.nuvra.goBackToHomeFromCall();
  expect(showsLock(bob)).toBe(true);
  await talk(alice, bob);
  bob.phone.unlock();
  bob.phone.openApp();
  await expect.poll(() => document.querySelector('[aria-label^="Call in progress"]'), WAIT).not.toBeNull();
  press('Call in progress — tap to return');
  expect(bob.nuvra.currentRoute).toBe('/call');
  await talk(alice, bob);
  alice.nuvra.hangupCall(alice.nuvra.state.currentCall!.id, 'user_hangup_call');
  await isAtRest(alice, bob);

  const carol = await town.signIn('carol', { os: 'ios' });
  dial(bob, carol.address);
  await refuse(carol);
  await expect.poll(() => bob.nuvra.state.terminatedReason, WAIT).toBe('Busy');
  bob.nuvra.hangupCall(null, 'user_hangup_call');
  await isAtRest(bob);
  expect(bob.phone.view().appState).toBe('active');
});

test('above the lock a message leaves the call where it is, and its end gives the lock screen back', async () => {
  const { alice, bob } = await answeredOnTheLockScreen();
  await say(alice, bob.address, 'Can you hear me?', 'one');
  await expect.poll(() => bob.nuvra.lookupContact(alice.address)?.unread, WAIT).toContain('one');
  expect(bob.nuvra.currentRoute).toBe('/call');
  alice.nuvra.hangupCall(alice.nuvra.state.currentCall!.id, 'user_hangup_call');
  await isAtRest(alice, bob);
  expect(showsLock(bob)).toBe(true);
});

test('a dialog that was open when the phone was locked waits until it is unlocked', async () => {
  const isOpen = (): boolean => document.body.textContent.includes('Set your mobile number');
  const { bob } = await answeredOnTheLockScreen(({ nuvra }) => nuvra._openCallerIdForm());
  expect(isOpen()).toBe(false);
  bob.phone.unlock();
  await expect.poll(isOpen, WAIT).toBe(true);
});

test('the chat of a room that was entered above the lock is for who can unlock the phone', async () => {
  const town = await openTown();
  const bob = await town.signIn('bob', { permissions: 'granted' });
  const alice = await town.signIn('alice', { permissions: 'granted' });
  await canBeWoken(bob);
  bob.phone.lock();
  void alice.nuvra.callKeepStartConference(TEA, { audio: true, video: false, participants: [bob.address] });
  await answer(bob);
  await bob.shows('2 participants');
  press('Switch to chat view');
  expect(showsLock(bob)).toBe(true);
  expect(bob.nuvra.state.currentCall!.state).toBe('established');
  bob.phone.unlock();
  bob.phone.openApp();
  await expect.poll(() => document.querySelector('[aria-label="Conference"] textarea'), WAIT).not.toBeNull();
});

/** As the "+" on the call's screen does. */
function ask(by: Handset, whom: Handset): void {
  const request = {
    action: 'conference_request',
    messageId: 'one',
    room: TEA,
    uri: whom.address,
    expires: new Date(Date.now() + 60_000).toISOString(),
    call_id: (by.nuvra.state.currentCall as Call)._callId,
    media: 'audio',
  };
  void by.nuvra.sendMessage(whom.address, metadataMessage('one', request), METADATA);
}
async function agree(by: Handset): Promise<void> {
  await expect.poll(() => by.nuvra.state.conferenceRequestModal.requestId, WAIT).toBe('one');
  by.nuvra._acceptConferenceRequest();
  by.nuvra._closeConferenceRequestModal();
}

test.each<[string, (bob: Handset, alice: Handset) => unknown]>([
  ['because its user wants more people', ({ nuvra }, { address }) => nuvra.escalateToConference([address])],
  ['because the other side has asked', (bob, alice) => (ask(alice, bob), agree(bob))],
  ['because the other side has agreed', (bob, alice) => (ask(bob, alice), agree(alice))],
])('a call above the lock that moves into a room, %s, is seen all the way, and nothing else is', async (_, move) => {
  const { alice, bob } = await answeredOnTheLockScreen();
  await move(bob, alice);
  await bob.shows(/Room \w/);
  expect(bob.text()).not.toContain('Alice'); // she is among the contacts at home
  await expect.poll(() => bob.nuvra.state.currentCall?.state, WAIT).toBe('established');
  expect(bob.nuvra.currentRoute).toBe('/conference');
  expect(bob.phone.view()).toMatchObject({ isAboveLock: true, appState: 'active' });
});
