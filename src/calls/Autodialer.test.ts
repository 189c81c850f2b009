import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import type { AnyCall } from '../nuvrartc/types';
import { usePhone } from '../platform/phone';
import { Autodialer, autodialerPlan } from './Autodialer';

const BOB = 'bob@alpha.test';
const host = { isBusy: vi.fn(() => false), call: vi.fn(), hangUp: vi.fn() };
let dialer: Autodialer;

beforeEach(() => {
  vi.useFakeTimers();
  usePhone(startRun(memoryPhone('alice')).phone);
});
afterEach(() => {
  dialer.stop('test ends');
  vi.useRealTimers();
  vi.resetAllMocks();
});

const start = (hangupSeconds = 0): void => {
  dialer = new Autodialer(BOB, autodialerPlan({ redialSeconds: 5, hangupSeconds }), host);
  dialer.start();
};
const change = (state: string): void => {
  const id = host.call.mock.lastCall![1].callUUID;
  dialer.callChanged({ id, remoteIdentity: { uri: BOB } } as AnyCall, state);
};
const pass = (seconds: number): void => void vi.advanceTimersByTime(1000 * seconds);

test.each([
  [{ redialSeconds: 0 }, 10, 0],
  [{ redialSeconds: -5, hangupSeconds: -1 }, 1, 0],
  [{ redialSeconds: 2.7, hangupSeconds: '20' }, 2, 20],
])('%j redials after %s s and hangs up after %s s', (options, redialSeconds, hangupSeconds) => {
  start();
  expect(autodialerPlan(options)).toEqual({ redialSeconds, hangupSeconds, audio: true, video: true });
});

test('a refused call is placed again, until somebody stops it', () => {
  start();
  change('terminated');
  pass(4.9);
  expect(host.call).toHaveBeenCalledTimes(1);
  pass(0.1);
  expect(host.call).toHaveBeenCalledTimes(2);
  change('terminated');
  dialer.stop('enough');
  pass(100);
  expect(host.call).toHaveBeenCalledTimes(2);
});

test('an answered call is hung up in time, and redialled though its end is never told', () => {
  start(20);
  change('established');
  pass(20);
  expect(host.hangUp).toHaveBeenCalledExactlyOnceWith(host.call.mock.lastCall![1].callUUID);
  pass(60);
  expect(host.call).toHaveBeenCalledTimes(2);
});

test('without a hang-up time the call lasts as long as the other side wants', () => {
  start();
  change('established');
  pass(3600);
  expect(host.call).toHaveBeenCalledTimes(1);
  expect(host.hangUp).not.toHaveBeenCalled();
});

test('a busy line is tried again without counting', () => {
  host.isBusy.mockReturnValueOnce(true);
  start();
  expect(host.call).not.toHaveBeenCalled();
  pass(5);
  expect(host.call).toHaveBeenCalledOnce();
});
