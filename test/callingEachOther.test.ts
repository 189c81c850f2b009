import { expect, test, vi } from 'vitest';
import type { Call } from '../src/nuvrartc/types';
import { fakeCall } from './fakeCall';
import { befriend, type Handset, openTown, type Town } from './kit';
import { answer, canBeWoken, dial, isAtRest, notesOf, refuse, ringsAt, talk } from './kit/calling';
import { stopClock, passTime } from './kit/clock';

async function aliceAndBob(): Promise<{ town: Town; alice: Handset; bob: Handset }> {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios' })];
  await befriend(alice, 'bob');
  await befriend(bob, 'alice');
  return { town, alice, bob };
}
const callOf = ({ nuvra }: Handset): string => nuvra.state.currentCall!.id;

test('two people call each other, talk, and are home again afterwards, with a note in both chats', async () => {
  const { alice, bob } = await aliceAndBob();
  stopClock();
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  passTime(65_000);
  alice.nuvra.hangupCall(callOf(alice), 'user_hangup_call');
  await isAtRest(alice, bob);
  await expect.poll(() => notesOf(alice)).toEqual(['outgoing audio call ended after 01:05']);
  await expect.poll(() => notesOf(bob)).toEqual(['incoming audio call ended after 01:05']);
});

test('a telephone that calls back while it is being called is let in, however its number is written', async () => {
  const { nuvra } = await (await openTown()).signIn('alice');
  const remoteIdentity = { uri: '0041791234567@alpha.test', displayName: '' };
  nuvra.setState({ currentCall: fakeCall({ state: 'progress', remoteIdentity }) });
  expect(nuvra.autoRejectIncomingCall('theirs', '+41791234567@alpha.test')).toBe(false);
  expect(nuvra.autoRejectIncomingCall('another', '+41791234568@alpha.test')).toBe(true);
  nuvra.setState({ currentCall: null });
});

test('a caller who gives up is missed, and no microphone stays open', async () => {
  const { alice, bob } = await aliceAndBob();
  vi.spyOn(bob.nuvra, 'addHistoryEntry').mockImplementation(() => {
    throw new Error('The history is full'); // which takes nothing else with it
  });
  dial(alice, bob.address);
  await ringsAt(bob);
  alice.nuvra.hangupCall(callOf(alice), 'user_cancel_call');
  await isAtRest(alice, bob);
  await expect.poll(() => notesOf(bob)).toEqual(['incoming audio call ended (Call cancelled)']);
  expect(bob.nuvra.state.missedCalls).toHaveLength(1);
  await expect.poll(() => bob.nuvra.lookupContact(alice.address)?.tags).toContain('missed');
});

test('a call that is refused is not missed, and whoever called reads why it ended', async () => {
  const { alice, bob } = await aliceAndBob();
  dial(alice, bob.address);
  await refuse(bob);
  await expect.poll(() => alice.nuvra.state.terminatedReason).toBe('Busy');
  expect(alice.phone.view().callTone).toBe('busy');
  await isAtRest(bob);
  await expect.poll(() => notesOf(bob)).toEqual(['incoming audio call ended (Cancelled)']);
  expect(bob.nuvra.state.missedCalls).toEqual([]);

  // The way home that is due by now must not end the next call.
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  expect(alice.nuvra.state).toMatchObject({ terminatedReason: null });
  expect(alice.nuvra.goToReadyTimer).toBeNull();
});

test('a call that another device of the user has answered is not missed', async () => {
  const { town, alice, bob } = await aliceAndBob();
  const tablet = await town.signIn('bob', { phone: 'tablet', os: 'ios' });
  dial(alice, bob.address);
  await ringsAt(tablet);
  await answer(bob);
  await talk(alice, bob);
  await isAtRest(tablet);
  await expect.poll(() => notesOf(tablet)).toHaveLength(1);
  expect(tablet.nuvra.state.missedCalls).toEqual([]);
});

test('whoever accepts a second call leaves the first, without a tone between them', async () => {
  const { town, alice, bob } = await aliceAndBob();
  const carol = await town.signIn('carol');
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  const tone = vi.spyOn(bob.nuvra, 'playHangupTone');
  dial(carol, bob.address);
  await answer(bob, 'carol');
  await talk(carol, bob);
  await isAtRest(alice);
  expect(bob.nuvra.state.currentCall?.remoteIdentity.uri).toBe(carol.address);
  expect(tone).not.toHaveBeenCalled();
  bob.nuvra.hangupCall(callOf(bob), 'user_hangup_call');
  await isAtRest(carol, bob);
});

