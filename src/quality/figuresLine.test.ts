/*
 * Feeds one statistics record at a time through CallFigures and compares the finished line, so
 * reckoning and wording are tested together.
 */
import { expect, test } from 'vitest';
import { type Heard, statsRecord } from '../../test/statsRecord';
import { figuresLine } from './figuresLine';
import { CallFigures } from './gaugeFigures';

// A first byte count has nothing to be compared with and gives 0. Fifty packets of 1200 bytes give
// 480k. A loss of exactly 1% is not mentioned.
test.each<[string, Heard]>([
  ['⇡0 ⇣0', { video: { bytesReceived: 5000 } }],
  ['⇡0 ⇣480k', { video: { packetRate: 50 } }],
  ['⇡0 ⇣0  640×480@15', { video: { frameWidth: 640, frameHeight: 480, framesPerSecond: 14.6 } }],
  ['⇡0 ⇣0  640×480', { video: { frameWidth: 640, frameHeight: 480 } }],
  ['⇡0 ⇣0  56ms ±3', { audio: { jitter: 0.003 }, currentRoundTripTime: 0.056 }],
  ['⇡0 ⇣0', { audio: { jitter: 0.003, packetsLost: 1, packetsReceived: 99 } }],
  [
    '⇡0 ⇣0  vloss 10%  aloss 2%',
    { video: { packetsLost: 10, packetsReceived: 90 }, audio: { packetsLost: 2, packetsReceived: 98 } },
  ],
])('the bar says "%s"', (line, heard) => {
  const figures = new CallFigures({ on: () => undefined, off: () => undefined } as never, 25_000_000);
  figures.take(statsRecord(heard));
  expect(figuresLine(figures.shown)).toBe(line);
});
