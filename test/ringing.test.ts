import { expect, onTestFinished, test, vi } from 'vitest';
import type { Question } from '../phone/questions';
import { befriend, type Handset, type Name, openTown, say, type Town } from './kit';
import { answer, canBeWoken, dial, isAtRest, notesOf, refuse, ringsAt, talk } from './kit/calling';

const WAIT = { interval: 5 };
const allowed = { permissions: 'granted' } as const;

/** Who knows whom: the first has the others among the contacts. */
async function people(
  town: Town,
  owner: Name,
  friends: Name[],
  choice: { os?: 'android' | 'ios' } = {},
): Promise<Handset> {
  const handset = await town.signIn(owner, { ...allowed, ...choice });
  for (const friend of friends) await befriend(handset, friend);
  await canBeWoken(handset);
  return handset;
}
const isRefused = (caller: Handset): Promise<void> =>
  expect.poll(() => caller.nuvra.state.terminatedReason, WAIT).toBe('Busy');
const mark = async ({ nuvra }: Handset, who: Handset, ...tags: string[]): Promise<void> =>
  nuvra.saveContactByUser({ uri: who.address, tags }, nuvra.lookupContact(who.address));
const hangUp = ({ nuvra }: Handset): void => nuvra.hangupCall(nuvra._idOnScreen(), 'user_hangup_call');

test('with the bell off nobody rings but those who may, and the chat tells of the others', async () => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice']);
  const alice = await town.signIn('alice', allowed);
  await bob.nuvra.setAccountSetting('privacy.dnd', true);
  dial(alice, bob.address);
  await isRefused(alice);
  await expect.poll(() => notesOf(bob), WAIT).toEqual(['Missed call (Do not disturb)']);
  expect(bob.phone.view()).toMatchObject({ calls: [], callTone: null });
  await expect
    .poll(() => bob.phone.view().notifications.map(({ body }) => body), WAIT)
    .toEqual(['From Alice de Vries (Do Not Disturb)']);
  // Without a time, the mark would go with the next reading that is replayed.
  await expect.poll(() => bob.nuvra.lookupContact(alice.address)?.lastCallTimestamp, WAIT).toBeTruthy();

  await mark(bob, alice, 'bypassdnd');
  dial(alice, bob.address);
  await answer(bob, 'alice');
  await talk(alice, bob);
});

test('a call to a closed app is declined on the lock screen, which stays', async () => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice']);
  const alice = await town.signIn('alice', allowed);
  bob.close();
  bob.phone.lock();
  dial(alice, bob.address);
  await refuse(bob, 'alice');
  await isRefused(alice);
  expect(bob.phone.view()).toMatchObject({ isLocked: true, isAboveLock: false, calls: [] });
  await bob.opens();
  expect(bob.nuvra.phoneWasLocked).toBe(false); // the next call that ends must not send the app away
});

test('a call that is accepted on the lock screen opens the app above it, and both talk', async () => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice']);
  const alice = await town.signIn('alice', allowed);
  bob.close();
  bob.phone.lock();
  dial(alice, bob.address);
  await answer(bob, 'alice');
  await bob.opens();
  await talk(alice, bob);
  expect(bob.phone.view()).toMatchObject({ isLocked: true, isAboveLock: true });
  expect(bob.nuvra.state).toMatchObject({ pushAcceptInProgress: false, callContact: { uri: alice.address } });
  hangUp(alice);
  await isAtRest(alice, bob);
  await expect.poll(() => bob.phone.view().isAboveLock, WAIT).toBe(false);
  expect(bob.nuvra.startedByPush).toBe(false);
});

test('who has answered talks at once, though the server gives an account without messages no address book', async () => {
  const town = await openTown({ addressBook: true });
  const bob = await town.signIn('bob', { ...allowed, isNew: true });
  await canBeWoken(bob);
  bob.close();
  await town.server.controls.disturbBook({ account: bob.address, request: 'addressbook-fetch', what: '503 Busy' });
  const alice = await town.signIn('alice', allowed);
  dial(alice, bob.address);
  await answer(bob);
  await expect.poll(() => alice.nuvra.state.currentCall?.state, { timeout: 8000 }).toBe('established');
});

