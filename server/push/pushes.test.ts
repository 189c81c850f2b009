import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startServer } from '..';
import { PushLine } from '../testing/PushLine';
import { RawClient } from '../testing/RawClient';
import { ALICE, BOB, MALLORY, town } from '../testing/town';

const place = town();

const setToken = (client: RawClient, token: string, platform = 'android', device_id = 'phone'): Promise<unknown> =>
  client.ask('account-set-device-token', {
    account: client.account,
    token,
    platform,
    device_id,
    silent: false,
    app_id: 'app',
  });

/** Signed in once, and closed since then. */
async function closedPhone(name: string, token: string, platform?: string, device = 'phone'): Promise<void> {
  const client = await place.signIn(name, device);
  await setToken(client, token, platform, device);
  client.socket.close();
  await client.closed();
}

const call = (client: RawClient, target: string, id = 'c1'): Promise<unknown> =>
  client.ask('account-call', { account: client.account, call: id, target, sdp: 'm=audio 9', headers: [] });

const stateOf = (client: RawClient): (string | number)[] =>
  client.of('call-state-changed').map(({ code, reason, state }) => reason ?? code ?? state);

test('a phone whose app is closed is woken for a call, and rings in the app once that has registered', async () => {
  await closedPhone('bob', 'b1');
  const [line, alice] = [await PushLine.open(place.server, 'b1'), await place.signIn('alice')];
  await call(alice, BOB);
  const [push] = await line.gets(1);
  expect(push).toMatchObject({
    event: 'incoming_session',
    from_uri: ALICE,
    to_uri: BOB,
    account: BOB,
    'media-type': 'audio',
  });
  await alice.settle();
  expect(stateOf(alice)).toEqual([110]);

  const bob = await place.signIn('bob');
  const [invite] = await bob.hears('incoming-call');
  expect(invite!.call).toBe(push!['session-id']);
  await bob.ask('call-terminate', { account: BOB, call: invite!.call });
  await alice.hears('call-state-changed', 4);
  expect(stateOf(alice)).toEqual([110, 180, 'ringing', '486 Busy Here']);
  await line.gets(1); // who has refused needs no cancel
});

test('whoever is blocked in the address book wakes no phone', async () => {
  await closedPhone('bob', 'b1');
  const [line, alice, mallory] = [
    await PushLine.open(place.server, 'b1'),
    await place.signIn('alice'),
    await place.signIn('mallory'),
  ];
  const contacts = [{ id: 'm', name: 'Mallory', uris: [{ uri: MALLORY }] }];
  const groups = [{ id: 'b', name: 'Blocked', contacts: ['m'] }];
  await place.server.controls.seedAccount({ address: BOB, password: 'secret', book: { contacts, groups } });
  await call(mallory, BOB);
  for (const writer of [mallory, alice]) await writer.say(BOB, 'hello');
  expect(await line.gets(1)).toMatchObject([{ event: 'message', from_uri: ALICE }]);
});

test('a new phone that says late how it is woken rings for a call that is on its way already', async () => {
  const [alice, bob] = [await place.signIn('alice'), await place.signIn('bob')];
  await call(alice, BOB);
  const [invite] = await bob.hears('incoming-call');
  for (const _time of ['once', 'twice']) await setToken(bob, 'b1');
  const line = await PushLine.open(place.server, 'b1');
  expect(await line.gets(1)).toMatchObject([{ event: 'incoming_session', 'session-id': invite!.call }]);
  await alice.ask('call-terminate', { account: ALICE, call: 'c1' });
  expect((await line.gets(2))[1]).toMatchObject({ event: 'cancel', 'session-id': invite!.call });
});

test('a phone hears that the caller gave up, or that somebody has answered elsewhere', async () => {
  await closedPhone('bob', 'b1');
  const [line, alice] = [await PushLine.open(place.server, 'b1'), await place.signIn('alice')];
  await call(alice, BOB);
  await line.gets(1);
  await alice.ask('call-terminate', { account: ALICE, call: 'c1' });
  const [first, cancel] = await line.gets(2);
  expect(cancel).toMatchObject({ event: 'cancel', 'session-id': first!['session-id'] });

  const tablet = await place.signIn('bob', 'tablet');
  await call(alice, BOB, 'c2');
  const [invite] = await tablet.hears('incoming-call');
  await tablet.ask('call-answer', { account: BOB, call: invite!.call, sdp: 'm=audio 9', headers: [] });
  const pushes = await line.gets(4);
  expect(pushes.slice(2)).toMatchObject([
    { event: 'incoming_session' },
    { event: 'cancel', 'session-id': invite!.call },
  ]);
});

