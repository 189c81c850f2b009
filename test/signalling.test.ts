// @vitest-environment node
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type LocalServer, startServer } from '../server';
import { createConnection } from '../src/nuvrartc';
import type { Account, Connection, JournalEntry } from '../src/nuvrartc/types';
import { usePhone } from '../src/platform/phone';
import { memoryPhone, startRun } from './memoryPhone';

const ALICE = 'alice@alpha.test';
const BOB = 'bob@alpha.test';

/** One device of a person, with all that it heard, in order. */
interface Client {
  connection: Connection;
  account: Account;
  heard: string[];
}

const run = startRun(memoryPhone('signalling'));
usePhone(run.phone);

let folder: string;
let server: LocalServer;
let connections: Connection[];

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'signalling-'));
  server = await startServer({ folder, accounts: { [ALICE]: 'secret', [BOB]: 'secret', 'carol@beta.test': 'secret' } });
  connections = [];
});

afterEach(async () => {
  for (const connection of connections) connection.close();
  await server.stop();
  await rm(folder, { recursive: true });
});

async function signIn(address: string, { deviceId = 'phone', password = 'secret' } = {}): Promise<Client> {
  const connection = createConnection({ server: server.wsServer });
  connections.push(connection);
  const heard: string[] = [];
  const account = await new Promise<Account>((resolve, reject) => {
    connection.addAccount({ account: address, password, deviceId, deviceName: deviceId }, (error, added) =>
      added ? resolve(added) : reject(error!),
    );
  });
  account.on('registrationStateChanged', (_old, state, { reason }) =>
    heard.push(reason ? `${state}: ${reason}` : state),
  );
  account.on('incomingMessage', (message) => heard.push(`in ${message.id}: ${message.content}`));
  account.on('outgoingMessage', (message) => heard.push(`out ${message.id} to ${message.receiver}: ${message.state}`));
  account.on('messageStateChanged', (id, state) => heard.push(`${id} ${state}`));
  account.register();
  await expect.poll(() => account.registrationState).toMatch(/registered|failed/);
  return { connection, account, heard };
}

function send({ account }: Client, to: string, text: string, id: string): Promise<void> {
  return new Promise((resolve, reject) =>
    account.sendMessage(to, text, 'text/plain', { id }, (error) => (error ? reject(error) : resolve())),
  );
}

function report({ account }: Client, to: string, id: string, state: 'delivered' | 'displayed'): Promise<void> {
  return new Promise((resolve, reject) =>
    account.sendDispositionNotification(to, id, new Date(), state, (error) => (error ? reject(error) : resolve())),
  );
}

function journal({ account }: Client): Promise<JournalEntry[]> {
  const entries: JournalEntry[] = [];
  return new Promise((resolve) => {
    account.on('syncConversations', (page) => {
      entries.push(...page.entries);
      if (!page.more) resolve(entries);
    });
    account.syncConversations(null);
  });
}

test.each([
  [ALICE, 'wrong'],
  ['nobody@alpha.test', 'secret'],
])('%s with the password "%s" is refused', async (address, password) => {
  const { heard } = await signIn(address, { password });
  expect(heard.at(-1)).toMatch(/^failed: .*904/);
});

test('a message sent while the other is away waits in the journal, also while the server is killed', async () => {
  const alice = await signIn(ALICE);
  await send(alice, BOB, 'hello', 'm1');
  await server.kill();
  server = await startServer({ folder });

  const bob = await signIn(BOB);
  const entries = await journal(bob);
  expect(entries.map(({ id, content }) => [id, content])).toEqual([['m1', 'hello']]);
  expect(bob.heard).toEqual(['registering', 'registered']);
});

test('a message sent twice under one id arrives once, in order with the next', async () => {
  const alice = await signIn(ALICE);
  const bob = await signIn(BOB);
  await send(alice, BOB, 'hello', 'm1');
  await send(alice, BOB, 'hello', 'm1');
  await send(alice, BOB, 'bye', 'm2');
  await expect.poll(() => bob.heard.at(-1)).toBe('in m2: bye');
  expect(bob.heard).toEqual(['registering', 'registered', 'in m1: hello', 'in m2: bye']);
});

