import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeCall } from '../../test/fakeCall';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import type { Nuvra } from '../core/Nuvra';
import { Belongings } from '../foundation/belongings';
import { usePhone } from '../platform/phone';
import { watchForLoss } from './mediaLoss';

beforeEach(() => {
  vi.useFakeTimers();
  usePhone(startRun(memoryPhone('alice')).phone);
});
afterEach(() => void vi.useRealTimers());

test.each([
  { direction: 'outgoing', does: 'calls again, once' },
  { direction: 'incoming', does: 'tells the caller until something arrives' },
] as const)('when nothing arrives for 15 seconds, the $direction side $does', async ({ direction }) => {
  let packetsReceived = 0;
  const getStats = async (): Promise<Map<string, object>> =>
    new Map([['in', { type: 'inbound-rtp', packetsReceived }]]);
  const sendMessage = vi.fn();
  const call = fakeCall({ direction, sendMessage, _pc: { getStats } as unknown as RTCPeerConnection });
  const state = { currentCall: call } as unknown as Nuvra['state'];
  const hangupCall = vi.fn(() => void Object.assign(state, { currentCall: null }));
  const pass = (ms: number): Promise<unknown> => vi.advanceTimersByTimeAsync(ms);
  const reactions = (): number => hangupCall.mock.calls.length + sendMessage.mock.calls.length;

  watchForLoss({ _session: new Belongings(), hangupCall, state }, call);
  for (packetsReceived = 1; packetsReceived < 20; packetsReceived++) await pass(2000);
  await pass(13_000);
  expect(reactions()).toBe(0);
  await pass(8000);
  if (direction === 'outgoing') {
    expect(hangupCall.mock.calls).toEqual([['one', 'outgoing_connection_failed']]);
    return;
  }
  const told = reactions();
  expect(told).toBeGreaterThan(1);
  packetsReceived++;
  await pass(8000);
  expect(reactions()).toBe(told);
  call.becomes('terminated');
  await pass(30_000);
  expect(reactions()).toBe(told);
});
