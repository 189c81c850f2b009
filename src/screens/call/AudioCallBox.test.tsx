import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { callSurroundings } from '../../../test/callSurroundings';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { fakeCall } from '../../../test/fakeCall';
import { AudioCallBox } from './AudioCallBox';
import type { CallScreenProps } from './CallScreenProps';

const properties = {
  ...callSurroundings,
  call: null,
  toggleMute: vi.fn(),
  callKeepSendDtmf: vi.fn(),
  availableAudioDevices: ['BUILTIN_EARPIECE', 'BUILTIN_SPEAKER'],
  selectedAudioDevice: 'BUILTIN_EARPIECE',
  selectAudioDevice: vi.fn(),
  goBackFunc: vi.fn(),
  showLogs: vi.fn(),
  remoteUri: 'bob@alpha.test',
  remoteDisplayName: 'Bob',
  photo: null,
  remoteUserAgent: null,
  localMedia: null,
  reconnectingCall: false,
  terminatedReason: null,
  awaitingUserCallStart: false,
  confirmStartCall: vi.fn(),
  hangupCall: vi.fn(),
  lacksKeys: false,
  goOnWithoutKeys: vi.fn(),
  callHasVideo: false,
  startVideo: vi.fn(),
  switchCallView: vi.fn(),
} satisfies CallScreenProps;

let screen: Drawn;
const draw = (changes: Partial<CallScreenProps> = {}): Promise<void> =>
  screen.draw(<AudioCallBox {...properties} {...changes} />);
const pass = (ms: number): Promise<void> => screen.settle(() => vi.advanceTimersByTimeAsync(ms));

beforeEach(async () => {
  vi.clearAllMocks();
  screen = await drawOnPhone(null);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
});
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  await screen.leave();
});

test('an audio call starts after four seconds, and waits while the user chooses where the sound goes', async () => {
  const availableAudioDevices = [...properties.availableAudioDevices, 'BLUETOOTH_SCO'];
  await draw({ awaitingUserCallStart: true, availableAudioDevices });
  await pass(2000);
  await screen.press('Audio device: Earpiece');
  await pass(10_000);
  await screen.press('Bluetooth');
  expect(properties.selectAudioDevice).toHaveBeenCalledExactlyOnceWith('BLUETOOTH_SCO');
  await pass(1900);
  expect(properties.confirmStartCall).not.toHaveBeenCalled();
  await pass(200);
  expect(properties.confirmStartCall).toHaveBeenCalledTimes(1);
});

test('with two devices for the sound, one press changes to the other', async () => {
  await draw({ call: fakeCall() });
  await screen.press('Audio device: Earpiece');
  expect(properties.selectAudioDevice).toHaveBeenCalledExactlyOnceWith('BUILTIN_SPEAKER');
});

test('whoever is muted can be heard again', async () => {
  await draw({ call: fakeCall(), muted: true });
  await screen.press('Unmute');
  expect(properties.toggleMute).toHaveBeenCalledExactlyOnceWith('one', false);
});

test('the screen counts how long both have talked, and says it when the other side has hung up', async () => {
  const call = fakeCall({ state: 'accepted' });
  await draw({ call });
  expect(screen.text()).toContain('Waiting for audio...');
  await screen.settle(() => call.becomes('established'));
  await draw({ call, callState: { startTime: new Date() } });
  await pass(65_000);
  expect(screen.text()).toContain('01:05');
  await screen.settle(() => call.becomes('terminated', { reason: '200 OK' }));
  await draw({ call });
  expect(screen.text()).toContain('Call ended after 01:05');
});

test('keys pressed during a call are sent once somebody hears them, and never written down', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue();
  const contact = { tags: ['tel'] } as unknown as CallScreenProps['callContact'];
  await draw({ call: fakeCall({ state: 'ringing' }), callContact: contact });
  await screen.press('Menu');
  await screen.press('Dialpad...');
  await screen.press('7');
  expect(properties.callKeepSendDtmf).not.toHaveBeenCalled();
  await draw({ call: fakeCall(), callContact: contact });
  await screen.press('7');
  expect(properties.callKeepSendDtmf).toHaveBeenCalledExactlyOnceWith('7');
  const lines = log.mock.calls.map(String).filter((line) => line.includes('[DTMF'));
  expect(lines.length).toBeGreaterThan(1);
  expect(lines.map((line) => line.replace(/^.*\[DTMF/, '')).join()).not.toContain('7');
});

test('two quick taps on the address show the log', async () => {
  await draw({ call: fakeCall() });
  const tap = async (after: number): Promise<void> => {
    await pass(after);
    await screen.settle(() =>
      [...document.querySelectorAll('div')].findLast(({ textContent }) => textContent === 'bob@alpha.test')!.click(),
    );
  };
  await tap(0);
  await tap(350);
  expect(properties.showLogs).not.toHaveBeenCalled();
  await tap(250);
  expect(properties.showLogs).toHaveBeenCalledTimes(1);
});

test('what was typed during a call is still there when the phone was turned', async () => {
  await draw({ call: fakeCall(), selectedContacts: ['carol@alpha.test'] });
  await screen.type('Accounts', 'carol@alpha.test,dora');
  await screen.settle(() => screen.phone.controls.rotate());
  expect((screen.find('Accounts') as HTMLInputElement).value).toBe('carol@alpha.test,dora');
});

test('a telephone without a name has the line that leads to the log', async () => {
  await draw({ call: fakeCall(), remoteUri: '+31207654321@alpha.test', remoteDisplayName: null });
  expect(screen.text().match(/\+31207654321/g)).toHaveLength(3); // in the bar, as the name, and below it
});
