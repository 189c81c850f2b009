import { once } from 'node:events';
import { request } from 'node:https';
import { type AddressInfo, createServer } from 'node:net';
import { expect, test } from 'vitest';
import { makeIdentity } from './certificate';
import { listenHere } from './listening';

async function freePort(): Promise<number> {
  const taken = createServer().listen(0);
  await once(taken, 'listening');
  const { port } = taken.address() as AddressInfo;
  taken.close();
  return port;
}

test('others reach the phone over TLS with its own certificate, and nobody once it has closed', async () => {
  const port = await freePort();
  const listener = await listenHere({
    port,
    identity: makeIdentity(),
    connected: (connection) =>
      connection.onData(() => connection.end(new TextEncoder().encode('HTTP/1.1 204 No Content\r\n\r\n'))),
    failed: () => undefined,
  });
  const ask = (): Promise<number | undefined> =>
    new Promise((answered, failed) => {
      const asked = request({ port, host: '127.0.0.1', rejectUnauthorized: false }, ({ statusCode }) =>
        answered(statusCode),
      );
      asked.on('error', failed).end();
    });
  expect(await ask()).toBe(204);
  listener.close();
  await expect(ask()).rejects.toThrow('ECONNREFUSED');
});
