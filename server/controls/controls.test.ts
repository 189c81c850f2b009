// @vitest-environment node
import { expect, test } from 'vitest';
import { RawClient } from '../testing/RawClient';
import { ALICE, BOB, town } from '../testing/town';
import { remoteControls } from './remoteControls';

const place = town({ remoteControls: true });
const controls = (): ReturnType<typeof remoteControls> => remoteControls(place.server.url);

// Wishes are used up oldest first: the two refusals for everybody cover the first two attempts,
// and only the third meets the one for Alice, which has no reason and so leaves her unanswered.
test('registrations are refused or left unanswered as often as asked', async () => {
  await controls().disturbRegistrations({ reason: '503 Service Unavailable', times: 2 });
  await controls().disturbRegistrations({ account: ALICE, times: 1 });
  for (let attempt = 0; attempt < 2; attempt++) await expect(place.signIn('alice')).rejects.toThrow('503');
  const alice = await RawClient.connect(place.server, 'alice');
  // Not awaited, because no answer to it will come.
  void alice.register('secret');
  await alice.settle();
  expect(alice.heard).toEqual(['answer']);
  // Both wishes are used up by now, so the fourth attempt gets in.
  await place.signIn('alice');
});

test('messages are dropped, repeated and delayed on their way', async () => {
  const [alice, bob] = [await place.signIn('alice'), await place.signIn('bob')];
  // Each message takes the oldest wish that fits: "dropped" the first, "twice" the second by its
  // content type, "late" the third. "at once" finds none left.
  await controls().disturbMessages({ what: 'drop', sender: ALICE, times: 1 });
  await controls().disturbMessages({ what: 'repeat', contentType: 'text/html', times: 1 });
  await controls().disturbMessages({ what: { delayMs: 60_000 }, times: 1 });
  await alice.say(BOB, 'dropped');
  await alice.say(BOB, 'twice', { content_type: 'text/html' });
  await alice.say(BOB, 'late');
  await alice.say(BOB, 'at once');
  // These three are both copies of "twice" and then "at once". "late" is held for a minute unless
  // `calmDown` frees it, which is why it comes last.
  await bob.hears('incoming-message', 3);
  await controls().calmDown();
  const heard = (await bob.hears('incoming-message', 4)).map(({ message }) => message.content);
  expect(heard).toEqual(['twice', 'twice', 'at once', 'late']);
});

test('a server that went down answers nobody until it comes back', async () => {
  const alice = await place.signIn('alice');
  await controls().goDown();
  // Going down also ends the sockets that were already open.
  await alice.closed();
  await expect(place.signIn('alice')).rejects.toThrow();
  await expect(fetch(place.server.url)).rejects.toThrow();
  await controls().comeBack();
  await place.signIn('alice');
});

test('an injected message comes from whom the test says, live and in the journal', async () => {
  const bob = await place.signIn('bob');
  const message = { sender: 'eve@evil.test', receiver: BOB, contentType: 'text/html', content: '<script>' };
  const id = await controls().injectMessage(message);
  const [heard] = await bob.hears('incoming-message');
  expect(heard?.message).toMatchObject({ message_id: id, sender: { uri: 'eve@evil.test' }, content: '<script>' });
  // The message is in the journal because `skipJournal` was left out.
  expect((await bob.sync()).map((entry) => entry.message_id)).toEqual([id]);
});

test('endpoints answer a status, late or never', async () => {
  const ask = (signal: AbortSignal | null = null): Promise<Response> =>
    fetch(`${place.server.url}/nuvra-config.json`, { signal });
  // Both wishes fit the same beginning of the path, so their order decides: first 502, then
  // silence, then the real answer.
  await controls().disturbHttp({ path: '/nuvra-config', what: { status: 502 }, times: 1 });
  await controls().disturbHttp({ path: '/nuvra-config', what: 'no answer', times: 1 });
  expect((await ask()).status).toBe(502);
  // Silence shows only by giving up, here after 300 ms.
  await expect(ask(AbortSignal.timeout(300))).rejects.toThrow();
  expect((await ask()).status).toBe(200);
});

test('the relay log shows what went over the wire, but nothing that opens an account', async () => {
  const alice = await place.signIn('alice');
  await alice.say(BOB, 'in the clear');
  // Searched as one string, so that a secret would be found at any depth.
  const log = JSON.stringify(await controls().relayLog());
  expect(log).toContain('in the clear');
  for (const secret of [alice.transferToken, 'client_nonce']) expect(log).not.toContain(secret);
});

test('no web page steers the server', async () => {
  // The request comes from this machine, so its address would be let in; the Origin header alone
  // earns the 403.
  const options = { method: 'POST', body: '[]', headers: { Origin: 'http://localhost:5180' } };
  expect((await fetch(`${place.server.url}/controls/relayLog`, options)).status).toBe(403);
});
