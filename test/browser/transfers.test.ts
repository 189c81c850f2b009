import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { openPhone } from './openPhone';

const SIZE = 5_000_000;

/** Keeps what it is sent, and gives it to whoever asks. */
async function serveOneFile(): Promise<string> {
  let file = Buffer.alloc(0);
  const server = createServer((request, response) => {
    response.setHeader('Access-Control-Allow-Origin', '*').setHeader('Access-Control-Allow-Headers', 'Authorization');
    const parts: Buffer[] = [];
    request.on('data', (part: Buffer) => parts.push(part));
    request.on('end', () => {
      if (request.method === 'POST') file = Buffer.concat(parts);
      response.end(request.method === 'GET' ? file : request.headers.authorization);
    });
  });
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  onTestFinished(() => void server.close());
  return `ws://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test('a file streams to the server and back, telling how far it is', async () => {
  const alice = await openPhone('alice');
  const given = { url: await serveOneFile(), size: SIZE };
  const seen = await alice.inApp(async ({ files, transfers }, { url, size }) => {
    const [from, to] = [`${files.documents}/video`, `${files.documents}/bob/video`];
    const video = new Uint8Array(size).map((_, place) => place % 251);
    await files.writeBytes(from, video);
    const sent: number[] = [];
    const answer = await transfers.upload(url, from, { Authorization: 'Bearer 1' }, (now) => sent.push(now)).done;
    const received: number[] = [];
    await new Promise<void>((done, failed) =>
      transfers.download('1', url, to).listen({
        progress: ({ bytesDownloaded }) => received.push(bytesDownloaded),
        done,
        error: ({ error }) => failed(new Error(error)),
      }),
    );
    const back = await files.readBytes(to);
    return {
      answer,
      isSame: back.length === size && back.every((byte, place) => byte === video[place]),
      sent: sent.at(-1),
      steps: received.length,
      received: received.at(-1),
    };
  }, given);
  expect(seen).toMatchObject({ answer: { status: 200, body: 'Bearer 1' }, isSame: true, sent: SIZE, received: SIZE });
  expect(seen.steps).toBeGreaterThan(5);
});