test('nobody gets through who only rings: not while a call starts, and not when another one ends', async () => {
  const { town, alice, bob } = await aliceAndBob();
  const carol = await town.signIn('carol');
  void bob.nuvra.callKeepStartCall(alice.address, { audio: true, video: false }); // the countdown runs
  await expect.poll(() => bob.nuvra.state.localMedia).not.toBeNull();
  dial(carol, bob.address);
  await ringsAt(bob, 'carol');
  expect(bob.nuvra.state.targetUri).toBe(alice.address);
  bob.nuvra.hangupCall(bob.nuvra.state.outgoingCallUUID, 'user_cancel_call');
  await expect.poll(() => bob.nuvra.currentRoute).toBe('/ready');
  await expect.poll(() => bob.phone.view().inUse.microphone).toBe(false);
  expect(bob.nuvra.state.incomingCall?.state).toBe('incoming');
  expect(carol.nuvra.state.currentCall?.state).toBe('ringing');
  await answer(bob, 'carol');
  await talk(carol, bob);
});

test('whoever goes back before the call is placed calls nobody, and nothing listens', async () => {
  const { alice, bob } = await aliceAndBob();
  void alice.nuvra.callKeepStartCall(bob.address, { audio: true, video: true });
  await expect.poll(() => alice.phone.view().inUse).toEqual({ camera: true, microphone: true });
  alice.nuvra.goBackToHomeFromCall();
  await isAtRest(alice, bob);
  expect(alice.nuvra.state.selectedContact?.uri).toBe(bob.address);
});

test.each([
  ['while the app is in front', ({ phone }: Handset) => phone.openApp()],
  ['while the app is in the background', ({ phone }: Handset) => phone.home()],
])("a call from the phone's own dialler, %s, is one call with one card", async (_, prepare) => {
  const { alice, bob } = await aliceAndBob();
  prepare(alice);
  alice.phone.dial(bob.address);
  await alice.shows('Start now');
  alice.nuvra.outgoingMedia!.skipCountdown = true;
  alice.nuvra.forceUpdate();
  await answer(bob);
  await talk(alice, bob);
  expect(alice.phone.view().calls).toHaveLength(1);
  alice.phone.endCall(alice.phone.view().calls[0]!.uuid);
  await isAtRest(alice, bob);
});

test('whoever ends the call on the card before it is placed calls nobody', async () => {
  const { alice, bob } = await aliceAndBob();
  alice.phone.dial(bob.address);
  await alice.shows('Start now');
  alice.phone.endCall(alice.phone.view().calls[0]!.uuid);
  await isAtRest(alice, bob);
});

test.each(['in front', 'closed'])(
  'what is dialled while nobody is signed in, the app %s, is not called later',
  async (app) => {
    const { alice, bob } = await aliceAndBob();
    alice.nuvra.logout();
    await alice.shows('Sign in to continue');
    if (app === 'closed') alice.close();
    alice.phone.dial(bob.address);
    await alice.opens();
    await alice.shows('Sign in to continue');
    await expect.poll(() => alice.phone.view().calls).toEqual([]);
    expect(alice.nuvra.currentRoute).toBe('/login');
  },
);

/** Real microphones take a moment. */
function openSlowly({ platform }: Handset, opened = () => new Promise((ready) => setTimeout(ready, 100))): void {
  const engine = platform.webrtc!;
  const open = engine.getUserMedia.bind(engine);
  engine.getUserMedia = async (constraints) => {
    await opened();
    return open(constraints);
  };
}

test('a call that is answered while the screen still shows why another one ended has a live microphone', async () => {
  const { town, alice, bob } = await aliceAndBob();
  await town.server.controls.setCallee('carol@alpha.test', 'busy');
  dial(alice, bob.address);
  await expect.poll(() => bob.nuvra.state.incomingCall).not.toBeNull(); // the push may be faster
  dial(bob, 'carol@alpha.test');
  await expect.poll(() => bob.nuvra.state.terminatedReason).toBe('Busy');
  openSlowly(bob);
  await answer(bob);
  await talk(alice, bob);
});

