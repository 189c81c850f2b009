// @vitest-environment node
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startServer } from '.';
import { RawClient } from './testing/RawClient';
import { ALICE, BOB } from './testing/town';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'server-'));
});
afterEach(() => rm(folder, { recursive: true }));

test('a port in use is told as such, and the folder is free for the next try', async () => {
  const other = await startServer();
  await expect(startServer({ folder, port: other.port })).rejects.toMatchObject({ code: 'EADDRINUSE' });
  await other.stop();
  await (await startServer({ folder, port: other.port })).stop();
});

test('an upload that breaks off leaves nothing behind', async () => {
  const server = await startServer({ folder, accounts: { [ALICE]: 'secret', [BOB]: 'secret' } });
  const { transferToken } = await RawClient.signIn(server, ALICE);
  const headers = { Authorization: `Bearer ${transferToken}`, 'Content-Length': 1_000_000 };
  const upload = request(`${server.url}/filetransfer/${ALICE}/${BOB}/t1/a.txt`, { method: 'POST', headers });
  upload.on('error', () => {}).write(Buffer.alloc(100_000));
  const files = (): Promise<string[]> => readdir(join(folder, 'files'));
  await expect.poll(files).toHaveLength(1);
  upload.destroy();
  await expect.poll(files).toEqual([]);
  await server.stop();
});

test('keys, escrow, files and reports nobody heard yet outlive the server', async () => {
  let server = await startServer({ folder, accounts: { [ALICE]: 'secret', [BOB]: 'secret' } });
  const [alice, bob] = [await RawClient.signIn(server, ALICE), await RawClient.signIn(server, BOB)];
  await alice.say(ALICE, 'PUBLIC KEY', { content_type: 'text/pgp-public-key' });
  const key = { account: ALICE, data: 'a2V5', content_type: 'application/json', device_id: 'phone', device_name: '' };
  const { etag } = await alice.ask('account-store-private-key', { ...key, if_none_match: '*' });
  const path = `/filetransfer/${ALICE}/${BOB}/t1/a.txt`;
  const headers = { Authorization: `Bearer ${alice.transferToken}` };
  await fetch(server.url + path, { method: 'POST', headers, body: 'bytes' });
  alice.socket.terminate();
  const report = { account: BOB, receiver: ALICE, message_id: 't1', timestamp: new Date().toISOString() };
  await bob.ask('account-send-disposition-notification', { ...report, state: 'displayed' });
  await server.kill();

  server = await startServer({ folder, accounts: { [ALICE]: 'not taken: the account is there' } });
  const again = await RawClient.signIn(server, ALICE);
  expect(await again.hears('message-state-changed')).toMatchObject([{ message_id: 't1', state: 'displayed' }]);
  expect(await again.ask('account-check-if-key-exists', { account: ALICE })).toEqual({ public_key: 'PUBLIC KEY' });
  const escrowed = await again.ask('account-fetch-private-key', { account: ALICE, etag: null });
  expect(escrowed).toEqual({ code: 200, data: 'a2V5', etag });
  expect(await (await fetch(server.url + path)).text()).toBe('bytes');
  await server.stop();
});
