import { expect, test } from 'vitest';
import { type CallFigures, FiguresLine, type MediaFigures } from './figuresLine';

const video = (inbound: MediaFigures, more: CallFigures = {}): CallFigures => ({
  video: { inbound: [{ timestamp: 0, ...inbound }] },
  ...more,
});

test.each<[string, CallFigures]>([
  ['⇡0 ⇣0', video({ bytesReceived: 5000 })],
  ['⇡0 ⇣480k', video({ packetRate: 50 })],
  ['⇡0 ⇣0  640×480@15', video({ frameWidth: 640, frameHeight: 480, framesPerSecond: 14.6 })],
  ['⇡0 ⇣0  640×480', video({ frameWidth: 640, frameHeight: 480 })],
  ['⇡0 ⇣0  56ms ±3', video({ jitter: 0.003 }, { connection: { currentRoundTripTime: 0.056 } })],
  ['⇡0 ⇣0', video({ jitter: 0.003, packetsLost: 1, packetsReceived: 99 })],
  ['⇡0 ⇣0  vloss 10%', video({ packetsLost: 10, packetsReceived: 90 })],
])('a first report reads "%s"', (line, figures) => expect(new FiguresLine().next(figures, 0)).toBe(line));

test('speeds are averaged over 15 seconds, and a stream that begins anew costs nothing', () => {
  const line = new FiguresLine();
  const at = (seconds: number, bytesReceived: number): string | null =>
    line.next(video({ bytesReceived, timestamp: seconds * 1000 }), seconds * 1000);
  expect(at(0, 1000)).toBe('⇡0 ⇣0');
  expect(at(10, 1000 + 3_086_420)).toBe('⇡0 ⇣1.2M'); // the average of 0 and 2.47 million
  expect(at(16, 500)).toBe('⇡0 ⇣1.2M');
  expect(at(30, 500)).toBe('⇡0 ⇣0');
  expect(line.next({})).toBeNull();
});