test('whoever mutes on the card while the app still opens for the answered call is not heard', async () => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice']);
  const alice = await town.signIn('alice', allowed);
  bob.close();
  dial(alice, bob.address);
  const { uuid } = await ringsAt(bob, 'alice');
  bob.phone.answerCall(uuid);
  bob.phone.muteCall(uuid, true);
  await bob.opens();
  await talk(alice, bob);
  const [microphone] = bob.nuvra.state.currentCall!.getLocalStreams()[0]!.getAudioTracks();
  expect([bob.nuvra._isCallMuted(), microphone!.enabled]).toEqual([true, false]);
});

test('whoever unlocks the phone while the app still opens for the answered call stays in the app', async () => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice']);
  const alice = await town.signIn('alice', allowed);
  bob.close();
  bob.phone.lock();
  dial(alice, bob.address);
  await answer(bob, 'alice');
  bob.phone.unlock();
  await bob.opens();
  await talk(alice, bob);
  bob.nuvra.goBackToHomeFromCall();
  expect(bob.phone.view().appState).toBe('active');
});

test.each(['android', 'ios'] as const)(
  'without a microphone nobody is answered on %s: the phone is at rest, and the caller may reach another one',
  async (os) => {
    const town = await openTown();
    const bob = await people(town, 'bob', ['alice'], { os });
    const alice = await town.signIn('alice', allowed);
    bob.phone.setPermission('microphone', 'blocked');
    dial(alice, bob.address);
    await answer(bob, 'alice');
    await expect
      .poll(() => [bob.nuvra.currentRoute, bob.nuvra.activeCall, bob.phone.view().calls], WAIT)
      .toEqual(['/ready', null, []]);
    expect(alice.nuvra.state.currentCall!.state).toBe('ringing');
    hangUp(alice);
    await isAtRest(alice, bob);
    await expect.poll(() => notesOf(bob), WAIT).toEqual(['incoming audio call ended (Call cancelled)']);
    expect(bob.nuvra.lookupContact(alice.address)!.tags).toContain('missed');
  },
);

test('a closed app takes calls from contacts only, and gives the lock screen back afterwards', async () => {
  const town = await openTown();
  const carol = await people(town, 'carol', ['bob'], { os: 'ios' });
  const [bob, mallory] = [await town.signIn('bob', allowed), await town.signIn('mallory', allowed)];
  await carol.nuvra.setAccountSetting('privacy.rejectNonContacts', true);
  carol.close();
  carol.phone.lock();
  dial(mallory, carol.address);
  await isRefused(mallory);
  expect(carol.phone.view().calls).toEqual([]);
  dial(bob, carol.address);
  await answer(carol, 'bob');
  await talk(bob, carol);
  hangUp(bob);
  await isAtRest(bob, carol);
  expect(carol.phone.view()).toMatchObject({ isLocked: true, isAboveLock: false });
});

test('calls of others close neither a chat nor a call', async () => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice', 'carol', 'mallory']);
  const [alice, carol, mallory] = [
    await town.signIn('alice', allowed),
    await town.signIn('carol', allowed),
    await town.signIn('mallory', allowed),
  ];
  await mark(bob, mallory, 'blocked');
  bob.nuvra.selectChatContact(carol.address);
  const callInVain = async (): Promise<void> => {
    dial(alice, bob.address);
    await ringsAt(bob, 'alice');
    hangUp(alice);
    await expect.poll(() => bob.phone.view().calls.filter(({ state }) => state === 'ringing'), WAIT).toEqual([]);
    await isAtRest(alice);
  };
  await callInVain();
  dial(mallory, bob.address);
  await isRefused(mallory);
  expect(bob.nuvra.state.selectedContact?.uri).toBe(carol.address);
  expect(await notesOf(bob)).toHaveLength(1); // nothing tells of somebody who is blocked

  dial(bob, carol.address);
  await answer(carol);
  await talk(bob, carol);
  await callInVain();
  await talk(bob, carol);
  expect(bob.nuvra.currentRoute).toBe('/call');
});

