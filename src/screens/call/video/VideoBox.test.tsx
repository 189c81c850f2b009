import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MemoryTrack } from '../../../../phone/memory/media/MemoryTrack';
import { callSurroundings } from '../../../../test/callSurroundings';
import { type Drawn, drawOnPhone } from '../../../../test/drawOnPhone';
import { type FakeCall, fakeCall } from '../../../../test/fakeCall';
import { statsRecord } from '../../../../test/statsRecord';
import type { Contact } from '../../../contacts/contact';
import { phone } from '../../../platform/phone';
import { VideoBox, type VideoBoxProps } from './VideoBox';

let screen: Drawn;
let call: FakeCall;
let own: MediaStream;
let remote: MemoryTrack;
const saveVideoCallPrefs = vi.fn();
const stayUnseen = vi.fn();

const draw = (changes: Partial<VideoBoxProps> = {}, key = 'first'): Promise<void> =>
  screen.draw(
    <VideoBox
      key={key}
      {...callSurroundings}
      call={call}
      remoteUri="bob@alpha.test"
      remoteDisplayName="Bob"
      photo={null}
      remoteUserAgent={null}
      localMedia={null}
      reconnectingCall={false}
      terminatedReason={null}
      awaitingUserCallStart={false}
      confirmStartCall={() => undefined}
      hangupCall={() => undefined}
      callHasVideo
      startVideo={() => undefined}
      switchCallView={() => undefined}
      saveVideoCallPrefs={saveVideoCallPrefs}
      asksForCamera={false}
      showMyself={() => undefined}
      stayUnseen={stayUnseen}
      lacksKeys={false}
      goOnWithoutKeys={() => undefined}
      {...changes}
    />,
  );
const pass = (seconds: number): Promise<void> =>
  screen.settle(() => vi.advanceTimersByTimeAsync(Math.round(seconds * 1000)));
const has = (label: string): boolean => screen.find(label) !== null;
const choose = async (entry: string): Promise<void> => {
  await screen.press('Camera');
  await screen.press(entry);
};
/** As a finger does, without moving. */
const tapPicture = (): Promise<void> =>
  screen.settle(() => {
    const picture = screen.find('Video') ?? screen.find('Shared screen')!;
    for (const type of ['mousedown', 'mouseup'])
      picture.dispatchEvent(new MouseEvent(type, { bubbles: true, clientX: 50, clientY: 50, button: 0, buttons: 1 }));
  });

beforeEach(async () => {
  vi.clearAllMocks();
  screen = await drawOnPhone(null);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  own = await phone.webrtc!.getUserMedia({ audio: true, video: true });
  remote = new MemoryTrack('video', 'remote');
  const theirs = phone.webrtc!.createStream([remote as unknown as MediaStreamTrack]);
  call = fakeCall({
    sendMessage: vi.fn(),
    addVideo: vi.fn(),
    getSenders: () => [],
    getLocalStreams: () => [own],
    getRemoteStreams: () => [theirs],
  });
  own.getTracks().forEach((track) => call.gate.hold(track));
});
afterEach(async () => {
  vi.useRealTimers();
  await screen.leave();
});

test('the controls go by themselves, and stay when a tap has brought them back', async () => {
  await draw();
  await pass(3.9);
  expect(has('Hangup')).toBe(true);
  await pass(0.2);
  expect(has('Hangup')).toBe(false);
  expect(screen.phone.controls.view()).toMatchObject({ statusBar: { hidden: true }, isImmersive: true });
  await tapPicture();
  await pass(60);
  expect(has('Hangup')).toBe(true);
  await tapPicture();
  await draw({ systemMessage: 'No network' });
  expect(has('Hangup')).toBe(true);
  await pass(4.1);
  expect(has('Hangup')).toBe(false);
  await draw({ reconnectingCall: true });
  expect([has('Menu'), has('Hangup')]).toEqual([true, true]);
  await screen.draw(null);
  expect(screen.phone.controls.view()).toMatchObject({ statusBar: { hidden: false }, isImmersive: false });
});

test('a menu stays while its user reads it, and the controls go afterwards', async () => {
  await draw();
  await screen.press('Menu');
  await pass(10);
  expect(has('Swap video')).toBe(true);
  await screen.settle(() => screen.phone.controls.pressBack());
  await pass(5);
  expect([has('Menu'), has('Hangup')]).toEqual([false, false]);
});

test('the screen tells of the camera what is true, also when it is built anew', async () => {
  await draw();
  const [camera] = own.getVideoTracks() as [MediaStreamTrack];
  await choose('Back camera');
  expect(camera.getSettings().facingMode).toBe('environment');
  await draw({}, 'anew');
  expect(has('Self-view')).toBe(true);
  await screen.press('Camera');
  expect([has('Front camera'), has('Back camera')]).toEqual([true, false]);
  await screen.press('Stop video');
  expect([camera.enabled, has('Self-view')]).toEqual([false, false]);
  await choose('Front camera');
  expect([camera.enabled, camera.getSettings().facingMode, has('Self-view')]).toEqual([true, 'user', true]);
  expect(saveVideoCallPrefs).toHaveBeenLastCalledWith('bob@alpha.test', {
    last_camera: 'front',
    video_swapped: false,
    show_mirror: true,
  });
});

