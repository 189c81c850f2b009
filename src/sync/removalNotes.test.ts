import { beforeEach, expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { phone, usePhone } from '../platform/phone';
import { deletedConversations, removedConversations } from './removalNotes';

beforeEach(() => usePhone(startRun(memoryPhone('alice')).phone));

test('what is noted at the same time is all kept, for its account and with its latest time', async () => {
  await Promise.all([
    deletedConversations.note('alice@a.test', ['constructor', '2'], 20),
    deletedConversations.note('alice@a.test', ['2', '3'], 10),
    deletedConversations.note('carol@a.test', ['4'], 10),
    removedConversations.note('alice@a.test', ['bob@a.test'], 10),
  ]);
  expect([...(await deletedConversations.load('alice@a.test'))]).toEqual([
    ['constructor', 20],
    ['2', 20],
    ['3', 10],
  ]);
});

test('what was noted before a sync began is forgotten after it', async () => {
  await deletedConversations.note('alice@a.test', ['before'], 99);
  await deletedConversations.note('alice@a.test', ['during'], 100);
  await deletedConversations.dropBefore('alice@a.test', 100);
  expect([...(await deletedConversations.load('alice@a.test'))]).toEqual([['during', 100]]);
});

test('of very many, the oldest are forgotten', async () => {
  await deletedConversations.note('alice@a.test', ['oldest'], 1);
  const names = Array.from({ length: 10_000 }, (_, index) => `${index}`);
  await deletedConversations.note('alice@a.test', names, 2);
  const noted = await deletedConversations.load('alice@a.test');
  expect([noted.size, noted.has('oldest')]).toEqual([10_000, false]);
});

test('a damaged list stops neither a sync nor the next note', async () => {
  await phone.keyValue.set('deletedHere.alice@a.test:conversations', '[["half');
  await deletedConversations.note('alice@a.test', ['1'], 5);
  expect([...(await deletedConversations.load('alice@a.test'))]).toEqual([['1', 5]]);
});
