import { expect, test, vi } from 'vitest';
import type { Call } from '../src/nuvrartc/types';
import { befriend, type Handset, openTown, type Town } from './kit';
import { answer, dial, isAtRest, ringsAt, talk } from './kit/calling';
import { stopClock, passTime } from './kit/clock';

const WAIT = { interval: 5 };

/** Alice, with an Android phone, calls bob with video. */
async function inVideoCall(): Promise<{ town: Town; alice: Handset; bob: Handset }> {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios' })];
  await befriend(alice, 'bob');
  await befriend(bob, 'alice');
  dial(alice, bob.address, { video: true });
  await answer(bob);
  await talk(alice, bob);
  return { town, alice, bob };
}
const callOf = ({ nuvra }: Handset): Call => nuvra.state.currentCall as Call;
const cameraOf = (phone: Handset): MediaStreamTrack => callOf(phone).getLocalStreams()[0]!.getVideoTracks()[0]!;
const sentBy = (phone: Handset): MediaStreamTrack | null | undefined =>
  callOf(phone)
    .getSenders()
    .find(({ track }) => track?.kind === 'video')?.track;
const capture = ({ phone }: Handset): unknown => phone.view().capture;

function askForScreen(viewer: Handset, id: string, expires: unknown = Date.now() + 60_000): void {
  const body = JSON.stringify({ action: 'request', id, expires });
  callOf(viewer).sendMessage(body, 'application/nuvra-screen-sharing');
}
const asked = ({ nuvra }: Handset): unknown => nuvra.state.screenShareRequestModal.requestId;

/** Because the other side wants to see it. Then the phone itself asks. */
async function agreeToShare(by: Handset, viewer: Handset, id = 'one'): Promise<void> {
  askForScreen(viewer, id);
  await expect.poll(() => asked(by), WAIT).toBe(id);
  by.nuvra._acceptScreenShareRequest();
  by.nuvra._closeScreenShareRequestModal();
}
async function share(by: Handset, viewer: Handset): Promise<void> {
  await agreeToShare(by, viewer);
  by.phone.answer(await by.phone.whenAsked('capture'), true);
  await expect.poll(() => callOf(viewer)._remotePeerSharing, WAIT).toBe(true);
}

test('a caller who reads the chat when the call is answered can be asked for the screen too', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios' })];
  await befriend(alice, 'bob');
  dial(alice, bob.address);
  await ringsAt(bob);
  await expect.poll(() => alice.nuvra.state.currentCall, WAIT).not.toBeNull();
  alice.nuvra.goBackToHomeFromCall();
  await answer(bob);
  await talk(alice, bob);
  expect(alice.nuvra.currentRoute).toBe('/ready');
  await expect.poll(() => callOf(bob)._nuvraPeerCapabilities, WAIT).toContain('screen-sharing');
});

test('a screen takes the place of the camera, and gives it back as it was', async () => {
  const { alice, bob } = await inVideoCall();
  const camera = cameraOf(alice);
  callOf(alice).gate.let({ video: false });
  await share(alice, bob);
  expect([capture(alice), sentBy(alice)?.label]).toEqual(['running', 'Screen']);
  await expect.poll(() => alice.nuvra.currentRoute, WAIT).toBe('/ready');

  alice.phone.home();
  alice.phone.stopCapture();
  await expect.poll(() => alice.phone.view().place, WAIT).toBe('front');
  await expect.poll(() => callOf(bob)._remotePeerSharing, WAIT).toBe(false);
  expect([callOf(alice)._nuvraScreenShare, sentBy(alice), camera.enabled]).toEqual([undefined, camera, false]);
});

