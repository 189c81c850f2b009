import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, test } from 'vitest';
import { tilesFrom } from './tiles';

let server: Server;
afterEach(() => void server.close());

test('without a map server, the phone gets a drawing that says where it lies', async () => {
  const answer = tilesFrom(null);
  server = createServer((request, response) => {
    if (!answer(request, response)) response.writeHead(404).end();
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const page = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const tile = await fetch(`${page}/15/16830/10770.png`);
  expect([tile.headers.get('content-type'), tile.headers.get('cache-control')]).toEqual([
    'image/svg+xml',
    'public, max-age=60',
  ]);
  expect(await tile.text()).toMatch(/>52\.370<.*|>4\.900</);
  expect((await fetch(`${page}/15/../../secret.png`)).status).toBe(404);
});
