import { expect, test, vi } from 'vitest';
import type { KeyValue } from '../../src/platform/keyValue';
import { ordinaryTimers } from '../run/timers';
import { SharedCopies } from './SharedCopies';

test('a whole address book is stored a few times, not once for each person', () => {
  vi.useFakeTimers();
  const stored: string[] = [];
  const memory = { get: async () => null, set: async (_key, text) => void stored.push(text) } as Partial<KeyValue>;
  const copies = new SharedCopies(memory as KeyValue, ordinaryTimers());
  const module = copies.module();
  for (let person = 0; person < 1000; person += 1) {
    module.setContactDisplayName(`${person}@alpha.test`, `Person ${person}`);
    module.setContactBypassDnd(`${person}@alpha.test`, person === 7);
  }
  vi.advanceTimersByTime(5000);
  expect(stored.length).toBeLessThan(4);
  expect(JSON.parse(stored.at(-1)!)).toMatchObject({
    names: expect.arrayContaining([['999@alpha.test', 'Person 999']]),
    bypassing: ['7@alpha.test'],
  });
  module.setContactDisplayName('7@alpha.test', 'Person 7'); // nothing new
  vi.advanceTimersByTime(5000);
  expect(stored.length).toBeLessThan(4);
  vi.useRealTimers();
});