test('who has no camera is told so, and can open one', async () => {
  for (const track of own.getVideoTracks()) own.removeTrack(track);
  await draw();
  expect(has('Self-view')).toBe(false);
  await choose('Front camera');
  await pass(0);
  const [{ localStream }] = vi.mocked(call.addVideo).mock.lastCall!;
  expect(localStream.getVideoTracks()[0]).toMatchObject({ readyState: 'live', enabled: true });
});

test('whoever turns the camera on again sees themselves again', async () => {
  await draw();
  await choose('Hide mirror');
  await choose('Stop video');
  expect(has('Self-view')).toBe(false);
  await choose('Front camera');
  expect(has('Self-view')).toBe(true);
});

test('whoever is asked for the camera can also hang up, however long they think', async () => {
  await draw({ asksForCamera: true });
  await pass(10);
  expect([has('Hangup'), has('Self-view')]).toEqual([true, false]);
  await screen.press('Audio only');
  expect(stayUnseen).toHaveBeenCalledOnce();
});

test('a face never covers the own picture, and a shared screen always has the large place', async () => {
  await draw();
  await screen.settle(() => remote.end());
  expect(screen.text()).toContain('Bob');
  const covers = (): number => screen.text().split('Bob').length - 1;
  const [withBar, bar] = [covers(), 1];
  expect(withBar).toBeGreaterThan(bar);
  await choose('Swap video');
  expect(covers()).toBe(bar);
  await screen.settle(() => {
    call._remotePeerSharing = true;
    phone.events.emit('nuvraScreenSharingChanged', { callId: call.id, sharing: true });
  });
  expect([has('Shared screen'), has('Camera'), has('Hangup')]).toEqual([true, false, true]);

  // When both share, ending the own share comes before pointing.
  call._nuvraPeerCapabilities = ['pointer'];
  await draw();
  expect(has('Remote pointer')).toBe(true);
  call._nuvraScreenShare = { stop: vi.fn(), signalStop: vi.fn() };
  await draw();
  await screen.press('Stop screen share');
  expect(call._nuvraScreenShare.stop).toHaveBeenCalledOnce();
});

test('who comes back to a call whose other side has closed the camera finds a face, not a black picture', async () => {
  const covers = (): number => screen.text().split('Bob').length - 1;
  await draw();
  await pass(1);
  const live = covers();
  await screen.settle(() => remote.mute(true));
  expect(covers()).toBe(live); // the last frame stays for a while
  await draw({}, 'anew');
  expect(covers()).toBeGreaterThan(live);
});

test("the phone's own camera hides no news about the picture", async () => {
  await draw({ insets: { top: 47, right: 0, bottom: 34, left: 0 } });
  await pass(1);
  await screen.settle(() => remote.mute(true));
  await pass(5);
  expect(has('Hangup')).toBe(false);
  const news = document.querySelector('[role=status]')!;
  expect(news.textContent).toContain('Poor connection');
  expect(Number.parseFloat(getComputedStyle(news.parentElement!).top)).toBe(47);
});

test('two presses ask the phone once', async () => {
  await draw();
  await choose('Share screen');
  await choose('Share screen');
  await pass(0);
  expect(screen.phone.controls.view().questions.map(({ kind }) => kind)).toEqual(['capture']);
});

test('who wonders about the line reads its figures in the bar', async () => {
  await draw({ remoteUserAgent: 'Tesmo on a Pixel' });
  const tell = (): Promise<void> =>
    screen.settle(() => void call.statistics.emit('stats', statsRecord({ video: { packetRate: 50 } })));
  await tell();
  expect(screen.text()).not.toContain('⇣480k');
  await screen.press('Show bandwidth');
  await tell();
  expect(screen.text()).toContain('00:00  ⇡0 ⇣480k');
  expect(screen.text()).toContain('Tesmo on a Pixel');
});

test('only people whose phones know of rooms are invited into one', async () => {
  const contact = { name: 'Bob', publicKey: 'key', tags: [] as string[] } as unknown as Contact;
  await draw();
  expect(has('Escalate to conference')).toBe(false);
  await draw({ callContact: contact, remoteUri: '+31207654321' });
  expect(has('Escalate to conference')).toBe(false);
  await draw({ callContact: { ...contact, tags: ['test'] } });
  expect(has('Escalate to conference')).toBe(false);
  await draw({ callContact: contact });
  await screen.press('Escalate to conference');
  expect(screen.text()).toContain('Invite Bob into a video conference?');
});
