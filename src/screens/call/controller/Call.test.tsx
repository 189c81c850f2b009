import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { callSurroundings } from '../../../../test/callSurroundings';
import { type Drawn, drawOnPhone } from '../../../../test/drawOnPhone';
import { type FakeCall, fakeCall } from '../../../../test/fakeCall';
import type { Account, Call as RtcCall, Connection } from '../../../nuvrartc/types';
import { phone } from '../../../platform/phone';
import { Call } from './Call';
import type { CallProps } from './CallProps';

const placed = fakeCall({ state: 'progress' });
const account = { id: 'alice@alpha.test', call: vi.fn(() => placed as RtcCall) };
const hangupCall = vi.fn();
const nothing = (): void => undefined;

const properties: CallProps = {
  ...callSurroundings,
  call: null,
  callUUID: 'one',
  targetUri: '+31 20 765 43 21@alpha.test',
  account: account as unknown as Account,
  connection: { state: 'ready' } as Connection,
  registrationState: 'registered',
  localMedia: null,
  iceServers: [],
  pstnRules: { replacePlus: '00' },
  userAgent: 'Test phone',
  deviceId: 'device',
  ABContacts: [],
  reconnectingCall: false,
  terminatedReason: null,
  skipCountdown: false,
  outgoingMediaIsVideo: false,
  callerName: null,
  hangupCall,
  shouldAdvertiseZrtpCapability: () => false,
  getVideoEncoderTarget: () => ({ width: null, height: null, frameRate: null }),
  reapplyVideoEncoderParams: nothing,
};

let screen: Drawn;
/** An audio call in which both talk. */
let call: FakeCall;
beforeEach(async () => {
  vi.clearAllMocks();
  call = fakeCall({ addVideo: vi.fn(), answerUpdate: vi.fn(), sendMessage: vi.fn() });
  screen = await drawOnPhone(null);
});
afterEach(async () => {
  vi.useRealTimers();
  await screen.leave();
});

/** Another key is another controller, as after a visit to the chat. */
const draw = (changes: Partial<CallProps>, key = 'first'): Promise<void> =>
  screen.draw(<Call key={key} {...properties} {...changes} />);
const openMedia = (video = false): Promise<MediaStream> => phone.webrtc!.getUserMedia({ audio: true, video });
const isOpen = (stream: MediaStream): boolean => stream.getTracks().some(({ readyState }) => readyState === 'live');

test('a call is placed once: when the user wants it, there is a microphone and the server knows the phone', async () => {
  const localMedia = await openMedia();
  await draw({});
  await screen.press('Start now');
  await draw({ localMedia, registrationState: 'registering' });
  expect(account.call).not.toHaveBeenCalled();
  await draw({ localMedia });
  await draw({ localMedia, call: placed });
  await draw({ localMedia, call: placed }, 'anew');
  expect(account.call).toHaveBeenCalledExactlyOnceWith(
    '0031207654321@alpha.test',
    expect.objectContaining({
      id: 'one',
      localStream: localMedia,
      headers: [
        { name: 'X-Nuvra-User-Agent', value: 'Test phone' },
        { name: 'X-Nuvra-Device-Id', value: 'device' },
      ],
    }),
  );
});

test('an accepted call is answered once, as soon as there is a microphone; offered anew, it is answered anew', async () => {
  const ringing = (): FakeCall => fakeCall({ state: 'incoming', direction: 'incoming', answer: vi.fn() });
  const [first, again] = [ringing(), ringing()];
  await draw({ call: first });
  expect(first.answer).not.toHaveBeenCalled();
  const localMedia = await openMedia();
  await draw({ call: first, localMedia });
  await draw({ call: first, localMedia }, 'anew');
  expect(first.answer).toHaveBeenCalledTimes(1);
  await draw({ call: again, localMedia }, 'anew');
  expect(again.answer).toHaveBeenCalledTimes(1);
});

