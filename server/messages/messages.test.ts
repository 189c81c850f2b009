// @vitest-environment node
import { expect, test } from 'vitest';
import { ALICE, BOB, DORA, town } from '../testing/town';

const { signIn } = town();

test('a message reaches all devices of its receiver and the other devices of its sender', async () => {
  const alice = await signIn('alice');
  const tablet = await signIn('alice', 'tablet');
  const receivers = [await signIn('bob'), await signIn('bob', 'laptop')];
  const id = await alice.say(BOB, 'hello', { metadata: '{"a":1}' });

  for (const device of receivers) {
    expect((await device.hears('incoming-message'))[0]?.message).toMatchObject({
      message_id: id,
      content: 'hello',
      metadata: '{"a":1}',
      sender: { uri: ALICE, display_name: 'alice' },
      disposition_notification: ['positive-delivery', 'display'],
    });
  }
  expect((await tablet.hears('outgoing-message'))[0]?.message).toMatchObject({ message_id: id, state: 'accepted' });
  await alice.settle();
  expect(alice.heard.slice(-3)).toEqual(['answer', 'message-state-changed', 'answer']);
});

test('sent again under its id, a message arrives no second time, and its state is told again', async () => {
  const [alice, bob] = [await signIn('alice'), await signIn('bob')];
  const message_id = await alice.say(BOB, 'hello');
  await alice.say(BOB, 'hello', { message_id });
  await alice.hears('message-state-changed', 2);
  await alice.say(BOB, 'bye');
  const heard = await bob.hears('incoming-message', 2);
  expect(heard.map(({ message }) => message.content)).toEqual(['hello', 'bye']);
  expect(await bob.sync()).toHaveLength(2);
});

test('the domains of the server write to each other, others are not found', async () => {
  const [alice, dora] = [await signIn('alice'), await signIn(DORA)];
  await alice.say(DORA, 'hello');
  await dora.hears('incoming-message');

  await expect(alice.say('dora@elsewhere.test', 'hello')).rejects.toThrow('DNS lookup error');
  const message_id = await alice.say('nobody@alpha.test', 'hello');
  expect((await alice.hears('message-state-changed', 2))[1]).toMatchObject({ message_id, state: 'failed', code: 404 });
});

test.each([
  ['text/plain', 'outgoing-message'],
  ['application/tesmo-call-detail-record', 'incoming-message'],
] as const)('%s to the own address reaches the own other devices as %s', async (content_type, event) => {
  const [phone, tablet] = [await signIn('alice'), await signIn('alice', 'tablet')];
  await phone.say(ALICE, 'note', { content_type });
  await phone.settle();
  await tablet.settle();
  expect(tablet.events.map((one) => one.event)).toEqual([event]);
  expect(phone.events.map((one) => one.event)).toEqual(['message-state-changed']);
});

test('a request to delete files is one only to the own devices', async () => {
  const [phone, tablet, bob] = [await signIn('alice'), await signIn('alice', 'tablet'), await signIn('bob')];
  const content_type = 'application/nuvra-api-files-purge';
  for (const to of [ALICE, BOB]) await phone.say(to, '{}', { content_type });
  const [relayed] = await tablet.hears('outgoing-message', 2);
  const [received] = await bob.hears('incoming-message');
  const types = [relayed, received].map((event) => event?.message.content_type);
  expect(types).toEqual(['application/nuvra-files-purge', content_type]);
});

test('nobody can write for an account that is not registered on the same socket', async () => {
  const [mallory, bob] = [await signIn('mallory'), await signIn('bob')];
  await signIn('alice');
  await expect(mallory.say(BOB, 'I am Alice', { account: ALICE })).rejects.toThrow('401');
  await bob.settle();
  expect(bob.events).toEqual([]);
  expect(await bob.sync()).toEqual([]);
});
