import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { usePhone } from '../platform/phone';
import { clientResults } from './clientResults';
import { qosStats } from './qosStats';

beforeEach(() => {
  usePhone(startRun(memoryPhone('alice')).phone);
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

/** Sends 50 packets a second, and gets as many until the other side falls silent. */
function connection({ silentAfter = Number.POSITIVE_INFINITY } = {}): { pc: RTCPeerConnection; close(): void } {
  const start = Date.now();
  const pc = {
    connectionState: 'connected',
    iceConnectionState: 'connected',
    async getStats() {
      const timestamp = Date.now();
      const seconds = (timestamp - start) / 1000;
      const heard = Math.min(seconds, silentAfter) * 50;
      const way = [
        { id: 'transport', type: 'transport', dtlsState: 'connected', selectedCandidatePairId: 'pair' },
        { id: 'pair', type: 'candidate-pair', state: 'succeeded', currentRoundTripTime: 0.02 },
      ];
      const media = [
        { id: 'out', type: 'outbound-rtp', kind: 'audio', packetsSent: seconds * 50, bytesSent: 1 },
        { id: 'in', type: 'inbound-rtp', kind: 'audio', timestamp, packetsReceived: heard, packetsLost: 0 },
      ];
      const entries = pc.connectionState === 'closed' ? media : [...way, ...media];
      return new Map(entries.map((entry) => [entry.id, entry]));
    },
  };
  return {
    pc: pc as unknown as RTCPeerConnection,
    close: () => void Object.assign(pc, { connectionState: 'closed', iceConnectionState: 'closed' }),
  };
}

test('whoever hangs up still learns that the other side was never heard', async () => {
  const { close, pc } = connection({ silentAfter: 0 });
  qosStats.startQosLogging(pc, 'silent');
  await vi.advanceTimersByTimeAsync(6000);
  close();
  qosStats.stopQosLogging('silent');
  await vi.advanceTimersByTimeAsync(0);
  expect(clientResults.getQosResult('silent')).toMatchObject({
    domain: 'SERVER',
    iceState: 'succeeded/closed',
    dtlsState: 'connected',
    rttMs: 20,
    packetsSent: 300,
  });
});

test('the figures of a call are those of its last seconds, not of its last moment, and nobody else gets them', async () => {
  const { pc } = connection();
  qosStats.startQosLogging(pc, 'first');
  await vi.advanceTimersByTimeAsync(10_010);
  expect(qosStats.getLastQosSnapshot()).toMatchObject({ ppsRecv: '50', lossIn: '0.0', rttMs: 20 });
  qosStats.startQosLogging(connection().pc, 'second');
  expect(qosStats.getLastQosSnapshot()).toBeNull();
  await vi.advanceTimersByTimeAsync(5000);
  const { callId, metricsAt, packetsSent, ppsRecv } = clientResults.getQosResult('first')!;
  expect([callId, packetsSent, ppsRecv]).toEqual(['first', 500.5, '50']);
  expect(metricsAt).toBe(Date.now() - 5010);
  expect(clientResults.getQosResult('second')).toMatchObject({ packetsSent: 250, ppsRecv: '?' });
  qosStats.stopQosLogging();
});
