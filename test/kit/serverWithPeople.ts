import { onTestFinished } from 'vitest';
import { type LocalServer, startServer } from '../../server';
import { addressOf, everybody, keysOf, type Name, PASSWORD } from './people';

/** The server, with alice, bob, carol and mallory at alpha.test, and dora at beta.test. It stops when the test ends. */
export async function serverWithPeople(withoutKeys: Name[] = [], addressBook = false): Promise<LocalServer> {
  const server = await startServer({ addressBook });
  onTestFinished(() => server.stop());
  for (const name of everybody) {
    const { public: publicKey, escrow: escrowedKey } = keysOf(name);
    const keys = withoutKeys.includes(name) ? {} : { publicKey, escrowedKey };
    await server.controls.seedAccount({ address: addressOf(name), password: PASSWORD, ...keys });
  }
  return server;
}
