import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { requestOutside } from './requestOutside';

async function serve(answer: RequestListener): Promise<string> {
  const server = createServer(answer).listen(0, '127.0.0.1');
  await new Promise((listening) => server.once('listening', listening));
  onTestFinished(() => void server.close());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test('a link is followed as whoever the app wants to be', async () => {
  const server = await serve(({ headers, url }, response) => {
    if (url === '/short') response.writeHead(302, { location: '/place?q=1' }).end();
    else response.end([url, headers['user-agent'], headers.cookie].join(' '));
  });
  const headers = { 'User-Agent': 'curl/8.4.0', Cookie: 'CONSENT=YES+' };
  const { body, status, url } = await requestOutside({ url: `${server}/short`, headers }, server);
  expect([status, url, String(body)]).toEqual([200, `${server}/place?q=1`, '/place?q=1 curl/8.4.0 CONSENT=YES+']);
});

test('nobody gets at this computer or its neighbours, whatever they are called, also by a redirect', async () => {
  const secret = await serve((_request, response) => void response.end('secret'));
  const { port } = new URL(secret);
  const server = await serve((_request, response) => void response.writeHead(302, { location: secret }).end());
  const urls = [
    secret,
    `${server}/`,
    `http://localhost:${port}`,
    `http://2130706433:${port}`,
    `http://[::1]:${port}`,
    `http://[::ffff:127.0.0.1]:${port}`,
    'http://192.168.1.1',
    'http://10.0.0.1',
    'http://169.254.169.254/latest/meta-data',
    'http://[fe80::1]',
  ];
  for (const url of urls)
    await expect(requestOutside({ url, headers: {} }, server), url).rejects.toThrow('Not an address outside');
  await expect(requestOutside({ url: 'file:///etc/passwd', headers: {} }, server)).rejects.toThrow('Not an address');
});
