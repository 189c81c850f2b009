import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { phone } from '../../platform/phone';
import { LocalMedia, type LocalMediaProps } from './LocalMedia';

const [confirmStartCall, hangupCall] = [vi.fn(), vi.fn()];
let screen: Drawn;
let camera: MediaStream;

const draw = (changes: Partial<LocalMediaProps> = {}): Promise<void> =>
  screen.draw(
    <LocalMedia
      localMedia={camera}
      media="video"
      remoteUri="bob@alpha.test"
      remoteDisplayName="Bob"
      awaitingUserCallStart
      confirmStartCall={confirmStartCall}
      hangupCall={hangupCall}
      availableAudioDevices={['BUILTIN_EARPIECE', 'BUILTIN_SPEAKER']}
      {...changes}
    />,
  );
const pass = (ms: number): Promise<void> => screen.settle(() => vi.advanceTimersByTimeAsync(ms));

beforeEach(async () => {
  vi.clearAllMocks();
  screen = await drawOnPhone(null);
  camera = await phone.webrtc!.getUserMedia({ video: true });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  await draw();
});
afterEach(async () => {
  vi.useRealTimers();
  await screen.leave();
});

test('a video call starts after six seconds, in which menus stop the clock', async () => {
  await pass(2000);
  await screen.press('Camera');
  await pass(10_000);
  await screen.press('Audio device: Audio device');
  await pass(10_000);
  expect(screen.find('Starts in 4 seconds')?.childElementCount).toBe(6);
  await screen.press('Close menu');
  expect(screen.find('Starts in 4 seconds')?.childElementCount).toBe(4);
  await pass(3900);
  expect(confirmStartCall).not.toHaveBeenCalled();
  await pass(200);
  expect(confirmStartCall).toHaveBeenCalledTimes(1);
});

test.each([
  ['Start now', 1],
  ['Hangup', 0],
])('after "%s" the clock starts nothing more', async (button, starts) => {
  await screen.press(button);
  await pass(10_000);
  expect(confirmStartCall).toHaveBeenCalledTimes(starts);
});

test('the user chooses what the others will see', async () => {
  const [track] = camera.getVideoTracks();
  const choose = async (entry: string): Promise<void> => {
    await screen.press('Camera');
    await screen.press(entry);
  };
  await choose('Stop video');
  expect(track!.enabled).toBe(false);
  await choose('Front camera'); // the one in use: only the picture comes back
  expect(track).toMatchObject({ enabled: true });
  expect(track!.getSettings().facingMode).toBe('user');
  await choose('Back camera');
  expect(track!.getSettings().facingMode).toBe('environment');
});
