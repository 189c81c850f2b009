import { afterEach, expect, test, vi } from 'vitest';
import type { PhoneOptions } from '../phone/PhoneOptions';
import type { PhoneBody } from '../phone/PhoneBody';
import type { Call } from '../src/nuvrartc/types';
import { changeState } from './changeState';
import { fakeCall } from './fakeCall';
import { memoryPhone } from './memoryPhone';
import { type OpenApp, openApp } from './openApp';

const EARPIECE = 'BUILTIN_EARPIECE';
const SPEAKER = 'BUILTIN_SPEAKER';
const newAndroid: Partial<PhoneOptions> = { os: 'android', apiLevel: 34 };
const oldAndroid: Partial<PhoneOptions> = { os: 'android', apiLevel: 30 };
const iPhone: Partial<PhoneOptions> = { os: 'ios' };

let app: OpenApp;
let body: PhoneBody;
afterEach(() => {
  vi.useRealTimers();
  app.close();
});

const inCall = { id: 'one', state: 'established', getLocalStreams: () => [] as MediaStream[] } as Call;
const soundGoesTo = (): string => body.controls.view().soundGoesTo;

/** In the middle of an audio call, with the sound at the ear. */
async function talk(options: Partial<PhoneOptions> = newAndroid, call: Call = inCall): Promise<void> {
  body = memoryPhone('alice', options);
  app = await openApp(body);
  await expect.poll(() => app.nuvra.state.audioOutputs.length).toBe(2);
  await changeState(app.nuvra, { currentCall: call });
  app.nuvra.audioManagerStart();
  await vi.waitFor(() => expect(soundGoesTo()).toBe(EARPIECE));
}
const set = (changes: object): Promise<void> => changeState(app.nuvra, changes);

test.each([
  ['a new Android', newAndroid],
  ['an old Android', oldAndroid],
  ['an iPhone', iPhone],
])('on %s, the sound of a call follows the phone to the ear and away from it', async (_, options) => {
  await talk(options);
  body.controls.holdToEar(true);
  await expect.poll(() => body.controls.view().isScreenDark).toBe(true);
  expect(soundGoesTo()).toBe(EARPIECE);
  body.controls.holdToEar(false);
  await expect.poll(soundGoesTo).toBe(SPEAKER);
});

test.each([
  ['with a headset', async () => body.controls.plugHeadset(true, 'USB_HEADSET'), 'USB_HEADSET'],
  ['with a picture', () => set({ currentCall: { ...inCall, mediaTypes: { audio: true, video: true } } }), EARPIECE],
  ['while the screen is shared', () => set({ currentCall: { ...inCall, _nuvraScreenShare: true } }), EARPIECE],
  ['when the user does not want it', () => set({ accountSetting: { device: {} } }), EARPIECE],
])('the sound stays where it is %s', async (_, prepare, route) => {
  await talk();
  await prepare();
  await expect.poll(soundGoesTo).toBe(route);
  await set({ proximityNear: true });
  await set({ proximityNear: false });
  expect(soundGoesTo()).toBe(route);
});

test('folding the phone takes the sound from the earpiece inside it', async () => {
  await talk();
  expect(app.nuvra.state.availableAudioDevices).toEqual([EARPIECE, SPEAKER]);
  body.controls.fold(true);
  await expect.poll(soundGoesTo).toBe(SPEAKER);
  await expect.poll(() => app.nuvra.state.availableAudioDevices).toEqual([SPEAKER]);
});

test.each([
  ['a new Android', newAndroid],
  ['an old Android', oldAndroid],
  ['an iPhone', iPhone],
])('on %s, a headset that is plugged in while the loudspeaker is on gets the sound', async (_, options) => {
  await talk(options);
  app.nuvra.toggleSpeakerPhone();
  await expect.poll(soundGoesTo).toBe(SPEAKER);
  body.controls.plugHeadset(true);
  await expect.poll(() => app.nuvra.state.selectedAudioDevice).toBe('WIRED_HEADSET');
  expect(soundGoesTo()).toBe('WIRED_HEADSET');
});

test('a wired headset beside a Bluetooth one that has the sound leaves it there', async () => {
  await talk();
  body.controls.plugHeadset(true, 'BLUETOOTH_SCO');
  await expect.poll(() => app.nuvra.state.selectedAudioDevice).toBe('BLUETOOTH_SCO');
  body.controls.plugHeadset(true);
  await expect.poll(() => app.nuvra.state.audioOutputs.length).toBe(4);
  await expect.poll(soundGoesTo).toBe('BLUETOOTH_SCO');
});

const withoutSensor = (): void => app.nuvra.setState({ accountSetting: { device: {} } });

test.each([
  ['at the loudspeaker', async () => body.controls.holdToEar(false), SPEAKER],
  ['at the ear that it is held to', async () => body.controls.holdToEar(true), EARPIECE],
  ['at the ear, without the sensor', async () => withoutSensor(), EARPIECE],
  [
    'where the user wants it, without the sensor',
    async () => {
      withoutSensor();
      app.nuvra.toggleSpeakerPhone();
    },
    SPEAKER,
  ],
  ['in the headset', async () => body.controls.plugHeadset(true, 'BLUETOOTH_SCO'), 'BLUETOOTH_SCO'],
  ['at the loudspeaker of a folded phone', async () => body.controls.fold(true), SPEAKER],
])('an answered call is heard %s', async (_, prepare, route) => {
  const call = fakeCall();
  await talk(newAndroid, call);
  await prepare();
  app.nuvra.callKeeper!.addWebsocketCall(call);
  app.nuvra.callStateChanged('accepted', 'established', { id: call.id });
  await expect.poll(soundGoesTo).toBe(route);
  await vi.waitFor(() => expect(app.nuvra.state.selectedAudioDevice).toBe(route));
});