test('a camera that gives nothing after the share is opened anew', async () => {
  const { alice, bob } = await inVideoCall();
  const camera = cameraOf(alice);
  await share(alice, bob);
  const limited = vi.spyOn(alice.nuvra, 'reapplyVideoEncoderParams');
  alice.phone.freezeCamera(true);
  alice.phone.stopCapture();
  await expect.poll(() => sentBy(alice), WAIT).toBe(camera);
  await expect.poll(() => cameraOf(alice) === camera, { interval: 50 }).toBe(false);
  await expect.poll(() => sentBy(alice), WAIT).toBe(cameraOf(alice));
  await expect.poll(() => limited, WAIT).toHaveBeenCalledExactlyOnceWith(callOf(alice)); // as the user wants pictures sent
  expect([camera.readyState, cameraOf(alice).readyState]).toEqual(['ended', 'live']);
  alice.nuvra.hangupCall(callOf(alice).id, 'user_hangup_call');
  await isAtRest(alice, bob);
});

test('nothing is captured for a call that has ended while the phone still asked', async () => {
  const { alice, bob } = await inVideoCall();
  await agreeToShare(alice, bob);
  const question = await alice.phone.whenAsked('capture');
  bob.nuvra.hangupCall(callOf(bob).id, 'user_hangup_call');
  await isAtRest(alice, bob);
  alice.phone.answer(question, true);
  await expect.poll(() => capture(alice), WAIT).toBeNull();
  expect(alice.phone.view().questions).toEqual([]);
});

test('a shared screen ends with its call, and the other side hears of it once', async () => {
  const { alice, bob } = await inVideoCall();
  const told = vi.fn();
  bob.platform.events.on('nuvraScreenSharingChanged', told);
  await share(alice, bob);
  const call = callOf(alice);
  call._nuvraScreenShare!.signalStop();
  await expect.poll(() => told.mock.calls.length, WAIT).toBe(2);
  alice.nuvra.hangupCall(call.id, 'user_hangup_call');
  await isAtRest(alice, bob);
  expect(capture(alice)).toBeNull();
  expect(told).toHaveBeenCalledTimes(2);
});

test('a broadcast that its user never starts is given up, and the camera is back', async () => {
  const { alice, bob } = await inVideoCall();
  stopClock();
  const camera = cameraOf(bob);
  await agreeToShare(bob, alice);
  bob.phone.answer(await bob.phone.whenAsked('broadcast'), false);
  await expect.poll(() => [capture(bob), sentBy(bob)?.label], WAIT).toEqual(['waiting', 'Screen']);
  await expect.poll(() => callOf(alice)._remotePeerSharing, WAIT).toBe(true);
  passTime(21_000);
  const alert = await bob.phone.whenAsked('alert');
  expect(alert.asked.title).toBe('Screen sharing did not start');
  await expect.poll(() => sentBy(bob), WAIT).toBe(camera);
  expect(capture(bob)).toBeNull();
  await expect.poll(() => callOf(alice)._remotePeerSharing, WAIT).toBe(false);
});

test('who is asked for the screen answers once, and every way out refuses', async () => {
  const { alice, bob } = await inVideoCall();
  const answers = vi.fn();
  bob.platform.events.on<{ requestId: string; accepted: boolean }>(
    'nuvraScreenShareRequestResolved',
    ({ accepted, requestId }) => answers(requestId, accepted),
  );
  askForScreen(bob, 'late', Date.now() - 1);
  askForScreen(bob, 'odd', 'soon');
  askForScreen(bob, 'one', new Date(Date.now() + 60_000).toISOString());
  await expect.poll(() => asked(alice), WAIT).toBe('one');
  alice.nuvra._declineScreenShareRequest();
  alice.nuvra._closeScreenShareRequestModal();
  await expect.poll(() => answers.mock.calls, WAIT).toEqual([['one', false]]);
  askForScreen(bob, 'one');
  await agreeToShare(alice, bob, 'two');
  await expect.poll(() => answers.mock.lastCall, WAIT).toEqual(['two', true]);

  // Who shares already has agreed.
  alice.phone.answer(await alice.phone.whenAsked('capture'), true);
  await expect.poll(() => callOf(alice)._nuvraScreenShare, WAIT).toBeDefined();
  askForScreen(bob, 'three');
  await expect.poll(() => answers.mock.lastCall, WAIT).toEqual(['three', true]);
  expect(asked(alice)).toBeNull();
});
