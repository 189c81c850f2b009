import { expect, test } from 'vitest';
import type { EventData } from '../../src/nuvrartc/wire';
import { RawClient } from '../testing/RawClient';
import { ALICE, BOB, town } from '../testing/town';

const place = town();
const DAY_MS = 86_400_000;
const visit = async (target: string, name = ''): Promise<RawClient> => {
  const answer = await fetch(`${place.server.url}/guest`, { method: 'POST', body: JSON.stringify({ target, name }) });
  const { account, password } = (await answer.json()) as { account: string; password: string };
  const guest = await RawClient.connect(place.server, account);
  await guest.register(password, 'browser');
  return guest;
};
const call = (client: RawClient, target: string, id = 'c1'): Promise<{ call_id: string }> =>
  client.ask('account-call', { account: client.account, call: id, target, sdp: 'offer', headers: [] });

test('whoever has a link rings its owner under the name of the link, and never learns whose it is', async () => {
  const alice = await place.signIn('alice');
  const { link } = await alice.ask('account-call-links', {
    account: ALICE,
    operation: 'create',
    name: 'Plumber',
    expires: Date.now() + DAY_MS,
  });
  const address = `${link!.token}@anonymous.invalid`;
  const guest = await visit(address, 'Mario');
  await call(guest, address);
  const [ringing] = (await alice.hears('incoming-call')) as [EventData['incoming-call']];
  expect(ringing.sender).toEqual({ uri: guest.account, display_name: 'Plumber' });

  const headers = [{ name: 'X-Nuvra-Device-Name', value: "Alice's phone" }];
  await alice.ask('call-answer', { account: ALICE, call: ringing.call, sdp: 'answer', headers });
  const message = { message_id: 'm1', content_type: 'text/plain', content: 'hello' };
  await alice.ask('call-send-message', { account: ALICE, call: ringing.call, ...message });
  expect(await guest.hears('call-message')).toMatchObject([{ sender: { uri: address } }]);
  expect(JSON.stringify(guest.events)).not.toMatch(/alice|Plumber/i);

  const { links } = await alice.ask('account-call-links', { account: ALICE, operation: 'list' });
  expect(links).toMatchObject([{ name: 'Plumber', calls: 1, expired: false }]);
  await alice.ask('account-call-links', { account: ALICE, operation: 'remove', id: link!.id });
  const late = await visit(address);
  await call(late, address);
  await expect.poll(() => late.of('call-state-changed').at(-1)).toMatchObject({ reason: '404 Not Found' });
});

test('a guest can call one address, and nothing else', async () => {
  await place.signIn('alice');
  const guest = await visit(ALICE, 'Dave');
  await call(guest, ALICE);
  const { account } = guest;
  await expect(call(guest, BOB)).rejects.toThrow('403');
  await expect(guest.ask('account-call-links', { account, operation: 'list' })).rejects.toThrow('403');
  await expect(guest.ask('account-check-if-key-exists', { account })).rejects.toThrow('403');

  const file = `${place.server.url}/filetransfer/${account}/${BOB}/t1/offer.pdf`;
  const headers = { Authorization: `Bearer ${guest.transferToken}` };
  expect((await fetch(file, { method: 'POST', headers, body: 'x' })).status).toBe(401);
});

test('a guest has one call at a time, and keeps no other guest from calling', async () => {
  const alice = await place.signIn('alice');
  const [dave, erin] = [await visit(ALICE, 'Dave'), await visit(ALICE, 'Erin')];
  await call(dave, ALICE);
  await expect(call(dave, ALICE, 'c2')).rejects.toThrow('403');
  await call(erin, ALICE);
  await alice.hears('incoming-call', 2);
  await dave.ask('call-terminate', { account: dave.account, call: 'c1' });
  await call(dave, ALICE, 'c3');
  await alice.hears('incoming-call', 3);
});

test.each([
  ['a guest who closes the page is gone at once', () => visit(ALICE, 'Dave'), 1001, 'terminated'],
  ['a guest who has lost the line keeps ringing', () => visit(ALICE, 'Dave'), undefined, undefined],
  ['an app that is closed may come back, and keeps ringing', () => place.signIn('bob'), 1001, undefined],
])('%s', async (_, come, code, state) => {
  const alice = await place.signIn('alice');
  const caller = await come();
  await call(caller, ALICE);
  await alice.hears('incoming-call');
  caller.socket.close(code);
  await caller.closed();
  await alice.settle();
  await expect.poll(() => alice.of('call-state-changed').at(-1)?.state).toBe(state);
});