test.each<[string, (bob: Handset, uuid: string) => void]>([
  ['on the card', ({ phone }, uuid) => phone.endCall(uuid)],
  ['on the call screen', ({ nuvra }, uuid) => nuvra.hangupCall(uuid, 'user_hangup_call')],
  ['after going back', ({ nuvra, phone }, uuid) => (nuvra.goBackToHomeFromCall(), phone.endCall(uuid))],
])('whoever answers and hangs up at once, %s, is not heard, and has missed nobody', async (_, hangUp) => {
  const { alice, bob } = await aliceAndBob();
  let open!: () => void;
  const opened = new Promise<void>((ready) => (open = ready));
  openSlowly(bob, () => opened);
  dial(alice, bob.address);
  const { uuid } = await ringsAt(bob);
  bob.phone.answerCall(uuid);
  await expect.poll(() => bob.nuvra.callOnScreen?.kind).toBe('answering');
  hangUp(bob, uuid);
  open();
  await expect.poll(() => alice.nuvra.state.terminatedReason).toBe('Busy');
  await isAtRest(bob);
  expect(bob.nuvra.state.missedCalls).toEqual([]);
});

test('whoever accepts a second call, and hangs up before it is answered, has missed nobody', async () => {
  const { town, alice, bob } = await aliceAndBob();
  const carol = await town.signIn('carol');
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  dial(carol, bob.address);
  await answer(bob, 'carol');
  await expect.poll(() => bob.nuvra._pendingSwapAccept).not.toBeNull();
  bob.nuvra.hangupCall(null, 'user_hangup_call');
  await isAtRest(alice, bob);
  await expect.poll(() => carol.nuvra.state.terminatedReason).toBe('Busy');
  expect(bob.nuvra.state.missedCalls).toEqual([]);
});

test('somebody else who calls while the microphone opens takes nothing from the answer, and can be answered next', async () => {
  const { town, alice, bob } = await aliceAndBob();
  const carol = await town.signIn('carol');
  let open!: () => void;
  const opened = new Promise<void>((ready) => (open = ready));
  openSlowly(bob, () => opened);
  dial(alice, bob.address);
  await answer(bob);
  await expect.poll(() => bob.nuvra.callOnScreen?.kind).toBe('answering');
  dial(carol, bob.address);
  const { uuid } = await ringsAt(bob, 'carol');
  open();
  await talk(alice, bob);
  expect(bob.nuvra.state.incomingCall?.id).toBe(uuid);
  await answer(bob, 'carol');
  await talk(carol, bob);
  await isAtRest(alice);
});

test('whoever reads a chat while a call ends stays there', async () => {
  const { alice, bob } = await aliceAndBob();
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  const notice = vi.spyOn(bob.nuvra, 'postSystemNotification');
  for (const { nuvra } of [alice, bob]) nuvra.goBackToHomeFromCall();
  alice.phone.endCall(alice.phone.view().calls[0]!.uuid);
  await isAtRest(alice, bob);
  expect(alice.nuvra.state.selectedContact?.uri).toBe(bob.address);
  expect(bob.nuvra.state.selectedContact?.uri).toBe(alice.address);
  expect(notice).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^Incoming call/));
});

test('a video call closes its cameras', async () => {
  const { alice, bob } = await aliceAndBob();
  dial(alice, bob.address, { video: true });
  await answer(bob);
  await talk(alice, bob);
  expect(alice.phone.view().inUse.camera).toBe(true);
  expect(alice.phone.view().soundGoesTo).toBe('BUILTIN_SPEAKER');
  bob.nuvra.hangupCall(callOf(bob), 'user_hangup_call');
  await isAtRest(alice, bob);
  for (const each of [alice, bob])
    await expect.poll(() => notesOf(each)).toEqual([expect.stringMatching(/^(outgoing|incoming) video call ended/)]);
});

test('two callers at once: the one who is refused stops ringing, and the other can be answered', async () => {
  const { town, alice, bob } = await aliceAndBob();
  const carol = await town.signIn('carol');
  dial(alice, bob.address);
  await ringsAt(bob, 'alice');
  dial(carol, bob.address);
  await ringsAt(bob, 'carol');
  await refuse(bob, 'alice');
  await expect.poll(() => alice.nuvra.state.terminatedReason).toBe('Busy');
  await answer(bob, 'carol');
  await talk(carol, bob);
});

