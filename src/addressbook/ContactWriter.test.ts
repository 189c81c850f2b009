import { expect, test, vi } from 'vitest';
import { Belongings } from '../foundation/belongings';
import { ContactWriter } from './ContactWriter';
import type { RetryQueue } from './RetryQueue';

interface Desk {
  writer: ContactWriter;
  session: Belongings;
  /** In order. */
  written: string[];
  waiting(): string[];
  /** What the server does with a contact, the next time. */
  next(address: string, answer: boolean | Promise<boolean>): void;
}

/** `givers`: whose address each has taken. */
function desk(givers: Record<string, string[]> = {}): Desk {
  const waiting = new Set<string>();
  const queue = {
    all: () => [...waiting],
    has: (address) => waiting.has(address),
    add: async (...addresses) => addresses.forEach((one) => waiting.add(one)),
    remove: async (...addresses) => addresses.forEach((one) => waiting.delete(one)),
  } as Partial<RetryQueue> as RetryQueue;
  const answers = new Map<string, boolean | Promise<boolean>>();
  const written: string[] = [];
  const session = new Belongings();
  const writer = new ContactWriter(queue, session, {
    write: async (address) => {
      written.push(address);
      const answer = answers.get(address) ?? true;
      answers.delete(address);
      return answer;
    },
    giversTo: (address) => (givers[address] ?? []).filter((one) => waiting.has(one)),
    settled: () => Promise.resolve(),
    roundOver: vi.fn(),
  });
  return {
    writer,
    session,
    written,
    waiting: () => [...waiting],
    next: (address, answer) => answers.set(address, answer),
  };
}

test('a contact that could not be written keeps nobody else waiting, and is tried once in a round', async () => {
  const { next, waiting, writer, written } = desk();
  next('ann', false);
  await Promise.all(['ann', 'bob', 'carol'].map((address) => writer.changed(address)));
  expect([written, waiting()]).toEqual([['ann', 'bob', 'carol'], ['ann']]);
  await writer.tryAgain();
  expect([written.at(-1), waiting()]).toEqual(['ann', []]);
});

test('what is changed while it is being written is written once more', async () => {
  const { next, waiting, writer, written } = desk();
  let answer = (_isDone: boolean): void => undefined;
  next('ann', new Promise((done) => (answer = done)));
  const first = writer.changed('ann');
  await vi.waitFor(() => expect(written).toEqual(['ann']));
  const second = writer.changed('ann');
  answer(true);
  await Promise.all([first, second]);
  expect([written, waiting()]).toEqual([['ann', 'ann'], []]);
});

test('who gives up an address is written first, and while that fails nobody has got it', async () => {
  const { next, waiting, writer, written } = desk({ office: ['bob', 'dave'] });
  next('dave', false);
  await Promise.all(['office', 'bob', 'dave'].map((address) => writer.changed(address)));
  expect([written, waiting()]).toEqual([
    ['bob', 'dave'],
    ['office', 'dave'],
  ]);
  await writer.tryAgain();
  expect([written.slice(2), waiting()]).toEqual([['dave', 'office'], []]);
});

test('two who change their addresses with each other are both written', async () => {
  const { waiting, writer, written } = desk({ ann: ['bob'], bob: ['ann'] });
  await Promise.all(['ann', 'bob'].map((address) => writer.changed(address)));
  expect([written, waiting()]).toEqual([['bob', 'ann'], []]);
});

test('whoever signs out writes nothing more', async () => {
  const { next, session, waiting, writer, written } = desk();
  let answer = (_isDone: boolean): void => undefined;
  next('ann', new Promise((done) => (answer = done)));
  const all = Promise.all(['ann', 'bob'].map((address) => writer.changed(address)));
  await vi.waitFor(() => expect(written).toEqual(['ann']));
  session.release();
  answer(true);
  await all;
  expect([written, waiting()]).toEqual([['ann'], ['bob']]);
});
