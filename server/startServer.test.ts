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
