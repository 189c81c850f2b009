import { expect, test, vi } from 'vitest';
import type { Call } from '../src/nuvrartc/types';
import { befriend, type Handset, openTown, type Town } from './kit';
import { answer, canBeWoken, dial, isAtRest, notesOf, refuse, ringsAt, talk } from './kit/calling';

async function aliceCallsBob(): Promise<{ town: Town; alice: Handset; bob: Handset }> {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios' })];
  await befriend(alice, 'bob');
  dial(alice, bob.address);
  await ringsAt(bob);
  return { town, alice, bob };
}
const callOf = ({ nuvra }: Handset): string => nuvra.state.currentCall!.id;

test('a call goes on while the server is away, and its end arrives afterwards', async () => {
  const { town, alice, bob } = await aliceCallsBob();
  await answer(bob);
  await talk(alice, bob);
  await town.server.controls.cutSockets();
  await expect.poll(() => alice.nuvra.state.registrationState).not.toBe('registered');
  await talk(alice, bob);
  bob.nuvra.hangupCall(callOf(bob), 'user_hangup_call');
  await isAtRest(alice, bob);
  for (const each of [alice, bob]) await expect.poll(() => notesOf(each)).toHaveLength(1);
});

test('calls that ring while the connection is lost ring on, and can be answered', async () => {
  const { town, alice, bob } = await aliceCallsBob();
  const carol = await town.signIn('carol');
  dial(carol, bob.address);
  await ringsAt(bob, 'carol');
  bob.loseNetwork();
  await expect.poll(() => bob.nuvra.callKeeper!.countCalls).toBe(0);
  bob.regainNetwork();
  await expect.poll(() => bob.nuvra.callKeeper!.countCalls).toBe(2);
  await answer(bob, 'alice');
  await talk(alice, bob);
  await answer(bob, 'carol');
  await talk(carol, bob);
});

test('a second call that is given up before it is here leaves the talk as it is', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { permissions: 'granted' })];
  const carol = await town.signIn('carol');
  await canBeWoken(bob);
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  const { controls } = town.server;
  await controls.disturbRegistrations({ account: bob.address });
  await controls.cutSockets(bob.address);
  await expect.poll(() => bob.nuvra.state.registrationState).not.toBe('registered');
  dial(carol, bob.address);
  bob.phone.answerCall((await ringsAt(bob, 'carol')).uuid);
  await expect.poll(() => bob.nuvra._pushAcceptGate).not.toBeNull();
  carol.nuvra.hangupCall(carol.nuvra._idOnScreen(), 'user_hangup_call');
  await expect.poll(() => bob.nuvra._pushAcceptGate).toBeNull();
  expect(bob.nuvra.currentRoute).toBe('/call');
  await talk(alice, bob);
});

test('a call that was lost while it rang is among the missed ones', async () => {
  const { alice, bob } = await aliceCallsBob();
  const later = vi.spyOn(bob.nuvra._session, 'after');
  bob.loseNetwork();
  await expect.poll(() => later.mock.calls.some(([ms]) => ms === 30_000)).toBe(true);
  later.mock.calls.find(([ms]) => ms === 30_000)![1]();
  await expect
    .poll(() => bob.nuvra.lookupContact(alice.address))
    .toMatchObject({ tags: expect.arrayContaining(['missed']), unread: [expect.any(String)] });
});

test('who is called again from the screen of an ended call hears the caller', async () => {
  const { alice, bob } = await aliceCallsBob();
  await refuse(bob);
  await expect.poll(() => alice.nuvra.state.currentCall).toBeNull();
  expect(alice.nuvra.currentRoute).toBe('/call');
  dial(alice, bob.address);
  expect(alice.nuvra.state.localMedia).toBeNull(); // the microphone of the ended call is closed
  await answer(bob);
  await talk(alice, bob);
});

test('a lost call is placed again once, however many notice it', async () => {
  const { alice, bob } = await aliceCallsBob();
  await answer(bob);
  await talk(alice, bob);
  const lost = callOf(alice);
  const place = vi.spyOn(alice.nuvra, 'startCall');
  alice.nuvra._recordingAnswers.set(lost, 'declined');
  alice.nuvra.hangupCall(lost, 'outgoing_connection_failed');
  alice.nuvra.hangupCall(lost, 'outgoing_connection_failed');
  expect(alice.nuvra.state).toMatchObject({ reconnectingCall: true, currentCall: null });
  await answer(bob);
  await talk(alice, bob);
  expect(place).toHaveBeenCalledOnce();
  expect(callOf(alice)).not.toBe(lost);
  expect(alice.nuvra._recordingAnswers.get(callOf(alice))).toBe('declined'); // nobody asks once more
});

