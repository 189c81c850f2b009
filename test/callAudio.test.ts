import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Call } from '../src/nuvrartc/types';
import type { AudioDevice } from '../src/platform/modules';
import { memoryPhone } from './memoryPhone';
import { type OpenApp, openApp } from './openApp';

const device = (type: string): AudioDevice => ({ id: type, name: type, type });
const earpiece = device('BUILTIN_EARPIECE');
const speaker = device('BUILTIN_SPEAKER');

let app: OpenApp;
let routes: unknown[];
beforeEach(async () => {
  app = await openApp(memoryPhone('alice'));
  routes = [];
  vi.spyOn(app.nuvra, 'selectAudioDevice').mockImplementation(async (type) => void routes.push(type));
  await set({ currentCall: { id: 'one' } as Call });
});
afterEach(() => {
  vi.useRealTimers();
  app.close();
});
const set = async (changes: object): Promise<void> =>
  new Promise((applied) => app.nuvra.setState(changes as never, applied));

test('the sound of a call follows the phone to the ear and away from it', async () => {
  await set({ proximityNear: true });
  await set({ proximityNear: false });
  expect(routes).toEqual(['BUILTIN_EARPIECE', 'BUILTIN_SPEAKER']);
});

test.each([
  ['with a headset', () => vi.spyOn(app.nuvra, 'headsetPresent').mockReturnValue(true)],
  ['with a picture', () => vi.spyOn(app.nuvra, 'videoCallNow').mockReturnValue(true)],
  ['while the screen is shared', () => set({ currentCall: { id: 'one', _nuvraScreenShare: true } })],
  ['without a call', () => set({ currentCall: null })],
  ['when the user does not want it', () => set({ accountSetting: { device: { proximityEnabled: false } } })],
])('the sound stays where it is %s', async (_, prepare) => {
  await prepare();
  await set({ proximityNear: true });
  expect(routes).toEqual([]);
});

test('folding the phone takes the sound from the earpiece inside it', async () => {
  await set({ audioOutputs: [earpiece, speaker], selectedDevice: earpiece, isFolded: false });
  await expect.poll(() => app.nuvra.state.availableAudioDevices).toEqual([earpiece.type, speaker.type]);
  await set({ isFolded: true });
  expect(routes).toEqual([speaker.type]);
  await expect.poll(() => app.nuvra.state.availableAudioDevices).toEqual([speaker.type]);
});

test('after a choice of device the next one waits for two seconds, when no report comes', async () => {
  const route = vi.spyOn(app.nuvra, '_routeCallAudio');
  vi.useFakeTimers();
  await set({ userSelectedDevice: speaker });
  await expect.poll(() => app.nuvra.state.waitForCommunicationsDevicesChanged).toBe(true);
  expect(route).toHaveBeenCalledExactlyOnceWith('one', speaker);
  await vi.advanceTimersByTimeAsync(2000);
  await expect.poll(() => app.nuvra.state.waitForCommunicationsDevicesChanged).toBe(false);
});
