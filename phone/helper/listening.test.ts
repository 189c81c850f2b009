import { request } from 'node:https';
import { expect, test } from 'vitest';
import { makeIdentity } from './certificate';
import { listenHere } from './listening';

test('others reach the phone over TLS with its own certificate, and nobody once it has closed', async () => {
  const port = 49_152 + Math.floor(Math.random() * 16_000);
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
