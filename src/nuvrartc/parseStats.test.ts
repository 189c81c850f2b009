import { expect, test } from 'vitest';
import { parseStats } from './parseStats';

const report = (entries: Record<string, unknown>[]): Map<string, unknown> =>
  new Map(entries.map((entry) => [String(entry['id']), entry]));

const sound = { id: 'in', type: 'inbound-rtp', kind: 'audio', codecId: 'opus' };
const opus = { id: 'opus', type: 'codec', mimeType: 'audio/opus', clockRate: 48_000, channels: 2 };

test('speeds and losses come from two readings, and a stream that starts anew begins at nothing', () => {
  const first = parseStats(
    report([opus, { ...sound, timestamp: 1000, bytesReceived: 1000, packetsReceived: 100, packetsLost: 0 }]),
  );
  expect(first.audio.inbound[0]).toMatchObject({ bitrate: 0, codec: 'opus', clockRate: 48_000 });
  const second = parseStats(
    report([opus, { ...sound, timestamp: 3000, bytesReceived: 9000, packetsReceived: 190, packetsLost: 10 }]),
    first,
  );
  expect(second.audio.inbound[0]).toMatchObject({ bitrate: 32, packetRate: 45, packetLossRate: 10 });
  const renewed = parseStats(
    report([opus, { ...sound, timestamp: 4000, bytesReceived: 10, packetsReceived: 1, packetsLost: 0 }]),
    second,
  );
  expect(renewed.audio.inbound[0]).toMatchObject({ bitrate: 0, packetLossRate: 0 });
});

test('the delay is that of the way in use, not of one that was tried', () => {
  const pair = { type: 'candidate-pair', state: 'succeeded' };
  const ways = [
    { id: 'used', ...pair, currentRoundTripTime: 0.8 },
    { id: 'tried', ...pair, currentRoundTripTime: 0.002 },
  ];
  const named = { id: 'transport', type: 'transport', selectedCandidatePairId: 'used' };
  expect(parseStats(report([named, ...ways])).connection.currentRoundTripTime).toBe(0.8);
  expect(parseStats(report(ways)).connection.currentRoundTripTime).toBe(0.002);
});
