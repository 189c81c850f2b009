import { pgpEngine } from '../phone/run/pgpEngine';
import type { LocalServer } from '../server';

/**
 * People can write to support only once it has a key, and nobody may have opened its phone yet. The pair is left with the
 * server as that phone would leave it, so its first sign-in finds it there.
 */
export async function giveKeys(server: LocalServer, address: string, password: string): Promise<void> {
  const keys = await pgpEngine.generate(address);
  const record = {
    private_key: await pgpEngine.encryptWithPassword(keys.private, password),
    public_key: keys.public,
    device: 'npm start',
    timestamp: new Date().toISOString(),
  };
  const escrowedKey = Buffer.from(JSON.stringify(record)).toString('base64');
  await server.controls.seedAccount({ address, password, publicKey: keys.public, escrowedKey });
}
