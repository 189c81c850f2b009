import { expect, test } from 'vitest';
import { getActiveInputDevice, pickActiveInputFromList } from './audioDeviceNames';

const builtIn = { type: 'BUILTIN_MIC', name: 'Built-in microphone', icon: 'microphone' };
const car = { type: 'BLUETOOTH_SCO', name: 'Car kit', icon: 'bluetooth-audio' };
const wired = { type: 'WIRED_HEADSET', name: 'UNKNOWN' };

test('the microphone goes with where the sound comes out', () => {
  expect(getActiveInputDevice('BUILTIN_SPEAKER', [{ type: 'BUILTIN_MIC', name: 'bottom' }])).toEqual(builtIn);
  expect(getActiveInputDevice('BLUETOOTH_SCO', [wired, car])).toEqual(car);
  expect(getActiveInputDevice('WIRED_HEADSET', [wired])).toMatchObject({ name: 'Wired headset mic' });
  expect(getActiveInputDevice('HDMI')).toEqual(builtIn);
});

test('a recording takes the microphone nearest to the mouth', () => {
  expect(pickActiveInputFromList([wired, builtIn, car])).toEqual(car);
  expect(pickActiveInputFromList([builtIn, wired])).toMatchObject({ type: 'WIRED_HEADSET' });
  expect(pickActiveInputFromList([{ type: 'LINE', name: 'Mixer' }])).toEqual({
    ...builtIn,
    type: 'LINE',
    name: 'Mixer',
  });
  expect(pickActiveInputFromList([{ type: 'LINE', name: 'UNKNOWN' }])).toMatchObject({ name: 'Microphone' });
  expect(pickActiveInputFromList([])).toEqual(builtIn);
});
