import { expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../../test/memoryPhone';
import { usePhone } from '../../platform/phone';
import { type StartingCall, type Warmup, warmupText, watchWarmup } from './callWarmup';

test.each<[Warmup, boolean, string | null]>([
  [{ state: 'progress' }, false, 'Acquiring mic…'],
  [{ state: 'incoming' }, false, 'Incoming call…'],
  [{ state: 'progress' }, true, 'Ringing…'],
  [{ state: 'ringing', ice: 'new', gathering: 'complete' }, true, 'Ringing…'],
  [{ state: 'progress', gathering: 'gathering' }, true, 'Gathering candidates…'],
  [{ state: 'accepted', ice: 'checking', gathering: 'gathering' }, true, 'Collecting ICE candidates…'],
  [{ state: 'accepted', ice: 'connected', connection: 'failed' }, true, 'Connection failed'],
  [{ state: 'accepted', ice: 'connected', gathering: 'complete' }, true, 'Establishing media…'],
  [{ state: 'established', ice: 'checking' }, true, null],
  [{ state: 'terminated' }, true, null],
])('%o, with a microphone: %s, reads "%s"', (warmup, hasMedia, text) => {
  expect(warmupText(warmup, hasMedia)).toBe(text);
});

test('a call is followed until it is connected, and then left alone', () => {
  vi.useFakeTimers();
  usePhone(startRun(memoryPhone('alice')).phone);
  const media = { iceConnectionState: 'new', iceGatheringState: 'new', connectionState: 'new' };
  let tellState = (_before: unknown, _state: string): void => undefined;
  const call = {
    state: 'progress',
    _pc: null as typeof media | null,
    on: (_: string, listener: typeof tellState) => (tellState = listener),
  };
  const seen: Warmup[] = [];
  const stop = watchWarmup(call as StartingCall, (warmup) => seen.push(warmup));

  call._pc = { ...media, iceConnectionState: 'checking' };
  vi.advanceTimersByTime(1500);
  expect(seen).toMatchObject([{ state: 'progress', ice: 'checking' }]);
  tellState('progress', 'accepted');
  call._pc.iceConnectionState = 'connected';
  vi.advanceTimersByTime(500);
  expect(seen.slice(1)).toMatchObject([{ state: 'accepted', ice: 'checking' }, { ice: 'connected' }]);
  expect(vi.getTimerCount()).toBe(0);
  stop();
  vi.useRealTimers();
});
