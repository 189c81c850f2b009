// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest';
import { Emitter } from './Emitter';

afterEach(() => vi.restoreAllMocks());

test('a listener that throws is reported, and the others still hear', () => {
  const reports: (() => void)[] = [];
  vi.spyOn(globalThis, 'queueMicrotask').mockImplementation((report) => reports.push(report));
  const emitter = new Emitter<{ said: [word: string] }>();
  const other = vi.fn();
  emitter.on('said', () => {
    throw new Error('broken');
  });
  emitter.on('said', other);

  expect(emitter.emit('said', 'hello')).toBe(true);
  expect(other).toHaveBeenCalledWith('hello');
  expect(reports).toHaveLength(1);
  expect(reports[0]).toThrow('broken');
});

test('who leaves hears nothing more, and an event says whether anybody listened', () => {
  const emitter = new Emitter<{ said: [] }>();
  const once = vi.fn();
  const often = vi.fn();
  emitter.once('said', once).on('said', often);
  emitter.emit('said');
  emitter.emit('said');
  emitter.off('said', often);
  expect(emitter.emit('said')).toBe(false);
  expect([once.mock.calls.length, often.mock.calls.length]).toEqual([1, 2]);
});
