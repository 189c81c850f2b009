import { expect, test } from 'vitest';
import { type Line, lineRows } from './lineRows';

const line = (address: string, change: Partial<Line> = {}, figures: Partial<Line['figures']> = {}): Line => ({
  id: address,
  address,
  isOwn: false,
  isStalled: false,
  figures: { audioRate: 20, videoRate: 1240, latency: 45.4, loss: 2, ...figures },
  ...change,
});
const texts = (...lines: Line[]): string[] => lineRows(lines).map(({ text }) => text);

test('good lines show only how fast they are', () =>
  expect(texts(line('me@a.test', { isOwn: true }), line('ben@a.test'), line('cleo@a.test', { figures: null }))).toEqual(
    ['1.2 Mbps   me *', '1.2 Mbps   ben', '–   cleo'],
  ));

test('one bad line gives every line its columns, but a stalled one does not', () => {
  const late = line('ann@a.test', {}, { latency: 1500, loss: 100 });
  const stalled = { ...late, isStalled: true };
  expect(texts(line('me', { isOwn: true }), late, line('ben'))).toEqual([
    '1.2 Mbps   000 ms   00%   me *',
    '1.2 Mbps   999 ms   99%   ann',
    '1.2 Mbps   045 ms   02%   ben',
  ]);
  expect(texts(stalled, line('ben'))).toEqual(['stalled   ann', '1.2 Mbps   ben']);
});