test.each([
  ['android', 'ios'],
  ['ios', 'android'],
] as const)(
  'two people who call each other at the same time, on %s and on %s, talk at once, and neither has missed a call',
  async (first, second) => {
    const town = await openTown();
    const bob = await town.signIn('bob', { os: first });
    const carol = await town.signIn('carol', { os: second }); // hers is the call that makes way
    for (const each of [bob, carol]) await canBeWoken(each);
    await carol.nuvra.setAccountSetting('privacy.dnd', true);
    await carol.nuvra.setAccountSetting('privacy.rejectNonContacts', true);
    dial(bob, carol.address);
    dial(carol, bob.address);
    await talk(bob, carol);
    await expect.poll(() => [bob, carol].map(({ nuvra }) => nuvra.callKeeper!.countCalls)).toEqual([1, 1]);
    for (const { nuvra, phone } of [bob, carol])
      await expect.poll(() => phone.view().calls).toMatchObject([{ uuid: nuvra._idOnScreen(), state: 'active' }]);
    bob.nuvra.hangupCall(callOf(bob), 'user_hangup_call');
    await isAtRest(bob, carol);
    expect([bob, carol].map(({ nuvra }) => nuvra.state.missedCalls)).toEqual([[], []]);
  },
);

test.each(['alice', 'bob'] as const)(
  '%s, who is about to call and is called by the same person, talks at once, and stays muted',
  async (who) => {
    const { alice, bob } = await aliceAndBob();
    const [hesitant, other] = who === 'alice' ? [alice, bob] : [bob, alice];
    void hesitant.nuvra.callKeepStartCall(other.address, { audio: true, video: true, muted: true }); // the countdown runs
    await expect.poll(() => hesitant.nuvra.state.localMedia).not.toBeNull();
    dial(other, hesitant.address);
    await talk(alice, bob);
    const [microphone] = hesitant.nuvra.state.currentCall!.getLocalStreams()[0]!.getAudioTracks();
    expect([microphone!.enabled, hesitant.nuvra._isCallMuted()]).toEqual([false, true]);
    await expect.poll(() => hesitant.phone.view().calls).toMatchObject([{ state: 'active', muted: true }]);
    await hesitant.shows('Enable your camera?'); // it was to be a video call
  },
);

test('a call that is lost after its user has accepted it is answered when it comes again', async () => {
  const { alice, bob } = await aliceAndBob();
  let open!: () => void;
  const opened = new Promise<void>((ready) => (open = ready));
  openSlowly(bob, () => opened);
  dial(alice, bob.address);
  await answer(bob);
  await expect.poll(() => bob.nuvra.callOnScreen?.kind).toBe('answering');
  bob.loseNetwork();
  await expect.poll(() => bob.nuvra.callKeeper!.countCalls).toBe(0);
  open();
  bob.regainNetwork();
  await talk(alice, bob);
});

test('an iPhone whose app ends before the answer has left rings anew', async () => {
  const { alice, bob } = await aliceAndBob();
  dial(alice, bob.address);
  await answer(bob);
  bob.kill();
  await bob.open();
  await answer(bob);
  await talk(alice, bob);
});

/** The moment in which the answer is given. */
async function losesNetworkAtAnswer(bob: Handset): Promise<void> {
  const { uuid } = await ringsAt(bob);
  const call = bob.nuvra.callKeeper!._calls.get(uuid) as Call;
  const give = call.answer.bind(call);
  call.answer = (options) => (give(options), bob.loseNetwork());
  bob.phone.answerCall(uuid);
  await expect.poll(() => bob.nuvra.state.connection?.state).not.toBe('ready');
}

test('an answer that is on its way when the connection is lost arrives later', async () => {
  const { alice, bob } = await aliceAndBob();
  dial(alice, bob.address);
  await losesNetworkAtAnswer(bob);
  bob.regainNetwork();
  await talk(alice, bob);
});

test('an answer that arrives after the caller has given up leaves nothing open', async () => {
  const { alice, bob } = await aliceAndBob();
  dial(alice, bob.address);
  await losesNetworkAtAnswer(bob);
  alice.nuvra.hangupCall(callOf(alice), 'user_cancel_call');
  await isAtRest(alice);
  bob.regainNetwork();
  await isAtRest(bob);
});

test.each(['android', 'ios'] as const)('whoever signs out at once after answering on %s answers nobody', async (os) => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os, permissions: 'granted' })];
  await canBeWoken(bob);
  dial(alice, bob.address);
  await answer(bob);
  bob.nuvra.logout();
  await expect.poll(() => alice.nuvra.state.currentCall).toBeNull();
  await expect.poll(() => bob.phone.view().inUse.microphone).toBe(false);
  expect(bob.nuvra.callKeeper!._acceptedCalls.size).toBe(0); // it belongs to whoever signs in next
});
