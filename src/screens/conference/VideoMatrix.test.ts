import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../../test/memoryPhone';
import { Belongings } from '../../foundation/belongings';
import { usePhone } from '../../platform/phone';
import { VideoMatrix } from './VideoMatrix';

beforeEach(() => {
  vi.useFakeTimers();
  usePhone(startRun(memoryPhone('alice')).phone);
});
afterEach(() => void vi.useRealTimers());

const open = (...pinned: string[]): VideoMatrix =>
  new VideoMatrix(new Belongings(), { isPinned: (id) => pinned.includes(id), changed: () => undefined });

test('who comes has a place with the first picture, or after five seconds; who leaves before has none', () => {
  const matrix = open();
  for (const id of ['ann', 'ben', 'cleo']) matrix.awaitArrival(id);
  matrix.admit('ben', 'streamAdded');
  matrix.remove('cleo', 'participant-left');
  vi.advanceTimersByTime(4999);
  expect(matrix.occupants).toEqual(['ben']);
  vi.advanceTimersByTime(1);
  expect(matrix.occupants).toEqual(['ben', 'ann']);
});

test('a stopped picture keeps its place for half a minute, and gets one again when it moves', () => {
  const matrix = open('ben');
  for (const id of ['ann', 'ben', 'cleo']) matrix.admit(id, 'seed');
  for (const id of ['ann', 'ben', 'cleo']) matrix.pictureStopped(id);
  vi.advanceTimersByTime(29_000);
  matrix.pictureMoves('cleo');
  vi.advanceTimersByTime(60_000);
  expect(matrix.occupants).toEqual(['ben', 'cleo']); // whoever was chosen to be seen stays
  expect([...matrix.degraded]).toEqual(['ben']);
  matrix.pictureMoves('ann');
  expect(matrix.occupants).toEqual(['ben', 'cleo', 'ann']);
});
