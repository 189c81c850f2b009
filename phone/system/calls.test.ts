import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import type { CommunicationsDevices } from '../../src/platform/modules';
import type { CallScreenEvents } from '../../src/platform/callScreen';
import type { Phone } from '../../src/platform/phone';

const ring = ({ callScreen }: Phone): void => callScreen.displayIncoming('u1', 'bob@alpha.test', 'Bob', 'email', false);

/** What a run of the app hears of the phone's call screen. */
function listen({ callScreen }: Phone): unknown[] {
  const heard: unknown[] = [];
  const names: (keyof CallScreenEvents)[] = ['answer', 'end', 'muted', 'digits', 'startCall', 'startCallInBackground'];
  for (const name of names) callScreen.on(name, (event) => heard.push([name, event]));
  return heard;
}

test('a call rings on its card, and the app hears what is pressed there', async () => {
  const body = memoryPhone('alice', { os: 'ios' });
  const { phone } = startRun(body);
  const heard = listen(phone);
  ring(phone);
  expect(body.controls.view()).toMatchObject({ calls: [{ name: 'Bob', state: 'ringing' }], callTone: 'ringtone' });
  body.controls.answerCall('u1');
  body.controls.muteCall('u1', true);
  body.controls.pressCallKeys('u1', '5#');
  expect(body.controls.view()).toMatchObject({ calls: [{ state: 'active', muted: true }], callTone: null });
  phone.callScreen.endCall('u1');
  expect(body.controls.view().calls).toEqual([]);
  expect(heard).toHaveLength(3); // its end follows when the app has finished with it
  await Promise.resolve();
  expect(heard).toEqual([
    ['answer', { callUUID: 'U1' }],
    ['muted', { callUUID: 'U1', muted: true }],
    ['digits', { callUUID: 'U1', digits: '5#' }],
    ['end', { callUUID: 'U1' }],
  ]);
});

test('a call that rings when the app is closed can still be answered: the app starts and hears of it', async () => {
  let launched = 0;
  const body = memoryPhone('alice', { os: 'ios', launch: () => launched++ });
  const first = startRun(body);
  ring(first.phone);
  first.end();
  expect(body.controls.view().calls).toHaveLength(1);
  body.controls.answerCall('u1');
  expect(launched).toBe(1);
  const heard = listen(startRun(body).phone);
  await expect.poll(() => heard).toEqual([['answer', { callUUID: 'U1' }]]);
});

test.each([
  ['in front', false, 'startCall'],
  ['in the background', true, 'startCallInBackground'],
] as const)('who dials outside an app that is %s calls with it', (_place, isBehind, event) => {
  const body = memoryPhone('alice');
  const heard = listen(startRun(body).phone);
  if (isBehind) body.controls.home();
  body.controls.dial('+31205550101');
  const uuid = body.controls.view().calls[0]!.uuid;
  expect(heard).toEqual([[event, expect.objectContaining({ callUUID: uuid, handle: '+31205550101' })]]);
});

test('the sound of a call goes where the app sends it, and to a headset that is plugged in', () => {
  const body = memoryPhone('alice');
  const { phone } = startRun(body);
  const { AudioRouteModule: routes } = phone.modules;
  let devices: CommunicationsDevices | undefined;
  phone.events.on<CommunicationsDevices>('CommunicationsDevicesChanged', (changed) => (devices = changed));
  routes!.start(null);
  const speaker = devices!.outputs.find(({ type }) => type === 'BUILTIN_SPEAKER')!;
  routes!.setActiveDevice(speaker);
  expect(devices!.selected).toEqual(speaker);
  body.controls.plugHeadset(true);
  expect(devices!.selected!.type).toBe('WIRED_HEADSET');
  body.controls.plugHeadset(false);
  expect(devices!.selected!.type).toBe('BUILTIN_EARPIECE');
  expect(devices!.outputs).toHaveLength(2);
});

test('an ended call leaves the ringtone of the next one alone', () => {
  const body = memoryPhone('alice', { os: 'ios' });
  const { phone } = startRun(body);
  phone.callAudio.startRingback();
  expect(body.controls.view().callTone).toBe('ringback');
  phone.callAudio.stop();
  expect(body.controls.view().callTone).toBeNull();
  ring(phone);
  phone.callAudio.stop(true);
  expect(body.controls.view().callTone).toBe('ringtone');
});
