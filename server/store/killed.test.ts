// @vitest-environment node
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startServer } from '..';
import { remoteControls } from '../controls/remoteControls';
import { RawClient } from '../testing/RawClient';
import { ALICE, BOB } from '../testing/town';

let folder: string;
let process: ChildProcess;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'killed-'));
});
afterEach(async () => {
  const ended = once(process, 'exit');
  if (process.kill('SIGKILL')) await ended;
  await rm(folder, { recursive: true });
});

async function startProcess(): Promise<{ url: string; wsServer: string }> {
  process = spawn('node', ['scripts/server.mjs', folder], { stdio: ['ignore', 'pipe', 'inherit'] });
  const [url] = (await once(createInterface(process.stdout!), 'line')) as [string];
  return { url, wsServer: `${url.replace('http', 'ws')}/ws` };
}

test('what the server confirmed is there after it was killed at work', async () => {
  const server = await startProcess();
  for (const address of [ALICE, BOB]) await remoteControls(server.url).seedAccount({ address, password: 'secret' });
  await expect(startServer({ folder })).rejects.toThrow('Another server uses');

  const alice = await RawClient.signIn(server, 'alice');
  const confirmed: string[] = [];
  const sending = Array.from({ length: 5000 }, async (_, index) => {
    await alice.say(BOB, 'x'.repeat(1000), { message_id: `${index}` });
    if (confirmed.push(`${index}`) === 1000) process.kill('SIGKILL');
  });
  await alice.closed();
  expect(confirmed.length).toBeGreaterThanOrEqual(1000);
  expect(confirmed.length).toBeLessThan(sending.length);

  const again = await startProcess();
  for (const name of ['alice', 'bob']) {
    const held = new Set((await (await RawClient.signIn(again, name)).sync()).map((entry) => entry.message_id));
    expect(confirmed.filter((id) => !held.has(id))).toEqual([]);
  }
});