test('in do-not-disturb of the phone, a starred contact gets through', async () => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice', 'carol']);
  const [alice, carol] = [await town.signIn('alice', allowed), await town.signIn('carol', allowed)];
  bob.phone.setDoNotDisturb({ isOn: true, calls: 'starred', isAppTrusted: true });
  await mark(bob, alice, 'bypassdnd');
  await bob.platform.modules.AndroidSettings!.applyContactDndBypass(alice.address, 'alice', true);
  dial(carol, bob.address);
  await isRefused(carol);
  dial(alice, bob.address);
  await answer(bob, 'alice');
  await talk(alice, bob);
});

test('in auto-answer mode the chosen contact is answered untouched, and others ring', async () => {
  const town = await openTown();
  const carol = await people(town, 'carol', ['alice', 'bob'], { os: 'ios' });
  const [alice, bob] = [await town.signIn('alice', allowed), await town.signIn('bob', allowed)];
  const contact = carol.nuvra.lookupContact(alice.address)!;
  await carol.nuvra.saveContactByUser({ uri: alice.address, localProperties: { autoanswer: true } }, contact);
  await expect.poll(() => carol.nuvra.state.hasAutoAnswerContacts).toBe(true);
  carol.nuvra.toggleAutoAnswerMode();
  await expect.poll(() => carol.phone.view().staysOn).toBe(true);
  await carol.reopen();
  await carol.registered();
  await expect.poll(() => carol.phone.view().staysOn, WAIT).toBe(true);
  carol.phone.home();
  await expect.poll(() => carol.phone.view().staysOn).toBe(false);
  dial(alice, carol.address);
  await talk(alice, carol);
  hangUp(alice);
  await isAtRest(alice, carol);
  dial(bob, carol.address);
  await ringsAt(carol, 'bob');
});

test('whoever accepts and hangs up before the call is there is not heard', async () => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice']);
  const alice = await town.signIn('alice', allowed);
  await town.server.controls.disturbInvites({ account: bob.address, what: { delayMs: 60_000 } });
  dial(alice, bob.address);
  await answer(bob, 'alice');
  await expect.poll(() => bob.nuvra.state.pushAcceptInProgress, WAIT).toBe(true);
  await bob.shows('Accepting call…');
  bob.nuvra.hangupCall(null, 'user_hangup_call');
  expect(bob.nuvra.state.pushAcceptInProgress).toBe(false);
  await town.server.controls.calmDown(); // here is the call
  await isRefused(alice);
  await isAtRest(bob);
});

test.each<[string, (bob: Handset, carol: Handset, uuid: string) => unknown]>([
  ['hangs up', (bob, _carol, uuid) => bob.phone.endCall(uuid)],
  ['calls somebody else', (bob, carol) => dial(bob, carol.address)],
  [
    'answers somebody else',
    (bob, carol) => {
      dial(carol, bob.address);
      return answer(bob, 'carol');
    },
  ],
])('who answers on the card of an iPhone and %s before the call is there has answered nobody', async (_, leave) => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice'], { os: 'ios' });
  const [alice, carol] = [await town.signIn('alice', allowed), await town.signIn('carol', allowed)];
  await town.server.controls.disturbInvites({ account: bob.address, what: { delayMs: 60_000 } });
  dial(alice, bob.address);
  const { uuid } = await ringsAt(bob, 'alice');
  bob.phone.answerCall(uuid);
  await leave(bob, carol, uuid);
  await town.server.controls.calmDown(); // here is the call
  await isRefused(alice);
  expect(bob.nuvra.callKeeper!._acceptedCalls.has(uuid)).toBe(false);
});

