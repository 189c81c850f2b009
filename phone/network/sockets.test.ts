import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { memoryPhone, startRun } from '../../test/memoryPhone';

async function echoServer(): Promise<{ url: string; server: WebSocketServer }> {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  server.on('connection', (socket) => socket.on('message', (data) => socket.send(data as Buffer, { binary: false })));
  await new Promise((ready) => server.once('listening', ready));
  onTestFinished(() => void server.close());
  return { server, url: `ws://127.0.0.1:${(server.address() as AddressInfo).port}` };
}

test('a socket hears its server until the network goes, and then no more', async () => {
  const { url, server } = await echoServer();
  const body = memoryPhone('alice');
  const { network } = startRun(body).phone;
  const heard: string[] = [];
  const socket = network.openSocket(url, {
    open: () => socket.send('hello'),
    message: (text) => heard.push(text),
    close: ({ code }) => heard.push(`closed ${code}`),
  });
  await expect.poll(() => heard).toEqual(['hello']);
  socket.send('too late');
  body.controls.connect('none');
  expect(heard).toEqual(['hello', 'closed 1006']);
  await expect.poll(() => server.clients.size).toBe(0);
  expect(heard).toHaveLength(2);

  const offline = new Promise((closed) => network.openSocket(url, { close: closed }));
  expect(await offline).toMatchObject({ code: 1006 });
});

test('the sockets of a killed app close', async () => {
  const { url, server } = await echoServer();
  const run = startRun(memoryPhone('alice'));
  run.phone.network.openSocket(url, { close: () => expect.fail('a dead app hears nothing') });
  await expect.poll(() => server.clients.size).toBe(1);
  run.end();
  await expect.poll(() => server.clients.size).toBe(0);
});

test('who watches the network hears its present state at once', () => {
  const body = memoryPhone('alice');
  const { network } = startRun(body).phone;
  const heard: unknown[] = [];
  const watch = network.onState(({ type, connected }) => heard.push([type, connected]));
  body.controls.connect('cellular');
  body.controls.connect('none');
  watch.remove();
  body.controls.connect('wifi');
  expect(heard).toEqual([
    ['wifi', true],
    ['cellular', true],
    ['none', false],
  ]);
});
