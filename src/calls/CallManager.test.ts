import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PhoneBody } from '../../phone/PhoneBody';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import type { Call } from '../nuvrartc/types';
import { callEndReasons } from '../platform/callScreen';
import { usePhone } from '../platform/phone';
import { CallManager, type CallManagerHost } from './CallManager';

const BOB = 'bob@alpha.test';
const MEDIA = { audio: true, video: true };

let phone: PhoneBody;
let manager: CallManager;
let host: { [Name in keyof CallManagerHost]: ReturnType<typeof vi.fn> };

beforeEach(() => {
  vi.useFakeTimers();
  phone = memoryPhone('alice', { os: 'ios' });
  usePhone(startRun(phone).phone);
  host = {
    isUnmounted: vi.fn(() => false),
    getConnection: vi.fn(),
    respawnConnection: vi.fn(),
    getEffectivePstnRules: vi.fn(() => ({})),
    getDtmfMode: vi.fn(() => 'info'),
    showAlertPanel: vi.fn(),
    acceptCall: vi.fn(),
    rejectCall: vi.fn(),
    hangupCall: vi.fn(),
    resetStartedByPush: vi.fn(),
    toggleMute: vi.fn(),
    _isCallMuted: vi.fn(),
    _idOnScreen: vi.fn(() => null),
    _ringingName: vi.fn((_address, ownName) => ownName),
    _endRinging: vi.fn(),
    timeoutCall: vi.fn(),
    startCallFromCallKeeper: vi.fn(),
    callKeepStartConference: vi.fn(),
    addHistoryEntry: vi.fn(),
  };
  manager = new CallManager(host as unknown as CallManagerHost);
});
afterEach(() => {
  manager.destroy();
  vi.useRealTimers();
});

const callFrom = (uri: string, id = 'one'): Call =>
  ({
    id,
    state: 'incoming',
    remoteIdentity: { uri, displayName: 'Bob' },
    getLocalStreams: () => [],
  }) as unknown as Call;
const cards = (): string[] => phone.controls.view().calls.map(({ name, state }) => `${name} ${state}`);
/** Events of the phone's screen come on a later turn. */
const pass = (ms = 0): Promise<unknown> => vi.advanceTimersByTimeAsync(ms);
const push = (id = 'one'): void => manager.incomingCallFromPush(id, BOB, 'Bob', 'audio');

test('a call that a push announces rings once, and no longer than 45 s', async () => {
  push();
  push();
  expect(cards()).toEqual(['Bob ringing']);
  await pass(44_999);
  expect(cards()).toHaveLength(1);
  await pass(1);
  expect(cards()).toEqual([]);
});

test('an answer that comes before the call waits for it, and ends when it never comes', async () => {
  push();
  phone.controls.answerCall('one');
  await pass();
  expect(host.respawnConnection).toHaveBeenCalled();
  expect(host.acceptCall).not.toHaveBeenCalled();
  manager.incomingCallFromWebSocket(callFrom(BOB));
  expect(host.acceptCall).toHaveBeenCalledExactlyOnceWith('one', {});

  push('two');
  phone.controls.answerCall('two');
  await pass(30_000);
  expect(host.hangupCall).toHaveBeenCalledExactlyOnceWith('two', 'timeout');
  expect(phone.controls.view().calls.map(({ uuid }) => uuid)).toEqual(['one']);
});

test('a refusal that comes before the call is applied whenever that arrives', async () => {
  push();
  phone.controls.endCall('one');
  await pass(60_000);
  manager.incomingCallFromWebSocket(callFrom(BOB));
  expect(host.rejectCall).toHaveBeenCalledExactlyOnceWith('one');
});

test.each([
  ['was given up', () => manager.endCall('one', callEndReasons.remoteEnded)],
  ['is over', () => manager.endCall('one', callEndReasons.failed)],
  ['was refused', () => manager.rejectCall('one')],
])('a push for a call that %s does not ring', async (_, end) => {
  end();
  push();
  await pass();
  expect(cards()).toEqual([]);
});

test('a call that has ended stays known until its end is dealt with', () => {
  manager.incomingCallFromWebSocket(callFrom(BOB));
  manager.endCall('one', callEndReasons.remoteEnded);
  expect(manager.countCalls).toBe(1);
  manager.forgetCall('one');
  expect(manager.countCalls).toBe(0);
});

test('a call offered again after a lost connection takes the place of the old one', () => {
  manager.incomingCallFromWebSocket(callFrom(BOB));
  manager.acceptCall('one', { video: false });
  const again = callFrom(BOB);
  manager.incomingCallFromWebSocket(again);
  expect(manager._calls.get('one')).toBe(again);
  expect(host.acceptCall).toHaveBeenLastCalledWith('one', { video: false });
  expect(host.acceptCall).toHaveBeenCalledTimes(2);
});

test('an invitation that is accepted leads into its room with the camera off', async () => {
  manager.handleConference('one', 'room@conference.alpha.test', BOB, 'Bob', MEDIA, 'push');
  expect(cards()).toEqual(['Conference room room@conference.alpha.test ringing']);
  phone.controls.answerCall('one');
  await pass();
  expect(host.callKeepStartConference).toHaveBeenCalledExactlyOnceWith('room@conference.alpha.test', {
    audio: true,
    video: false,
    callUUID: 'one',
    acceptedInvite: true,
    promptCamera: true,
  });
});

test('an invitation that nobody answers is told as missed', async () => {
  manager.handleConference('one', 'room@conference.alpha.test', BOB, 'Bob', MEDIA, 'push');
  await pass(45_000);
  expect(host.timeoutCall).toHaveBeenCalledExactlyOnceWith('one', BOB);
  expect(cards()).toEqual([]);
});

test('the phone reports back what the app itself has begun: only other calls are handed on', async () => {
  manager.startOutgoingCall({ ...callFrom(BOB, 'own'), state: 'progress' } as Call);
  phone.controls.dial('+31 612');
  await pass();
  expect(host.startCallFromCallKeeper).toHaveBeenCalledExactlyOnceWith({ handle: '+31612', video: false });
});