test.each([
  ['before its call', 'disturbInvites'],
  ['before its push', 'disturbPushes'],
] as const)('a cancel that comes %s counts', async (_, disturb) => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice']);
  const alice = await town.signIn('alice', allowed);
  await town.server.controls[disturb]({ account: bob.address, times: 1, what: { delayMs: 1000 } });
  dial(alice, bob.address);
  await expect.poll(() => alice.nuvra.state.currentCall?.state, WAIT).toMatch(/proceeding|ringing/);
  hangUp(alice);
  await isAtRest(alice, bob);
  await new Promise((late) => setTimeout(late, 1200)); // by now the held one has come
  await isAtRest(bob);
});

test('whoever is muted neither rings nor sounds, and a call that starts the app is judged by what the user has set', async () => {
  const town = await openTown();
  const carol = await people(town, 'carol', ['alice', 'mallory'], { os: 'ios' });
  const [alice, mallory] = [await town.signIn('alice', allowed), await town.signIn('mallory', allowed)];
  await mark(carol, alice, 'muted');
  await mark(carol, mallory, 'blocked');
  dial(alice, carol.address);
  await expect.poll(() => alice.nuvra.state.currentCall?.state, WAIT).toBe('ringing'); // it may ring at another device
  await expect.poll(() => carol.nuvra.callKeeper!.countCalls, WAIT).toBe(1);
  expect(carol.phone.view().calls).toEqual([]);
  hangUp(alice);
  await isAtRest(alice, carol);
  await expect.poll(() => carol.nuvra.state.missedCalls, WAIT).toHaveLength(1);

  await say(alice, carol.address, 'Are you there?', 'one');
  await expect.poll(() => carol.nuvra.lookupContact(alice.address)?.unread, WAIT).toContain('one');
  expect(carol.phone.view().notifications.map(({ title }) => title)).not.toContain('New message');

  carol.close();
  dial(mallory, carol.address);
  await isRefused(mallory);
  expect(carol.phone.view().calls).toEqual([]);
  await carol.opens();
  await expect.poll(() => carol.nuvra.startedByPush, WAIT).toBe(false);
});

/** One call between them, and nobody has missed another one. */
async function talkOnOneCall(...both: [Handset, Handset]): Promise<void> {
  await talk(...both);
  for (const { nuvra, phone } of both) {
    expect(phone.view().calls).toMatchObject([{ uuid: nuvra._idOnScreen(), state: 'active' }]);
    expect(nuvra.callKeeper!.countCalls).toBe(1);
  }
  hangUp(both[0]);
  await isAtRest(...both);
  expect(both.map(({ nuvra }) => nuvra.state.missedCalls)).toEqual([[], []]);
}

test.each(['android', 'ios'] as const)('who calls back instead of answering talks at once on %s', async (os) => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice'], { os });
  const alice = await town.signIn('alice', allowed);
  dial(alice, bob.address);
  await ringsAt(bob);
  dial(bob, alice.address);
  await talkOnOneCall(alice, bob);
});

test.each([
  ['on its card', (bob: Handset) => answer(bob)],
  ['by calling back', (bob: Handset, alice: Handset) => dial(bob, alice.address)],
])('a call that is answered %s while the app still looks up who calls is heard', async (_, accept) => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice']);
  const alice = await town.signIn('alice', allowed);
  let find!: (isFound: boolean) => void;
  const found = new Promise<boolean>((ready) => (find = ready));
  vi.spyOn(bob.nuvra, '_knowsCallers').mockReturnValue(found);
  dial(alice, bob.address);
  await ringsAt(bob);
  await expect.poll(() => bob.nuvra.callKeeper!.countCalls, WAIT).toBe(1);
  void accept(bob, alice);
  await new Promise((late) => setTimeout(late, 300)); // by now an answer that nobody follows would have left
  find(true);
  await talkOnOneCall(alice, bob);
});

test.each(['android', 'ios'] as const)('a call whose card has gone on %s is answered by calling back', async (os) => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice'], { os });
  const alice = await town.signIn('alice', allowed);
  bob.phone.setPermission('microphone', 'blocked');
  dial(alice, bob.address);
  await answer(bob);
  await expect.poll(() => [bob.nuvra.currentRoute, bob.phone.view().calls], WAIT).toEqual(['/ready', []]);
  bob.phone.setPermission('microphone', 'granted');
  if (os === 'android') bob.phone.dial(alice.address);
  else dial(bob, alice.address);
  await talkOnOneCall(alice, bob);
});

