// @vitest-environment node
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import type { WireJournalEntry } from '../../src/nuvrartc/wire';
import { ALICE, BOB, MALLORY, town } from '../testing/town';

const { signIn } = town();
const contents = (entries: WireJournalEntry[]): string[] => entries.map(({ content }) => content);

test('who was away finds everything once, in order, on as many pages as it takes', async () => {
  const alice = await signIn('alice');
  const texts = Array.from({ length: 1203 }, (_, index) => `text ${index}`);
  for (const text of texts) void alice.say(BOB, text);
  await alice.settle();

  const bob = await signIn('bob');
  const entries = await bob.sync();
  expect(contents(entries)).toEqual(texts);
  const times = entries.map(({ time }) => time);
  expect(times).toEqual(times.toSorted());
  expect(bob.events).toEqual([]);

  const [last] = entries.slice(-3);
  expect(contents(await bob.sync(last?.message_id))).toEqual(texts.slice(-2));
  expect(contents(await bob.sync('an id that is gone', last?.time))).toContain(last?.content);
});

test('a text comes back as it was sent, however odd or long', async () => {
  const [alice, bob] = [await signIn('alice'), await signIn('bob')];
  const texts = ['a\u0000b', '\ud800', '"\\\n', '😀'.repeat(900_000), 'é'.repeat(2_500_000)];
  for (const text of texts) await alice.say(BOB, text);
  expect(contents(await bob.sync()).every((text, index) => text === texts[index])).toBe(true);
});

test('a stranger who takes the id of a known message hides nothing that came in between', async () => {
  const [alice, mallory, bob] = [await signIn('alice'), await signIn('mallory'), await signIn('bob')];
  const message_id = await alice.say(BOB, 'one');
  await alice.say(BOB, 'two');
  await mallory.say(BOB, 'trick', { message_id });
  expect(contents(await bob.sync(message_id))).toEqual(['two', 'trick']);
});

test('a shared position leaves the journal when its share ends', async () => {
  const [alice, bob] = [await signIn('alice'), await signIn('bob')];
  const position = { content_type: 'application/nuvra-location-sharing', content: 'armour' };
  for (const expires of ['2020-01-01T00:00:00Z', '2999-01-01T00:00:00Z']) {
    await alice.say(BOB, expires, { ...position, metadata: JSON.stringify({ version: '2.0', expires }) });
  }
  expect((await bob.sync()).map(({ metadata }) => metadata)).toEqual([expect.stringContaining('2999')]);
});

test('what a user read and removed reaches the own other devices, live and later, and nobody else', async () => {
  const [phone, tablet, bob] = [await signIn('alice'), await signIn('alice', 'tablet'), await signIn('bob')];
  await bob.say(ALICE, 'old', { timestamp: '2026-01-01T10:00:00.000Z' });
  await phone.say(BOB, 'older', { timestamp: '2026-01-01T09:00:00.000Z' });
  await phone.say(MALLORY, 'another talk', { timestamp: '2026-01-01T09:00:00.000Z' });
  await bob.say(ALICE, 'sent after the removal', { timestamp: '2026-01-01T12:00:00.000Z' });

  const removal = { account: ALICE, contact: BOB, time: '2026-01-01T11:00:00.000Z' };
  await phone.ask('account-mark-conversation-read', { account: ALICE, contact: BOB });
  await phone.ask('account-remove-conversation', removal);

  expect(await tablet.hears('read-conversation')).toEqual([{ account: ALICE, contact: BOB }]);
  expect(await tablet.hears('remove-conversation')).toEqual([removal]);
  const entries = await phone.sync();
  expect(contents(entries)).toEqual([
    'another talk',
    'sent after the removal',
    JSON.stringify({ contact: BOB }),
    JSON.stringify({ contact: BOB }),
  ]);
  expect(entries.at(-1)).toMatchObject({
    content_type: 'application/nuvra-conversation-remove',
    timestamp: removal.time,
    sender: { uri: ALICE },
  });
  expect(contents(await bob.sync())).toEqual(['old', 'older', 'sent after the removal']);
  for (const client of [phone, bob]) expect(client.of('remove-conversation')).toEqual([]);
});

test('the other side loses a message only when its writer takes it back', async () => {
  const [alice, tablet, bob] = [await signIn('alice'), await signIn('alice', 'tablet'), await signIn('bob')];
  const mine = await alice.say(BOB, 'mine');
  const yours = await bob.say(ALICE, 'yours');
  for (const message_id of [mine, yours]) {
    await alice.ask('account-remove-message', { account: ALICE, message_id, receiver: BOB });
  }
  const taken = (await bob.hears('remove-message')).map(({ message_id, sender }) => [message_id, sender.uri]);
  expect(taken).toEqual([[mine, ALICE]]);
  await tablet.hears('remove-message', 2);

  expect(contents(await alice.sync())).toEqual(
    [mine, yours].map((message_id) => JSON.stringify({ message_id, contact: BOB })),
  );
  expect(contents(await bob.sync())).toEqual(['yours', JSON.stringify({ message_id: mine, contact: ALICE })]);
});

test('whoever takes a message back leaves what the other side has sent under the same id', async () => {
  const [alice, bob] = [await signIn('alice'), await signIn('bob')];
  const message_id = await alice.say(BOB, 'mine');
  await bob.say(ALICE, 'trick', { message_id });
  await bob.ask('account-remove-message', { account: BOB, message_id, receiver: ALICE });
  expect(contents(await alice.sync())).toEqual(['mine', JSON.stringify({ message_id, contact: BOB })]);
});

test('a page that does not exist is refused', async () => {
  const alice = await signIn('alice');
  const wrong = { account: ALICE, last_id: null, next: randomUUID() };
  await expect(alice.ask('account-sync-conversations', wrong)).rejects.toThrow('400');
});