test('a muted call that is lost behind the chat is placed again, and stays muted', async () => {
  const { alice, bob } = await aliceCallsBob();
  await answer(bob);
  await talk(alice, bob);
  const lost = callOf(alice);
  alice.nuvra.toggleMute(lost, true);
  alice.nuvra.goBackToHomeFromCall();
  (bob.nuvra.state.currentCall as Call).sendMessage('', 'application/nuvra-media-lost');
  await answer(bob);
  await talk(alice, bob);
  const { currentCall } = alice.nuvra.state;
  const microphones = currentCall!.getLocalStreams()[0]!.getAudioTracks();
  expect([alice.nuvra._isCallMuted(), ...microphones.map(({ enabled }) => enabled)]).toEqual([true, false]);
  expect(alice.phone.view().calls).toMatchObject([{ uuid: currentCall!.id, muted: true }]);
  expect(currentCall!.id).not.toBe(lost);
});

const questions = (): number => document.querySelectorAll('[aria-label="Answer with video?"]').length;

/** Alice has called with video, and bob has answered with sound alone. */
async function inHalfAVideoCall(): Promise<{ alice: Handset; bob: Handset }> {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { permissions: 'granted' })];
  await canBeWoken(bob);
  dial(alice, bob.address, { video: true });
  bob.phone.answerCall((await ringsAt(bob)).uuid, 'audio');
  await talk(alice, bob);
  return { alice, bob };
}

test('a video call that was answered with sound alone is still one after a visit to the chat', async () => {
  const { alice, bob } = await inHalfAVideoCall();
  for (const { nuvra } of [alice, bob]) nuvra.goBackToHomeFromCall();
  for (const { nuvra } of [alice, bob]) nuvra.goBackToCall();
  for (const each of [alice, bob]) await each.shows('Record call');
  expect(questions()).toBe(0);
});

test('whoever comes back to a call that has got a picture meanwhile can show themselves too', async () => {
  const { alice, bob } = await aliceCallsBob();
  await answer(bob);
  await talk(alice, bob);
  bob.nuvra.goBackToHomeFromCall();
  const call = (by: Handset): Call => by.nuvra.state.currentCall as Call;
  call(alice).addVideo({ localStream: await alice.platform.webrtc!.getUserMedia({ video: true }) });
  const directions = (): unknown[] =>
    call(bob)
      ._pc!.getTransceivers()
      .map(({ currentDirection }) => currentDirection);
  await expect.poll(directions).toEqual(['sendrecv', 'sendrecv']);
  bob.nuvra.goBackToCall();
  await expect.poll(questions).toBe(1);
  document.querySelector<HTMLElement>('[aria-label="Answer with video?"] [aria-label="Video"]')!.click();
  await expect
    .poll(
      () =>
        call(bob)
          .getSenders()
          .find(({ track }) => track?.kind === 'video')?.track?.enabled,
    )
    .toBe(true);
});

test('whoever mutes on the card at once after the answer is not heard', async () => {
  const { alice, bob } = await aliceCallsBob();
  const { uuid } = await ringsAt(bob);
  bob.phone.answerCall(uuid);
  bob.phone.muteCall(uuid, true);
  await talk(alice, bob);
  const [microphone] = bob.nuvra.state.currentCall!.getLocalStreams()[0]!.getAudioTracks();
  expect([bob.nuvra._isCallMuted(), microphone!.enabled]).toEqual([true, false]);
});

test('whoever mutes the card of a second call while the first one still ends is not heard', async () => {
  const { alice, bob, town } = await aliceCallsBob();
  const carol = await town.signIn('carol');
  await answer(bob);
  await talk(alice, bob);
  dial(carol, bob.address);
  const { uuid } = await ringsAt(bob, 'carol');
  bob.phone.answerCall(uuid);
  bob.phone.muteCall(uuid, true);
  await expect.poll(() => bob.nuvra.state.currentCall?.id).toBe(uuid);
  await talk(carol, bob);
  const [microphone] = bob.nuvra.state.currentCall!.getLocalStreams()[0]!.getAudioTracks();
  expect([bob.nuvra._isCallMuted(), microphone!.enabled]).toEqual([true, false]);
});