test('reports travel back to the sender, also when it was away', async () => {
  const alice = await signIn(ALICE);
  const bob = await signIn(BOB);
  await send(alice, BOB, 'hello', 'm1');
  await report(bob, ALICE, 'm1', 'delivered');
  await expect.poll(() => alice.heard.slice(2)).toEqual(['m1 accepted', 'm1 delivered']);

  alice.connection.close();
  await report(bob, ALICE, 'm1', 'displayed');
  const again = await signIn(ALICE);
  await expect.poll(() => again.heard.at(-1)).toBe('m1 displayed');
});

test('the own other devices hear what was sent, the sending one does not', async () => {
  const phone = await signIn(ALICE);
  const tablet = await signIn(ALICE, { deviceId: 'tablet' });
  await send(phone, BOB, 'hello', 'm1');
  await expect.poll(() => tablet.heard.at(-1)).toBe(`out m1 to ${BOB}: accepted`);
  await expect.poll(() => phone.heard.at(-1)).toBe('m1 accepted');
});

test('a first device finds no key, publishes one, and others look it up', async () => {
  const alice = await signIn(ALICE);
  const found = (): Promise<string | null> => new Promise((resolve) => alice.account.checkIfKeyExists(resolve));
  expect(await found()).toBeNull();
  await new Promise<unknown>((resolve) =>
    alice.account.sendMessage(ALICE, 'PUBLIC KEY', 'text/pgp-public-key', {}, resolve),
  );
  expect(await found()).toBe('PUBLIC KEY');

  const keys: (string | null)[] = [];
  const bob = await signIn(BOB);
  bob.connection.on('publicKey', ({ publicKey }) => keys.push(publicKey));
  bob.connection.lookupPublicKey(ALICE);
  bob.connection.lookupPublicKey('carol@beta.test');
  await expect.poll(() => keys).toEqual(['PUBLIC KEY', null]);
});

test('a message that was under way when the network went fails, and can be sent again', async () => {
  const alice = await signIn(ALICE);
  const bob = await signIn(BOB);
  await server.controls.disturbMessages({ on: 'sending', what: 'drop', times: 1 });
  const lost = expect(send(alice, BOB, 'hello', 'm1')).rejects.toThrow('Connection lost');
  await expect.poll(async () => JSON.stringify(await server.controls.relayLog())).toContain('hello');
  await server.controls.cutSockets(ALICE);
  await lost;

  await expect.poll(() => alice.connection.state).toBe('ready');
  alice.account.register();
  await send(alice, BOB, 'hello', 'm1');
  await expect.poll(() => bob.heard.slice(2)).toEqual(['in m1: hello']);
});

test('two accounts sign in side by side on one connection', async () => {
  const connection = createConnection({ server: server.wsServer });
  connections.push(connection);
  const accounts = await Promise.all(
    [ALICE, BOB].map(
      (account) =>
        new Promise<Account>((added) =>
          connection.addAccount({ account, password: 'secret', deviceId: 'phone', deviceName: '' }, (_error, one) =>
            added(one!),
          ),
        ),
    ),
  );
  for (const account of accounts) account.register();
  await expect
    .poll(() => accounts.map(({ registrationState }) => registrationState))
    .toEqual(['registered', 'registered']);
});

test('others see a new name at once, and the account stays registered', async () => {
  const [alice, bob] = [await signIn(ALICE), await signIn(BOB)];
  const names: string[] = [];
  bob.account.on('incomingMessage', ({ sender }) => names.push(sender.displayName));
  alice.account.rename('Alice Liddell');
  await expect
    .poll(async () => {
      await send(alice, BOB, 'hello', crypto.randomUUID());
      return names.at(-1);
    })
    .toBe('Alice Liddell');
  expect(alice.heard.filter((line) => line.startsWith('regist'))).toEqual(['registering', 'registered']);
});