test('a phone that has rung for long enough listens no longer, and its user can still call back', async () => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice']);
  const alice = await town.signIn('alice', allowed);
  await town.server.controls.disturbInvites({ account: bob.address, times: 1, what: { delayMs: 300 } });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  dial(alice, bob.address);
  await ringsAt(bob);
  await expect.poll(() => bob.phone.view().inUse.microphone, WAIT).toBe(true); // so that the answer is heard at once
  await vi.advanceTimersByTimeAsync(45_000);
  const isSilent = (): void =>
    expect([bob.nuvra.activeCall, bob.phone.view().calls, bob.phone.view().inUse.microphone]).toEqual([
      null,
      [],
      false,
    ]);
  isSilent();
  bob.loseNetwork();
  await expect.poll(() => bob.nuvra.callKeeper!.countCalls, WAIT).toBe(0);
  bob.regainNetwork();
  await expect.poll(() => bob.nuvra.callKeeper!.countCalls, WAIT).toBe(1); // the server offers it once more
  await vi.advanceTimersByTimeAsync(500);
  isSilent();
  expect(alice.nuvra.state.currentCall?.state).toBe('ringing');
  dial(bob, alice.address);
  await talkOnOneCall(alice, bob);
});

test('whoever takes their time with what the phone asks calls all the same, and talks', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice', { os: 'ios', permissions: 'denied' });
  const bob = await town.signIn('bob', { permissions: 'denied' });
  await canBeWoken(bob);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const allowsAfter = async ({ phone }: Handset, seconds: number): Promise<void> => {
    const asked = (): Question | undefined => phone.view().questions.find(({ kind }) => kind === 'permission');
    await expect.poll(asked, WAIT).toBeDefined();
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    for (let question = asked(); question; question = asked()) {
      phone.answer(question, 'granted');
      await vi.advanceTimersByTimeAsync(100); // the next one may follow
    }
  };
  dial(alice, bob.address);
  await allowsAfter(alice, 12);
  await answer(bob);
  await allowsAfter(bob, 48);
  await talk(alice, bob);
});

test.each([true, false])(
  'a lost call that meets one from the other side goes on as it was, camera off: %s',
  async (cameraOff) => {
    const town = await openTown();
    const bob = await people(town, 'bob', ['alice']);
    const alice = await town.signIn('alice', allowed);
    dial(alice, bob.address, { video: true });
    await ringsAt(bob);
    const lost = { audio: true, video: true, reconnect: true, muted: true, cameraOff };
    void bob.nuvra.callKeepStartCall(alice.address, lost);
    await talk(alice, bob);
    const tracks = bob.nuvra.state.currentCall!.getLocalStreams()[0]!.getTracks();
    expect(tracks.map(({ enabled, kind }) => [kind, enabled])).toEqual([
      ['audio', false],
      ['video', !cameraOff],
    ]);
    expect(bob.nuvra._isCallMuted()).toBe(true);
  },
);

test.each([
  ['the push', 'disturbInvites'],
  ['the call itself', 'disturbPushes'],
] as const)('on an iPhone the card names callers as the user does, also when %s comes first', async (_, disturb) => {
  const town = await openTown();
  const bob = await people(town, 'bob', ['alice'], { os: 'ios' });
  const alice = await town.signIn('alice', allowed);
  await bob.nuvra.saveContactByUser({ uri: alice.address, name: 'Ali' }, bob.nuvra.lookupContact(alice.address));
  await town.server.controls[disturb]({ account: bob.address, times: 1, what: { delayMs: 1000 } });
  dial(alice, bob.address);
  expect((await ringsAt(bob)).name).toBe('Ali');
  await answer(bob);
  await talk(alice, bob);
  expect(bob.phone.view().calls).toMatchObject([{ name: 'Ali' }]);
});
