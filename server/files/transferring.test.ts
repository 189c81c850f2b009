// @vitest-environment node
import { randomBytes } from 'node:crypto';
import { request } from 'node:http';
import { expect, test } from 'vitest';
import { ALICE, BOB, MALLORY, town } from '../testing/town';

const place = town();
const pathOf = (id: string, name = 'holiday photo #1.jpg.asc'): string =>
  `/filetransfer/${ALICE}/${BOB}/${id}/${encodeURIComponent(name)}`;

const post = (path: string, token: string, body: Uint8Array<ArrayBuffer> = new Uint8Array(3)): Promise<Response> =>
  fetch(place.server.url + path, {
    method: 'POST',
    headers: { 'Content-Type': 'image/jpeg', ...(token && { Authorization: `Bearer ${token}` }) },
    body,
  });

test('a file goes up once, is announced to both sides, and comes down byte by byte', async () => {
  const [alice, bob] = [await place.signIn('alice'), await place.signIn('bob')];
  const file = new Uint8Array(randomBytes(3_000_000));
  const path = pathOf('t1');
  const twice = await Promise.all([1, 2].map(() => post(path, alice.transferToken, file)));
  const later = await post(path, alice.transferToken, new Uint8Array(5));
  expect([...twice, later].map(({ status }) => status)).toEqual([200, 200, 200]);

  const [received] = await bob.hears('incoming-message');
  const [sent] = await alice.hears('outgoing-message');
  expect(sent?.message).toMatchObject({ message_id: 't1', state: 'accepted', content: received?.message.content });
  const content = JSON.parse(received?.message.content ?? '') as { url: string };
  expect(content).toMatchObject({
    transfer_id: 't1',
    filename: 'holiday photo #1.jpg.asc',
    filesize: file.length,
    filetype: 'image/jpeg',
    sender: { uri: ALICE },
    receiver: { uri: BOB },
  });
  expect(await bob.sync()).toHaveLength(1);

  for (const url of [content.url, place.server.url + path]) {
    const answer = await fetch(url);
    expect(answer.headers.get('content-length')).toBe(`${file.length}`);
    expect(Buffer.compare(new Uint8Array(await answer.arrayBuffer()), file)).toBe(0);
  }
  expect((await fetch(place.server.url + pathOf('t2'))).status).toBe(404);
});

test('nobody uploads without the login of the sender, nor to nobody', async () => {
  const [alice, mallory, bob] = [await place.signIn('alice'), await place.signIn('mallory'), await place.signIn('bob')];
  expect((await post(pathOf('t1'), '')).status).toBe(401);
  expect((await post(pathOf('t1'), 'guessed')).status).toBe(401);
  expect((await post(pathOf('t1'), mallory.transferToken)).status).toBe(403);
  expect((await post(`/filetransfer/${ALICE}/nobody@alpha.test/t1/a.txt`, alice.transferToken)).status).toBe(404);
  await alice.ask('account-unregister', { account: ALICE });
  expect((await post(pathOf('t1'), alice.transferToken)).status).toBe(401);

  expect((await fetch(place.server.url + pathOf('t1'))).status).toBe(404);
  await bob.settle();
  expect(bob.events).toEqual([]);
});

test('only the sender can take a file back', async () => {
  const [alice, mallory] = [await place.signIn('alice'), await place.signIn('mallory')];
  await place.signIn('bob');
  await post(pathOf('t1'), alice.transferToken);
  const statuses: number[] = [];
  for (const token of ['', mallory.transferToken, alice.transferToken]) {
    await post('/filetransfer/cancel/t1', token);
    statuses.push((await fetch(place.server.url + pathOf('t1'))).status);
  }
  expect(statuses).toEqual([200, 200, 404]);
});

test.each([
  `/filetransfer/${MALLORY}/${BOB}/t1/..%2F..%2Fserver.db`,
  `/filetransfer/${MALLORY}/${BOB}/%2e%2e/server.db`,
  `/filetransfer/${MALLORY}/${BOB}/t1/..%5Cserver.db`,
  '/filetransfer/../../../../../../../../../etc/passwd',
])('the path %s leads nowhere', async (path) => {
  const { transferToken } = await place.signIn('mallory');
  for (const method of ['GET', 'POST']) {
    // Not fetch, which tidies the path up before it asks.
    const status = await new Promise((answer, failed) =>
      request(place.server.url, { path, method, headers: { Authorization: `Bearer ${transferToken}` } })
        .once('response', (response) => answer(response.resume().statusCode))
        .once('error', failed)
        .end('x'),
    );
    expect(status).toBe(400);
  }
});