test('who refuses on one phone leaves the other ringing', async () => {
  await closedPhone('bob', 'b1');
  const line = await PushLine.open(place.server, 'b1');
  const [alice, tablet] = [await place.signIn('alice'), await place.signIn('bob', 'tablet')];
  await call(alice, BOB);
  await tablet.hears('incoming-call');
  await tablet.ask('call-terminate', { account: BOB, call: tablet.of('incoming-call')[0]!.call });
  await line.gets(1);
  await alice.settle();
  expect(stateOf(alice)).toEqual([180, 'ringing']);
});

test('people who have no phone to wake are not there', async () => {
  const alice = await place.signIn('alice');
  await call(alice, BOB);
  await alice.hears('call-state-changed');
  expect(stateOf(alice)).toEqual(['480 Temporarily Unavailable']);
});

test('of what is sent, a phone is told only what people have written', async () => {
  await closedPhone('bob', 'calls-messages', 'ios');
  const [calls, messages] = [await PushLine.open(place.server, 'calls'), await PushLine.open(place.server, 'messages')];
  const alice = await place.signIn('alice');
  await alice.say('bob', 'a key', { content_type: 'text/pgp-public-key' });
  await alice.say('bob', '{}', { content_type: 'application/nuvra-message-metadata' });
  await alice.say('bob', 'sealed', {
    content_type: 'application/nuvra-location-sharing',
    metadata: '{"action":"location_update"}',
  });
  const metadata = '{"action":"meeting_request","messageId":"m1"}';
  await alice.say('bob', 'sealed', { content_type: 'application/nuvra-location-sharing', metadata });
  await alice.say('alice', 'a note');
  await alice.say('bob', 'hello', { message_id: 'h1' });
  expect(await messages.gets(2)).toMatchObject([
    { event: 'message', content: metadata },
    { event: 'message', content: 'hello', message_id: 'h1', from_uri: ALICE, content_type: 'text/plain' },
  ]);
  await calls.gets(0);
});

test('a phone that was off for days hears of the newest messages, and rings at once', async () => {
  await closedPhone('bob', 'b1');
  const alice = await place.signIn('alice');
  for (let number = 1; number <= 103; number += 1) await alice.say('bob', `${number}`);
  await call(alice, BOB);
  const pushes = await (await PushLine.open(place.server, 'b1')).gets(101);
  expect([pushes[0]!['content'], pushes.at(-1)!['event']]).toEqual(['4', 'incoming_session']);
});

test('a message waits until the phone has taken it, also while the server is killed', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'pushes-'));
  const accounts = { [ALICE]: 'secret', [BOB]: 'secret' };
  let server = await startServer({ folder, accounts });
  const bob = await RawClient.signIn(server, 'bob');
  await setToken(bob, 'b1');
  const alice = await RawClient.signIn(server, 'alice');
  await alice.say('bob', 'hello');
  await server.kill();

  server = await startServer({ folder });
  const line = await PushLine.open(server, 'b1');
  await line.gets(1);
  line.close(); // before it could say that it has it
  const again = await PushLine.open(server, 'b1');
  await again.gets(1);
  again.take();
  again.close();
  await expect
    .poll(async () => {
      const last = await PushLine.open(server, 'b1');
      await new Promise((later) => setTimeout(later, 50));
      last.close();
      return last.pushes.length;
    })
    .toBe(0);
  await server.stop();
});

test('a phone gets the pushes of whoever signed in there last, and none after they sign out', async () => {
  await closedPhone('bob', 'shared');
  const mallory = await place.signIn('mallory');
  await setToken(mallory, 'shared');
  const [line, alice] = [await PushLine.open(place.server, 'shared'), await place.signIn('alice')];
  await alice.say('bob', 'for bob alone');
  await alice.say('mallory', 'one');
  expect(await line.gets(1)).toMatchObject([{ account: MALLORY, content: 'one' }]);
  await mallory.ask('account-unregister', { account: MALLORY });
  await alice.say('mallory', 'two');
  await alice.settle();
  await line.gets(1);
});
