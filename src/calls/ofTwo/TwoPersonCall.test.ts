// @vitest-environment node
import { expect, test, vi } from 'vitest';
import { type FakeCall, fakeCall } from '../../../test/fakeCall';
import { fakeCallHost } from '../../../test/fakeCallHost';
import { memoryPhone, startRun } from '../../../test/memoryPhone';
import { phone, usePhone } from '../../platform/phone';
import { TwoPersonCall } from './TwoPersonCall';

usePhone(startRun(memoryPhone('calls')).phone);

const openMedia = (video = false): Promise<MediaStream> => phone.webrtc!.getUserMedia({ audio: true, video });
const ringing = (): FakeCall => fakeCall({ state: 'incoming', direction: 'incoming', answer: vi.fn() });

test('a call is placed once: when the user wants it, there is a microphone and the server knows the phone', async () => {
  const host = fakeCallHost();
  const target = '+31 20 765 43 21@alpha.test';
  const call = TwoPersonCall.dialled(host, { id: 'one', target, video: false, atOnce: false });
  const localMedia = await openMedia();
  Object.assign(host.state, { localMedia });
  call.proceed();
  Object.assign(host.state, { registrationState: 'registering' });
  call.start();
  expect(host.state.account!.call).not.toHaveBeenCalled();
  Object.assign(host.state, { registrationState: 'registered' });
  call.proceed();
  call.proceed();
  expect(host.state.account!.call).toHaveBeenCalledExactlyOnceWith(
    '0031207654321@alpha.test',
    expect.objectContaining({
      id: 'one',
      localStream: localMedia,
      headers: expect.arrayContaining([{ name: 'X-Nuvra-Device-Id', value: 'device' }]) as unknown,
    }),
  );
});

test('a video call of somebody who refuses the camera shows so before it is placed', async () => {
  const host = fakeCallHost({ localMedia: await openMedia() });
  const call = TwoPersonCall.dialled(host, { id: 'one', target: 'bob@alpha.test', video: true, atOnce: false });
  const changed = vi.fn(() => call.pictures.showsVideo);
  call.watch(changed);
  call.proceed();
  expect(changed).toHaveLastReturnedWith(false);
});

test('an accepted call is answered once, as soon as there is a microphone; offered anew, it is answered anew', async () => {
  const host = fakeCallHost();
  const [first, again] = [ringing(), ringing()];
  const call = TwoPersonCall.accepted(host, first, { video: false, camera: 'shown' });
  call.proceed();
  expect(first.answer).not.toHaveBeenCalled();
  Object.assign(host.state, { localMedia: await openMedia() });
  call.proceed();
  call.proceed();
  expect(first.answer).toHaveBeenCalledTimes(1);
  call.take(again);
  expect(again.answer).toHaveBeenCalledTimes(1);
});

test('an answer that fails ends the call', async () => {
  const host = fakeCallHost();
  const broken = ringing();
  vi.mocked(broken.answer).mockImplementation(() => {
    throw new Error('Invalid state for answering session');
  });
  Object.assign(host.state, { localMedia: await openMedia() });
  TwoPersonCall.accepted(host, broken, { video: false, camera: 'shown' }).proceed();
  expect(host.hangupCall).toHaveBeenCalledExactlyOnceWith('one', 'answer_failed');
});

test('who calls with video is not seen by somebody who answers with sound alone, whatever they look at', async () => {
  const localMedia = await openMedia(true);
  const placed = fakeCall({
    state: 'progress',
    getLocalStreams: () => [localMedia],
    remoteMediaDirections: { video: ['recvonly'] },
  });
  const host = fakeCallHost({ localMedia });
  vi.mocked(host.state.account!.call).mockReturnValue(placed);
  const call = TwoPersonCall.dialled(host, { id: 'one', target: 'bob@alpha.test', video: true, atOnce: true });
  call.proceed();
  placed.becomes('established');
  expect(localMedia.getTracks().map(({ kind, readyState }) => [kind, readyState])).toEqual([
    ['audio', 'live'],
    ['video', 'ended'],
  ]);
  expect(call.pictures.showsVideo).toBe(false);
});

test("the other side's picture opens no camera behind a chat, and the question waits for the user", async () => {
  const established = fakeCall({ answerUpdate: vi.fn() });
  const openCamera = vi.spyOn(phone.webrtc!, 'getUserMedia');
  const host = { ...fakeCallHost(), currentRoute: '/ready' };
  const { pictures } = TwoPersonCall.accepted(host, established, { video: false, camera: 'shown' });
  established.emit('updateRequest', { remoteMediaDirections: { video: ['sendrecv'] } });
  await expect.poll(() => vi.mocked(established.answerUpdate).mock.calls).toEqual([[{}]]);
  established.emit('mediaUpdated', { hasLocalVideo: false, hasRemoteVideo: true });
  expect(openCamera).not.toHaveBeenCalled();
  expect(pictures).toMatchObject({ hasVideo: true, showsVideo: false, question: 'beforePicture' });
});

test('who insists on keys is led back to the call when there are none, and decides whether it goes on', () => {
  const host = fakeCallHost();
  const established = fakeCall();
  const call = TwoPersonCall.accepted(host, established, { video: false, camera: 'shown' });
  expect(established.emit('zrtpMandatoryFailed', { reason: 'timeout', detail: '' })).toBe(true);
  expect([call.lacksKeys, vi.mocked(host.goBackToCall).mock.calls.length]).toEqual([true, 1]);
  call.goOnWithoutKeys();
  expect(call.lacksKeys).toBe(false);
});

test('an answer that the phone could not give does not leave with the microphone of something else', async () => {
  const host = fakeCallHost();
  const left = ringing();
  const call = TwoPersonCall.accepted(host, left, { video: false, camera: 'shown' });
  vi.spyOn(host, '_idOnScreen').mockReturnValue('a room');
  Object.assign(host.state, { localMedia: await openMedia() });
  call.proceed();
  expect(left.answer).not.toHaveBeenCalled();
});