test('after an answer with sound alone, a lost call asks nobody for a picture again', async () => {
  const { alice, bob } = await inHalfAVideoCall();
  const lost = callOf(alice);
  alice.nuvra.hangupCall(lost, 'outgoing_connection_failed');
  expect(await ringsAt(bob)).toMatchObject({ hasVideo: false });
  await answer(bob);
  await talk(alice, bob);
  expect(callOf(alice)).not.toBe(lost);
  expect([questions(), alice.phone.view().inUse.camera]).toEqual([0, false]);
});

test('a call that is lost behind the chat leaves it open, also when the next one rings', async () => {
  const { alice, bob } = await aliceCallsBob();
  await answer(bob);
  await talk(alice, bob);
  bob.nuvra.goBackToHomeFromCall();
  bob.nuvra.hangupCall(callOf(bob), 'connection_failed');
  await expect.poll(() => alice.nuvra.state.currentCall).toBeNull();
  dial(alice, bob.address);
  await ringsAt(bob);
  expect(bob.nuvra.state.selectedContact?.uri).toBe(alice.address);
});

test('a call of which the server says nothing is given up, and the chat tells why', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const { _session, state } = alice.nuvra;
  state.account!.on('outgoingCall', (call) => void Object.assign(call, { _received: () => undefined }));
  const later = vi.spyOn(_session, 'after');
  dial(alice, 'bob@alpha.test');
  await expect.poll(() => alice.nuvra.state.currentCall?.state).toBe('progress');
  later.mock.calls.find(([ms]) => ms === 60_000)![1]();
  await isAtRest(alice);
  await expect.poll(() => notesOf(alice)).toEqual(['outgoing audio call ended (Call timeout)']);
});

test('keys that were pressed during a call reach the other side, and no log', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const lines = vi.spyOn(console, 'log');
  dial(alice, 'echo@alpha.test');
  await talk(alice);
  for (const key of ['4', '7', '1', '1']) alice.nuvra.callKeepSendDtmf(key);
  await expect.poll(() => town.server.controls.digitsOf('echo@alpha.test')).toBe('4711');
  const told = lines.mock.calls.map((line) => line.join(' ')).filter((line) => /dtmf/i.test(line));
  expect(told.length).toBeGreaterThan(0);
  expect(told.filter((line) => /(^|\s)[47]($|\s)/.test(line))).toEqual([]);
});

test('without a microphone nobody is called, and the user learns where to allow it', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios' })];
  alice.phone.setPermission('microphone', 'blocked');
  dial(alice, bob.address);
  await alice.shows('Microphone permission denied');
  await isAtRest(alice, bob);
  await expect.poll(() => document.body.textContent).toContain('Open Nuvra App Permissions?');
});

test('the auto-dialer lets no sound out without "Audio", and rests when its owner hangs up on the card', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  alice.nuvra.startAutoDialer({ uri: 'echo@alpha.test' }, { redialSeconds: 1, audio: false, video: true });
  await talk(alice);
  const [microphone] = alice.nuvra.state.currentCall!.getLocalStreams()[0]!.getAudioTracks();
  expect(microphone!.enabled).toBe(false);
  alice.phone.endCall(callOf(alice));
  await isAtRest(alice);
  expect(alice.nuvra.state.autoDialerUri).toBeNull();
});

test('whoever signs out during a call hangs up, and the auto-dialer does not call from the next account', async () => {
  const { alice, bob } = await aliceCallsBob();
  alice.nuvra.hangupCall(callOf(alice), 'user_cancel_call');
  await isAtRest(alice, bob);
  alice.nuvra.startAutoDialer({ uri: bob.address }, { redialSeconds: 1, video: false });
  await answer(bob);
  await talk(alice, bob);
  const { _autodialer: dialer } = alice.nuvra;
  const stop = vi.spyOn(dialer!, 'stop');
  alice.nuvra.logout();
  expect(stop).toHaveBeenCalledOnce();
  expect(alice.phone.view().inUse).toEqual({ camera: false, microphone: false });
  await isAtRest(bob);
  expect(alice.nuvra.state).toMatchObject({ currentCall: null, autoDialerUri: null });
});

test.each([
  ['during a call', 'established'],
  ['while the phone waits for its camera', null],
])('a camera that is allowed after the hang-up is closed at once, %s', async (_, state) => {
  const { alice, bob } = await aliceCallsBob();
  if (state) {
    await answer(bob);
    await talk(alice, bob);
  }
  const late = alice.nuvra.getLocalMedia({ audio: true, video: true }, '/call');
  alice.nuvra.hangupCall(callOf(alice), 'user_hangup_call');
  await late;
  await isAtRest(alice, bob);
});
