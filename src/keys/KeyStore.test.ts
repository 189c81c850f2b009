// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { type LocalServer, startServer } from '../../server';
import { createConnection } from '../nuvrartc';
import type { Account, Connection } from '../nuvrartc/types';
import { usePhone } from '../platform/phone';
import { KeyStore } from './KeyStore';
import { keyTransport } from './keyTransport';

const ALICE = 'alice@alpha.test';
const keys = (name: string): { public: string; sealed: string } => ({ public: `${name} public`, sealed: `${name} 🔒` });
const notice = (change: object): string =>
  JSON.stringify({ namespace: 'keys', id: 'pgp-private', op: 'put', ...change });

let server: LocalServer;
let connections: Connection[] = [];

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  usePhone(startRun(memoryPhone('alice')).phone);
  server = await startServer({ accounts: { [ALICE]: 'secret' } });
});
afterEach(async () => {
  for (const connection of connections.splice(0)) connection.close();
  await server.stop();
  vi.useRealTimers();
});

interface Device {
  account: Account;
  store: KeyStore;
  fetched: string[];
}

/** A phone of hers that the server does not know yet. */
async function device(deviceId: string): Promise<Device> {
  const connection = createConnection({ server: server.wsServer });
  connections.push(connection);
  const options = { account: ALICE, password: 'secret', deviceId, deviceName: deviceId };
  const account = await new Promise<Account>((added) => connection.addAccount(options, (_, one) => added(one!)));
  const fetched: string[] = [];
  const store = new KeyStore({
    transport: keyTransport(() => account),
    deviceId,
    deviceName: deviceId,
    log: () => undefined,
    fetched: () => fetched.push(store.escrow.state),
  });
  store.setAccount(ALICE);
  await expect.poll(() => connection.state).toBe('ready');
  return { account, store, fetched };
}

async function registered(deviceId: string): Promise<Device> {
  const made = await device(deviceId);
  made.account.register();
  await expect.poll(() => made.account.registrationState).toBe('registered');
  return made;
}

/** How the server has answered so far. */
const answers = async (): Promise<number[]> =>
  (await server.controls.relayLog()).flatMap(({ frame }) => (frame as { code?: number }).code ?? []);

test('nobody overwrites what another phone has left there since', async () => {
  const [{ store: phone }, { store: tablet }] = [await registered('phone'), await registered('tablet')];
  expect([await phone.fetch('test'), await tablet.fetch('test')]).toEqual(['absent', 'absent']);
  expect(await phone.store(keys('first'))).toBe(true);
  expect(await tablet.store(keys('second'))).toBe(false);
  expect(tablet.escrow).toMatchObject({ state: 'present', keys: keys('first'), isNews: true });
  expect(await tablet.store(keys('second'))).toBe(true);
  expect(await tablet.fetch('test')).toBe('present');
  expect(await phone.fetch('test')).toBe('present');
  expect([phone.escrow.keys, tablet.escrow.keys]).toEqual([keys('second'), keys('second')]);
  expect(await answers()).toEqual([404, 404, 201, 412, 200, 200, 304, 200]);

  phone.setAccount(null);
  expect(phone).toMatchObject({ known: false, escrow: { state: 'unknown', keys: null } });
});

test('something else than keys lies there until keys take its place', async () => {
  const { store } = await registered('phone');
  await server.controls.seedAccount({ address: ALICE, password: 'secret', escrowedKey: btoa('{"private_key":1}') });
  expect(await store.fetch('test')).toBe('invalid');
  expect(await store.store(keys('first'))).toBe(true);
});

test('a server that keeps nothing for accounts leaves nobody waiting for its answer', async () => {
  const { fetched, store } = await registered('phone');
  await server.controls.disturbRequests({ request: 'account-fetch-private-key', reason: '501 Unknown request' });
  await store.fetch('test');
  expect(fetched).toEqual(['unsupported']);
});

test('a server that says nothing is asked again once the phone is registered', async () => {
  const { account, fetched, store } = await device('phone');
  const asked = store.fetch('test');
  expect(store.fetch('another reason')).toBe(asked);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await asked).toBe('unknown');
  await vi.advanceTimersByTimeAsync(30_000);
  expect(fetched).toEqual([]);
  account.register();
  await expect.poll(() => account.registrationState).toBe('registered');
  await vi.advanceTimersByTimeAsync(30_000);
  await expect.poll(() => fetched).toEqual(['absent']);
});

test('a notice about the key of another phone brings it here, also when the old one is on its way', async () => {
  const { store } = await registered('phone');
  for (const content of ['no JSON', 'null', notice({ device_id: 'phone' }), notice({ namespace: 'avatars' })])
    expect(store.handleChanged(content)).toBe(false);
  void store.fetch('test');
  expect(store.handleChanged(notice({ device_id: 'tablet' }))).toBe(true);
  await store.fetch('joins');
  expect(await answers()).toEqual([404, 404]);
});
