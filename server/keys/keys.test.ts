// @vitest-environment node
import { expect, test } from 'vitest';
import { ALICE, DORA, town } from '../testing/town';

const place = town();

test('the escrow keeps one key, and nobody overwrites what they have not seen', async () => {
  const [phone, tablet] = [await place.signIn('alice'), await place.signIn('alice', 'tablet')];
  const store = (data: string, condition: object): Promise<{ code: number; etag?: string }> =>
    phone.ask('account-store-private-key', {
      account: ALICE,
      data,
      content_type: 'application/json',
      device_id: 'phone',
      device_name: 'Phone',
      ...condition,
    });
  const fetchKey = (etag: string | null): Promise<object> =>
    tablet.ask('account-fetch-private-key', { account: ALICE, etag });

  expect(await fetchKey(null)).toMatchObject({ code: 404 });
  const first = await store('Zmlyc3Q=', { if_none_match: '*' });
  expect(first.code).toBe(201);
  expect(await store('b3RoZXI=', { if_none_match: '*' })).toMatchObject({ code: 412, etag: first.etag });
  const second = await store('c2Vjb25k', { if_match: first.etag });
  expect(second.code).toBe(200);
  expect(await store('b3RoZXI=', { if_match: first.etag })).toMatchObject({ code: 412, etag: second.etag });
  expect(await fetchKey(first.etag ?? null)).toEqual({ code: 200, data: 'c2Vjb25k', etag: second.etag });
  expect(await fetchKey(second.etag ?? null)).toMatchObject({ code: 304 });

  const notices = (await tablet.hears('incoming-message', 2)).map(({ message }) => message);
  expect(notices.map(({ sender, content_type }) => [sender.uri, content_type])).toEqual(
    Array(2).fill([ALICE, 'application/nuvra-storage-changed']),
  );
  const change = { namespace: 'keys', id: 'pgp-private', op: 'put', device_id: 'phone', etag: second.etag };
  expect(JSON.parse(notices[1]?.content ?? '')).toEqual(change);
  expect(await phone.sync()).toEqual([]);

  await place.server.controls.deleteEscrowedKey(ALICE);
  expect(await fetchKey(null)).toMatchObject({ code: 404 });
  await tablet.settle();
  expect(tablet.events).toHaveLength(2);
});

test('who is of the same domain finds the public key that an account sent to itself', async () => {
  const [alice, bob] = [await place.signIn('alice'), await place.signIn('bob')];
  const lookUp = (address: string): Promise<object> => bob.ask('connection-lookup-public-key', { address });
  expect(await lookUp(ALICE)).toEqual({ public_key: null });
  await alice.say(ALICE, 'PUBLIC KEY', { content_type: 'text/pgp-public-key' });
  expect(await lookUp('Alice@Alpha.test')).toEqual({ public_key: 'PUBLIC KEY' });
  const dora = await place.signIn(DORA);
  expect(await dora.ask('connection-lookup-public-key', { address: ALICE })).toEqual({ public_key: null });

  await bob.say(ALICE, 'FORGED KEY', { content_type: 'text/pgp-public-key' });
  expect(await alice.ask('account-check-if-key-exists', { account: ALICE })).toEqual({ public_key: 'PUBLIC KEY' });
});
