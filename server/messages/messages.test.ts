import { afterEach, beforeEach, expect, test } from 'vitest';
import { type LocalServer, startServer } from '..';
import { RawClient } from '../rawClient';

let server: LocalServer;
beforeEach(async () => {
  const names = ['alice@alpha.test', 'bob@alpha.test', 'mallory@alpha.test', 'dora@beta.test'];
  server = await startServer({ accounts: Object.fromEntries(names.map((name) => [name, 'secret'])) });
});
afterEach(() => server.stop());

test('a message reaches every device of its receiver and the other devices of its sender', async () => {
  const alice = await RawClient.signIn(server, 'alice');
  const tablet = await RawClient.signIn(server, 'alice', 'tablet');
  const [bob, laptop] = [await RawClient.signIn(server, 'bob'), await RawClient.signIn(server, 'bob', 'laptop')];

  const id = await alice.say('bob', 'hello', { metadata: '{"a":1}' });

  for (const device of [bob, laptop]) {
    expect((await device.hears('incoming-message'))[0]?.message).toMatchObject({
      message_id: id,
      content: 'hello',
      metadata: '{"a":1}',
      sender: { uri: 'alice@alpha.test', display_name: 'alice' },
      disposition_notification: ['positive-delivery', 'display'],
    });
  }
  expect((await tablet.hears('outgoing-message'))[0]?.message).toMatchObject({ message_id: id, state: 'accepted' });
  await alice.settle();
  expect(alice.heard.slice(-3)).toEqual(['answer', 'message-state-changed', 'answer']);
});
