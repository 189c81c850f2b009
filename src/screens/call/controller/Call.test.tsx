import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { callSurroundings } from '../../../../test/callSurroundings';
import { type Drawn, drawOnPhone } from '../../../../test/drawOnPhone';
import { type FakeCall, fakeCall } from '../../../../test/fakeCall';
import { fakeCallHost } from '../../../../test/fakeCallHost';
import { TwoPersonCall } from '../../../calls/ofTwo/TwoPersonCall';
import { phone } from '../../../platform/phone';
import { Call } from './Call';

let screen: Drawn;
/** An audio call in which both talk. */
let call: FakeCall;
beforeEach(async () => {
  call = fakeCall({ addVideo: vi.fn(), answerUpdate: vi.fn(), sendMessage: vi.fn() });
  screen = await drawOnPhone(null);
});
afterEach(async () => {
  vi.useRealTimers();
  await screen.leave();
});

/** The user has accepted it. */
async function draw(accepted: FakeCall, localMedia: MediaStream, video = false): Promise<TwoPersonCall> {
  const host = fakeCallHost({ localMedia });
  const callOfTwo = TwoPersonCall.accepted(host, accepted, { video, camera: 'asked' });
  callOfTwo.proceed();
  await screen.draw(
    <Call
      key={phone.crypto.uuid()}
      {...callSurroundings}
      callOfTwo={callOfTwo}
      targetUri=""
      callerName={null}
      localMedia={localMedia}
      phoneBook={[]}
      reconnectingCall={false}
      terminatedReason={null}
      hangupCall={() => undefined}
    />,
  );
  return callOfTwo;
}
const openMedia = (video = false): Promise<MediaStream> => phone.webrtc!.getUserMedia({ audio: true, video });
const isOpen = (stream: MediaStream): boolean => stream.getTracks().some(({ readyState }) => readyState === 'live');

test('the user sees the own picture before the other side does', async () => {
  await draw(call, await openMedia());
  await screen.press('Add video');
  await screen.waitFor('Enable your camera?');
  expect(call.addVideo).not.toHaveBeenCalled();
  await screen.press('Cancel');
  expect(screen.phone.controls.view().inUse.camera).toBe(false);
  await screen.press('Add video');
  await screen.waitFor('Enable your camera?');
  await screen.press('Enable camera');
  const [{ localStream }] = vi.mocked(call.addVideo).mock.lastCall!;
  expect(localStream.getVideoTracks()[0]).toMatchObject({ enabled: true, readyState: 'live' });
  expect(screen.text()).not.toContain('Enable your camera?');
});

test.each([
  ['the call has ended', () => call.becomes('terminated')],
  ['the user has left the screen', () => screen.draw(null)],
])('a camera that opens when %s closes at once', async (_, happens) => {
  let open!: (stream: MediaStream) => void;
  await draw(call, await openMedia());
  vi.spyOn(phone.webrtc!, 'getUserMedia').mockReturnValueOnce(new Promise((opened) => (open = opened)));
  await screen.press('Add video');
  await screen.settle(happens);
  const stream = await openMedia(true);
  await screen.settle(() => open(stream));
  expect(isOpen(stream)).toBe(false);
  expect(screen.text()).not.toContain('Enable your camera?');
});

test("the other side's picture is always welcome, and the own camera joins without showing anything", async () => {
  await draw(call, await openMedia());
  const ask = (direction: RTCRtpTransceiverDirection): Promise<void> =>
    screen.settle(() => call.emit('updateRequest', { remoteMediaDirections: { video: [direction] } }));
  const answers = vi.mocked(call.answerUpdate).mock;
  await ask('inactive');
  expect(answers.lastCall).toEqual([{}]);
  await ask('sendrecv');
  await expect.poll(() => answers.calls).toHaveLength(2);
  expect(answers.lastCall![0].localStream!.getVideoTracks()[0]).toMatchObject({ readyState: 'live' });
  expect(call.gate.lets.video).toBe(false);
  await screen.settle(() => screen.phone.controls.setPermission('camera', 'blocked'));
  await ask('sendrecv');
  await expect.poll(() => answers.calls).toHaveLength(3);
  expect(answers.lastCall).toEqual([{}]);
});

test('who accepts a video call decides about the camera, is seen in its picture alone, and after 20 seconds stays unseen', async () => {
  const videoCall = (): FakeCall =>
    (call = fakeCall({
      state: 'incoming',
      direction: 'incoming',
      answer: vi.fn(),
      remoteMediaDirections: { video: ['sendrecv'] },
    }));
  const localMedia = await openMedia(true);
  const isSeen = (): boolean => call.gate.lets.video;
  const { pictures: shown } = await draw(videoCall(), localMedia, true);
  expect(isSeen()).toBe(false);
  await screen.press('Video');
  expect(isSeen()).toBe(true);
  for (const isBack of [false, true]) {
    await screen.settle(() => shown.switchView());
    expect(isSeen()).toBe(isBack);
  }

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  const callOfTwo = await draw(videoCall(), localMedia, true);
  await screen.settle(() => vi.advanceTimersByTimeAsync(19_500));
  expect(screen.find('Video')).not.toBeNull();
  await screen.settle(() => vi.advanceTimersByTimeAsync(1000));
  expect(screen.find('Video')).toBeNull();
  expect(isSeen()).toBe(false);

  const { pictures } = callOfTwo;
  const asks = async (): Promise<boolean> => {
    await screen.settle(() => pictures.switchView());
    return screen.find('Enable your camera?') !== null;
  };
  expect(await asks()).toBe(true);
  await screen.press('Audio only');
  expect([await asks(), isSeen()]).toEqual([false, false]); // once is enough: now they only watch
});

test('who agrees to show the screen is asked by the phone itself, whatever else the call showed or asked', async () => {
  const localMedia = await openMedia(true);
  const incoming = fakeCall({
    state: 'incoming',
    direction: 'incoming',
    answer: vi.fn(),
    remoteMediaDirections: { video: ['sendrecv'] },
    sendMessage: vi.fn(),
    getLocalStreams: () => [localMedia],
  });
  const { pictures } = await draw(incoming, localMedia, true);
  await screen.settle(() => incoming.becomes('established'));
  expect(screen.find('Answer with video?')).not.toBeNull();
  incoming._nuvraPendingScreenShareStart = 'request';
  await screen.settle(() => pictures.lookAtPicture());
  await expect
    .poll(async () => {
      await screen.settle(() => new Promise((later) => setTimeout(later, 20)));
      return screen.phone.controls.view().questions.map(({ kind }) => kind);
    })
    .toEqual(['capture']);
  expect(screen.find('Answer with video?')).toBeNull();
  expect(incoming.gate.lets.video).toBe(false);
});
