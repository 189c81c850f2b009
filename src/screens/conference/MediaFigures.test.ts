import { expect, test } from 'vitest';
import type { MediaStats, ParsedStats } from '../../nuvrartc/types';
import { MediaFigures } from './MediaFigures';

const none = (): MediaStats => ({ timestamp: 0, inbound: [], outbound: [] });
function received(bytesReceived: number, sound: number): ParsedStats {
  const stream = { id: 'v', timestamp: 0, bitrate: 300.7, packetRate: 0, packetLossRate: 0 };
  return {
    audio: sound > 0 ? { ...none(), inbound: [{ ...stream, bitrate: 0, bytesReceived: sound }] } : none(),
    video: { ...none(), inbound: [{ ...stream, bytesReceived, packetsReceived: 90, packetsLost: 5 }] },
    remote: { audio: none(), video: none() },
    connection: { currentRoundTripTime: 0.0451 },
  };
}

/** Ann's pictures as the seconds go by: how many bytes have come by then, and whether they were asked for. */
function watch(): {
  news: string[];
  second(bytes: number, isReceived?: boolean, sound?: number): void;
  figures: MediaFigures;
} {
  const news: string[] = [];
  let [now, isAsked] = [0, true];
  const figures = new MediaFigures({
    isReceived: () => isAsked,
    changed: (stopped, moving) =>
      news.push(`${now / 1000}: ${stopped.length > 0 ? 'stopped' : 'moves'} ${[...stopped, ...moving].join()}`),
    now: () => now,
  });
  return {
    news,
    figures,
    second(bytes, isReceived = true, sound = 0) {
      [now, isAsked] = [now + 1000, isReceived];
      figures.read('ann', received(bytes, sound), false);
      figures.findStalled();
    },
  };
}

test('a line tells its rates, its delay and what got lost', () => {
  const { figures, second } = watch();
  second(10);
  expect(figures.lines.get('ann')).toEqual({ audioRate: 0, videoRate: 300, latency: 46, loss: 5 });
});

test('a picture has stopped after more than 20 seconds without news, and is back with the first news', () => {
  const { news, second } = watch();
  second(10);
  for (let passed = 0; passed < 25; passed += 1) second(10);
  second(11);
  expect(news).toEqual(['22: stopped ann', '27: moves ann']);
});

test('whoever is still heard has turned the camera off, but a line that comes back has time to bring pictures', () => {
  const { news, second } = watch();
  for (let sound = 1; sound <= 6; sound += 1) second(10, true, sound);
  second(20, true, 7);
  for (let passed = 0; passed < 10; passed += 1) second(20, true, 7);
  for (let sound = 8; sound <= 10; sound += 1) second(20, true, sound);
  second(30, true, 11);
  expect(news).toEqual(['6: stopped ann', '7: moves ann']);
});

test('a picture that nobody asked for does not stand still, and then has its time to come', () => {
  const { news, second } = watch();
  second(10);
  for (let passed = 0; passed < 60; passed += 1) second(10, false);
  for (let passed = 0; passed < 20; passed += 1) second(10);
  expect(news).toEqual([]);
  second(10);
  expect(news).toEqual(['82: stopped ann']);
});

test('a camera that was never on can not stop', () => {
  const { news, second } = watch();
  for (let passed = 0; passed < 60; passed += 1) second(0);
  expect(news).toEqual([]);
});
