import { expect, test } from 'vitest';
import type { AudioDevice } from '../../platform/modules';
import { bestHeadset, Headphones, judgeRoute } from './audioRouteRules';

const device = (type: string, name = type): AudioDevice => ({ id: type, type, name });
const earpiece = device('BUILTIN_EARPIECE');
const speaker = device('BUILTIN_SPEAKER');

test.each([
  [['WIRED_HEADSET', 'BLUETOOTH_SCO'], 'BLUETOOTH_SCO'],
  [['WIRED_HEADSET', 'BLUETOOTH_SCO', 'USB_HEADSET'], 'USB_HEADSET'],
  [['BUILTIN_SPEAKER'], null],
])('of %j, %s gets the sound', (types, best) => {
  expect(bestHeadset(types.map((type) => device(type)))).toBe(best);
});

const watch = { desired: earpiece.type, corrections: 0, correctedAt: 0 };
const moved = { reported: speaker.type, outputs: [earpiece, speaker], folded: false };

test.each([
  ['corrected at first', watch, moved, 'correct'],
  ['left alone for a second', { ...watch, corrections: 1, correctedAt: 9500 }, moved, 'wait'],
  ['corrected again after that', { ...watch, corrections: 2, correctedAt: 8000 }, moved, 'correct'],
  ['accepted after three corrections', { ...watch, corrections: 3, correctedAt: 0 }, moved, 'accept'],
  ['accepted when the chosen device is gone', watch, { ...moved, outputs: [speaker] }, 'accept'],
  ['accepted when the phone is folded', watch, { ...moved, folded: true }, 'accept'],
] as const)('a route that the phone changes by itself is %s', (_, watched, change, judgement) => {
  expect(judgeRoute(watched, change, 10_000)).toBe(judgement);
});

test('iOS headphones take the place of the earpiece, also while the loudspeaker is used for a moment', () => {
  const headphones = new Headphones();
  const outputs = [earpiece, speaker];
  expect(headphones.settle({ selected: earpiece, outputs }, 0).outputs).toEqual(outputs);
  const wired = { id: 'UNKNOWN_7', type: 'WIRED_HEADSET', name: 'Headphones' };
  const on = headphones.settle({ selected: device('UNKNOWN_7', 'Headphones'), outputs }, 1000);
  expect(on).toEqual({ selected: wired, outputs: [wired, speaker] });
  expect(headphones.settle({ selected: speaker, outputs }, 5000).outputs).not.toContain(earpiece);
  expect(headphones.settle({ selected: speaker, outputs }, 5001).outputs).toEqual(outputs);
});

test('on iOS, a Bluetooth headset is no wired one, whatever it is called', () => {
  const headphones = new Headphones();
  const bluetooth = device('BLUETOOTH_SCO', "Alice's headset");
  const devices = { selected: bluetooth, outputs: [earpiece, speaker, bluetooth] };
  expect(headphones.settle(devices, 0)).toEqual(devices);
  const wired = device('WIRED_HEADSET');
  const both = { selected: bluetooth, outputs: [earpiece, speaker, bluetooth, wired] };
  expect(headphones.settle(both, 1000)).toEqual({ selected: bluetooth, outputs: [wired, speaker, bluetooth] });
  expect(headphones.settle(devices, 2000)).toEqual(devices); // the wired one is gone
});