test('an answer that fails ends the call', async () => {
  const answer = (): never => {
    throw new Error('Invalid state for answering session');
  };
  await draw({ call: fakeCall({ state: 'incoming', direction: 'incoming', answer }), localMedia: await openMedia() });
  expect(hangupCall).toHaveBeenCalledExactlyOnceWith('one', 'answer_failed');
});

test('the user sees the own picture before the other side does', async () => {
  await draw({ call, localMedia: await openMedia() });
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
  await draw({ call, localMedia: await openMedia() });
  vi.spyOn(phone.webrtc!, 'getUserMedia').mockReturnValueOnce(new Promise((opened) => (open = opened)));
  await screen.press('Add video');
  await screen.settle(happens);
  const stream = await openMedia(true);
  await screen.settle(() => open(stream));
  expect(isOpen(stream)).toBe(false);
  expect(screen.text()).not.toContain('Enable your camera?');
});
test("the other side's picture is always welcome, and the own camera joins without showing anything", async () => {
  await draw({ call, localMedia: await openMedia() });
  const ask = (direction: RTCRtpTransceiverDirection): Promise<void> =>
    screen.settle(() => call.emit('updateRequest', { remoteMediaDirections: { video: [direction] } }));
  const answers = vi.mocked(call.answerUpdate).mock;
  await ask('inactive');
  expect(answers.lastCall).toEqual([{}]);
  await ask('sendrecv');
  await expect.poll(() => answers.calls).toHaveLength(2);
  expect(answers.lastCall![0].localStream!.getVideoTracks()[0]).toMatchObject({ enabled: false, readyState: 'live' });
  await screen.settle(() => screen.phone.controls.setPermission('camera', 'blocked'));
  await ask('sendrecv');
  await expect.poll(() => answers.calls).toHaveLength(3);
  expect(answers.lastCall).toEqual([{}]);
});

test('who accepts a video call decides about the camera, and after 20 seconds stays unseen', async () => {
  const videoCall = (): FakeCall =>
    fakeCall({
      state: 'incoming',
      direction: 'incoming',
      answer: vi.fn(),
      remoteMediaDirections: { video: ['sendrecv'] },
    });
  const localMedia = await openMedia(true);
  const isSeen = (): boolean => localMedia.getVideoTracks()[0]!.enabled;
  await draw({ call: videoCall(), localMedia, videoMuted: true });
  expect(isSeen()).toBe(false);
  await screen.press('Video');
  expect(isSeen()).toBe(true);

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  await draw({ call: videoCall(), localMedia, videoMuted: true }, 'next');
  await screen.settle(() => vi.advanceTimersByTimeAsync(19_500));
  expect(screen.find('Video')).not.toBeNull();
  await screen.settle(() => vi.advanceTimersByTimeAsync(1000));
  expect(screen.find('Video')).toBeNull();
  expect(isSeen()).toBe(false);
});

test('who agrees to show the screen is asked by the phone itself, whatever else the call showed or asked', async () => {
  const localMedia = await openMedia(true);
  const incoming = fakeCall({
    direction: 'incoming',
    remoteMediaDirections: { video: ['sendrecv'] },
    sendMessage: vi.fn(),
    getLocalStreams: () => [localMedia],
  });
  await draw({ call: incoming, localMedia, videoMuted: true });
  expect(screen.find('Answer with video?')).not.toBeNull();
  incoming._nuvraPendingScreenShareStart = 'request';
  await screen.settle(() => phone.events.emit('nuvraScreenShareRequested', { callId: 'one', requestId: 'request' }));
  await expect
    .poll(async () => {
      await screen.settle(() => new Promise((later) => setTimeout(later, 20)));
      return screen.phone.controls.view().questions.map(({ kind }) => kind);
    })
    .toEqual(['capture']);
  expect(screen.find('Answer with video?')).toBeNull();
  expect(localMedia.getVideoTracks()[0]?.enabled).toBe(false);
});
