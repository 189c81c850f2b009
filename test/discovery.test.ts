import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import type { KeyValue } from '../src/platform/keyValue';
import { deploymentFor } from '../scripts/deployment';
import { type Handset, openTown, PASSWORD } from './kit';
import { memoryPhone } from './memoryPhone';
import { openApp } from './openApp';

/** Texts that outlive the app, on the phone that was opened last. */
const storage = async (): Promise<KeyValue> => (await import('../src/platform/phone')).phone.keyValue;

/** A web server of somebody else, with one file. */
async function publish(file: unknown): Promise<string> {
  const server = createServer((_request, response) => response.end(JSON.stringify(file))).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await new Promise((listening) => server.once('listening', listening));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/config.json`;
}

const isAt = async ({ nuvra }: Handset, domain: string): Promise<void> =>
  expect
    .poll(() => nuvra.state)
    .toMatchObject({
      nuvraDomain: domain,
      defaultDomain: domain,
      NuvraServerDiscovery: false,
      NuvraServerDiscoveryResult: 'ready',
    });

test('a server is found from its domain while one of the two resolvers is dead', async () => {
  const town = await openTown();
  await town.server.controls.disturbHttp({ path: '/resolve', what: 'no answer' });
  const alice = await town.newPhone('alice');
  await isAt(alice, 'alpha.test');
  expect(alice.nuvra.state.serverSettingsUrl).toBe(`${town.server.url}/settings`);
});

test('a domain that does not answer keeps the configuration that worked before', async () => {
  const town = await openTown();
  const alice = await town.newPhone('alice');
  await alice.nuvra.lookupNuvraServer('beta.test');
  await isAt(alice, 'beta.test');

  await town.server.controls.disturbHttp({ path: '/nuvra-config.json', what: { status: 502 } });
  await alice.nuvra.lookupNuvraServer('alpha.test');
  await isAt(alice, 'alpha.test');

  await town.server.controls.disturbHttp({ path: '/', what: { status: 502 } });
  await alice.nuvra.lookupNuvraServer('beta.test');
  await isAt(alice, 'beta.test');
});

test('texts that were damaged on the phone are in nobody’s way', async () => {
  const town = await openTown();
  const alice = await town.newPhone('alice');
  const { set } = await storage();
  await Promise.all([set('configuration', '{"wsServer":'), set('configurations', 'oops')]);
  await alice.reopen();
  await isAt(alice, 'alpha.test');
});

test('an incomplete configuration changes nothing, and the user can go on', async () => {
  const town = await openTown();
  const { nuvra } = await town.newPhone('alice');
  const { wsUrl } = nuvra.state;
  const url = await publish({ wsServer: 'ws://127.0.0.1:9/ws', defaultDomain: 'odd.test' });
  expect(await nuvra.downloadNuvraConfiguration('odd.test', url)).toMatchObject({ defaultDomain: 'odd.test' });
  await expect
    .poll(() => nuvra.state)
    .toMatchObject({
      wsUrl,
      nuvraDomain: 'alpha.test',
      NuvraServerDiscovery: false,
      NuvraServerStatus: 'No server available',
    });
});

test('the server that the user chose last counts, not the one that answers last', async () => {
  const town = await openTown();
  const alice = await town.newPhone('alice');
  const slow = { path: '/nuvra-config.json?domain=beta.test', what: { delayMs: 300 } };
  await town.server.controls.disturbHttp(slow);
  await Promise.all([alice.nuvra.lookupNuvraServer('beta.test'), alice.nuvra.lookupNuvraServer('alpha.test')]);
  await isAt(alice, 'alpha.test');
});

test.each([
  ['looked at next', true, 'nowhere.test', 'No DNS TXT record'],
  ['chosen next', false, 'alpha.test', ''],
])('a look at a server says nothing of the one %s', async (_, checkOnly, domain, status) => {
  const town = await openTown();
  const { nuvra } = await town.newPhone('alice');
  await nuvra.lookupNuvraServer('beta.test', true);
  const connection = nuvra.state.testConnection!;
  await nuvra.lookupNuvraServer(domain, checkOnly);
  expect(connection.state).toBe('closed');
  await expect.poll(() => nuvra.state.NuvraServerDiscovery).toBe(false);
  expect(nuvra.state.NuvraServerStatus).toBe(status);
});

test('after a look at other servers, one signs in at the first', async () => {
  const town = await openTown();
  const alice = await town.newPhone('alice');
  const says = async (status: string): Promise<void> => {
    await expect.poll(() => alice.nuvra.state.NuvraServerStatus).toBe(status);
  };
  await alice.nuvra.lookupNuvraServer('beta.test', true);
  await says('Server connection successful');
  await alice.nuvra.lookupNuvraServer('nowhere.test', true);
  await says('No DNS TXT record');
  expect(alice.nuvra.state.defaultDomain).toBe('alpha.test');
  await alice.nuvra.handleSignIn(alice.address, PASSWORD);
  await alice.registered();
});

test('a new phone that starts without a network finds its server once there is one', async () => {
  const town = await openTown();
  const body = memoryPhone('offline', { deployment: deploymentFor(town.server) });
  body.controls.connect('none');
  const { nuvra, close } = await openApp(body);
  onTestFinished(close);
  await expect.poll(() => nuvra.state.NuvraServerStatus).toBe('No DNS TXT record');
  await expect.poll(() => nuvra._wasConnected).toBe(false);
  body.controls.connect('wifi');
  await expect.poll(() => nuvra.state.wsUrl).toBe(town.server.wsServer);
  expect(nuvra.state.connectivity).toBe('wifi');
});
