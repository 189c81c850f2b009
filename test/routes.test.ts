import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Contact } from '../src/contacts/contact';
import type { Call } from '../src/nuvrartc/types';
import type { PhoneBody } from '../phone/PhoneBody';
import { fakeCall } from './fakeCall';
import { memoryPhone } from './memoryPhone';
import { type OpenApp, openApp } from './openApp';

const bob = {
  id: 'bob',
  uri: 'bob@alpha.test',
  uris: [],
  name: 'Bob',
  tags: [],
  unread: [],
  publicKey: 'known',
} as unknown as Contact;

const callWithBob = (details: Partial<Call> = {}): Call =>
  fakeCall({ remoteIdentity: { uri: 'Bob@alpha.test', displayName: '' }, ...details });

let alice: PhoneBody;
let app: OpenApp;
beforeEach(async () => {
  alice = memoryPhone('alice');
  app = await openApp(alice);
  await expect.poll(() => app.nuvra.state.appState).toBe('active');
});
afterEach(() => {
  vi.useRealTimers();
  app.close();
});

const state = <Field extends keyof OpenApp['nuvra']['state']>(field: Field): unknown => app.nuvra.state[field];
const set = async (changes: object): Promise<void> =>
  new Promise((applied) => app.nuvra.setState(changes as never, applied));

test('a status bar that appears in a quiet moment covers nothing', () => {
  alice.controls.setInsets({ top: 32, right: 0, bottom: 0, left: 0 });
  expect(app.nuvra.state.insets.top).toBe(32);
});

test('signing in does not cover the call that opened the app', () => {
  app.nuvra.changeRoute('/call', 'accept_call');
  app.nuvra.changeRoute('/ready', 'start_up');
  expect(app.nuvra.currentRoute).toBe('/call');
});

test('a call goes on behind the home screen, and the user finds back to it', async () => {
  const call = callWithBob();
  app.nuvra.changeRoute('/call', 'media_ready');
  await set({ currentCall: call });
  const silence = vi.spyOn(app.nuvra, 'audioManagerStop');
  alice.controls.pressBack();
  expect(app.nuvra.currentRoute).toBe('/ready');
  expect(app.nuvra.activeCall).toBe(call);
  expect(silence).not.toHaveBeenCalled();
  app.nuvra.goBackToCall();
  expect(app.nuvra.currentRoute).toBe('/call');
});

test('hanging up ends the call, closes its chat and keeps the one who still rings', async () => {
  const ringing = callWithBob({ id: 'two', state: 'incoming', direction: 'incoming' });
  app.nuvra.changeRoute('/call', 'media_ready');
  await set({ currentCall: callWithBob(), incomingCall: ringing, selectedContact: bob, callContact: bob });
  const release = vi.spyOn(app.nuvra, 'closeLocalMedia');
  app.nuvra.changeRoute('/ready', 'user_hangup_call');
  await expect.poll(() => state('currentCall')).toBeNull();
  expect(app.nuvra.state).toMatchObject({ incomingCall: ringing, selectedContact: null, callContact: null });
  expect(release).toHaveBeenCalled();
  expect(app.nuvra.currentRoute).toBe('/ready');
});

test.each([
  ['is placed again after five seconds, on the same screen', async () => undefined, 1],
  ['stays lost when the user hangs up meanwhile', async () => app.nuvra.changeRoute('/ready', 'user_hangup_call'), 0],
  ['stays lost when the user signs out meanwhile', async () => set({ accountId: '' }), 0],
  ['stays lost when the app is closed meanwhile', async () => app.close(), 0],
])('a call whose connection is lost %s', async (_, meanwhile, redials) => {
  const redial = vi.spyOn(app.nuvra, 'callKeepStartCall');
  app.nuvra.outgoingMedia = { audio: true, video: false };
  app.nuvra.changeRoute('/call', 'media_ready');
  await set({ accountId: 'alice@alpha.test', currentCall: callWithBob() });
  vi.useFakeTimers();
  app.nuvra.changeRoute('/ready', 'outgoing_connection_failed');
  expect(app.nuvra.currentRoute).toBe('/call');
  await vi.advanceTimersByTimeAsync(4000);
  await meanwhile();
  await vi.advanceTimersByTimeAsync(2000);
  const asBefore = { audio: true, video: false, muted: false, cameraOff: true };
  const options = { ...asBefore, participants: [], reconnect: true, callUUID: expect.any(String) as string };
  expect(redial.mock.calls).toEqual(Array.from({ length: redials }, () => ['bob@alpha.test', options]));
});

test('a call that was lost before the phone fell asleep is over when it wakes up', async () => {
  const redial = vi.spyOn(app.nuvra, 'callKeepStartCall');
  app.nuvra.changeRoute('/call', 'media_ready');
  await set({ accountId: 'alice@alpha.test', currentCall: callWithBob() });
  vi.useFakeTimers();
  app.nuvra.changeRoute('/ready', 'outgoing_connection_failed');
  vi.setSystemTime(Date.now() + 3_600_000);
  await vi.advanceTimersByTimeAsync(6000);
  expect(redial).not.toHaveBeenCalled();
  expect(app.nuvra.currentRoute).toBe('/ready');
  expect(state('reconnectingCall')).toBe(false);
});

test('a call that moves into a conference takes its people along', async () => {
  const meet = vi.spyOn(app.nuvra, 'callKeepStartConference');
  app.nuvra.participantsToInvite = ['carol@alpha.test'];
  app.nuvra.changeRoute('/call', 'media_ready');
  await set({ currentCall: callWithBob() });
  app.nuvra.changeRoute('/ready', 'escalate_to_conference');
  expect(meet).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^\d{6}@conference\.alpha\.test$/), {
    audio: true,
    video: true,
    muted: false,
    participants: ['carol@alpha.test'],
    skipHistory: true,
  });
  expect(app.nuvra.participantsToInvite).toEqual([]);
});

test('choosing the contact of the running call leads back to the call', async () => {
  app.nuvra.changeRoute('/ready', 'start_up');
  await set({ currentCall: callWithBob(), callContact: bob });
  app.nuvra.selectContact({ ...bob });
  expect(app.nuvra.currentRoute).toBe('/call');
});

test('the back button closes the chat, then the filter, and the phone puts the app away', async () => {
  app.nuvra.changeRoute('/ready', 'start_up');
  await set({ selectedContact: bob, historyFilter: 'missed' });
  alice.controls.pressBack();
  await expect.poll(() => state('selectedContact')).toBeNull();
  alice.controls.pressBack();
  await expect.poll(() => state('historyFilter')).toBeNull();
  expect(alice.controls.view().place).toBe('front');
  alice.controls.pressBack();
  expect([alice.controls.view().place, app.run.over.aborted]).toEqual(['background', false]);
});

test('the back button closes the scanner for codes, and the search that has come with it', async () => {
  app.nuvra.changeRoute('/ready', 'start_up');
  app.nuvra.toggleQRCodeScanner();
  await expect.poll(() => state('searchContacts')).toBe(true);
  expect(app.nuvra.backPressed()).toBe(true);
  await expect.poll(() => [state('showQRCodeScanner'), state('searchContacts')]).toEqual([false, false]);
});

test('the way to "/logout" signs the user out, once', async () => {
  const signOut = vi.spyOn(app.nuvra, 'logout');
  app.nuvra.changeRoute('/logout', 'user logout');
  await expect.poll(() => signOut.mock.calls.length).toBe(1);
  await set({ dark: true });
  expect(signOut).toHaveBeenCalledOnce();
});

test('a path that nobody knows says so', async () => {
  app.nuvra.changeRoute('/nowhere' as never, 'dial_link');
  await expect.poll(app.text).toContain("404: Oops, the page your looking for can't found");
});
