import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { memoryPhone, type RunOfApp, startRun } from '../../test/memoryPhone';
import type { DownloadTask } from '../../src/platform/http';

/** Answers its address, which begins with "ws:" as file addresses of a server without TLS do. */
async function serve(answer: (...exchange: Parameters<RequestListener>) => unknown): Promise<string> {
  const server = createServer((...exchange) => void answer(...exchange));
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  onTestFinished(() => void server.close());
  return `ws://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/** Everything the task reports, up to its end. */
function reportOf(task: DownloadTask): Promise<unknown[]> {
  const heard: unknown[] = [];
  return new Promise((ended) =>
    task.listen({
      begin: (event) => heard.push(event),
      progress: (event) => heard.push(event),
      done: () => ended([...heard, 'done']),
      error: (event) => ended([...heard, event]),
    }),
  );
}

test('a file travels to the server and back unchanged', async () => {
  const { files, transfers } = startRun(memoryPhone('alice')).phone;
  const photo = Uint8Array.from({ length: 600_000 }, (_, index) => index % 251);
  let stored = Buffer.alloc(0);
  const url = await serve(async (request, response) => {
    if (request.method === 'GET') return response.setHeader('Content-Length', stored.length).end(stored);
    stored = Buffer.concat(await request.toArray());
    return response.end(`for ${request.headers.authorization}`);
  });
  await files.writeBytes('/documents/photo', photo);

  const sent: number[][] = [];
  const headers = { Authorization: 'Bearer 1' };
  const upload = transfers.upload(url, '/documents/photo', headers, (...now) => sent.push(now));
  expect(await upload.done).toEqual({ status: 200, body: 'for Bearer 1' });
  expect(sent.at(-1)).toEqual([photo.length, photo.length]);

  const report = await reportOf(transfers.download('1', url, '/documents/bob/photo'));
  expect(report).toContainEqual({ expectedBytes: photo.length });
  expect(report.slice(-2)).toEqual([{ bytesDownloaded: photo.length, bytesTotal: photo.length }, 'done']);
  expect(Buffer.compare(await files.readBytes('/documents/bob/photo'), photo)).toBe(0);
});

test('a refused download says why and leaves nothing', async () => {
  const { files, transfers } = startRun(memoryPhone('alice')).phone;
  const url = await serve((_, response) => response.writeHead(404).end('not here'));
  const report = await reportOf(transfers.download('1', url, '/documents/photo'));
  expect(report).toEqual([{ error: expect.any(String), errorCode: 404 }]);
  expect(await files.exists('/documents/photo')).toBe(false);
  expect(await transfers.existing()).toEqual([]);
});

test('a server that never answers ends the transfer', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { files, transfers } = startRun(memoryPhone('alice')).phone;
  await files.writeBytes('/documents/photo', Uint8Array.of(1));
  const asked: (() => void)[] = [];
  const url = await serve(() => asked.shift()?.());
  const isAsked = (): Promise<void> => new Promise((answer) => void asked.push(answer));

  const first = isAsked();
  const upload = transfers.upload(url, '/documents/photo', {}).done.catch((error: Error) => error.message);
  await first;
  vi.advanceTimersByTime(60_000);
  expect(await upload).toBe('The server does not answer');

  const second = isAsked();
  const report = reportOf(transfers.download('1', url, '/documents/bob/photo'));
  await second;
  vi.advanceTimersByTime(60_000);
  expect(await report).toEqual([{ error: 'The server does not answer', errorCode: 0 }]);
});

/** A server that sends the first half, and the second one when it is told to. */
async function serveInHalves(): Promise<{ url: string; sendTheRest: () => void }> {
  let sendTheRest = (): void => undefined;
  const url = await serve((_, response) => {
    response.writeHead(200, { 'Content-Length': 8 }).write('half');
    sendTheRest = () => response.end('half');
  });
  return { url, sendTheRest: () => sendTheRest() };
}

test('a download goes on while the app is closed, and its end waits for the next run', async () => {
  const body = memoryPhone('alice');
  const { url, sendTheRest } = await serveInHalves();
  const closed = startRun(body);
  await begun(closed, url);
  closed.end();
  sendTheRest();

  const { files, transfers } = startRun(body).phone;
  await expect.poll(() => files.exists('/documents/photo')).toBe(true);
  const [task] = await transfers.existing();
  expect(await reportOf(task!)).toEqual(['done']);
  expect(await transfers.existing()).toEqual([]);
});

test('a lost network ends a download without a partial file', async () => {
  const body = memoryPhone('alice');
  const run = startRun(body);
  const { url } = await serveInHalves();
  const report = reportOf(await begun(run, url));
  body.controls.connect('none');
  expect((await report).at(-1)).toEqual({ error: 'No network', errorCode: 0 });
  expect(await run.phone.files.exists('/documents/photo')).toBe(false);
  await expect(run.phone.transfers.upload(url, '/documents/photo', {}).done).rejects.toThrow();
});

async function begun({ phone }: RunOfApp, url: string): Promise<DownloadTask> {
  const task = phone.transfers.download('1', url, '/documents/photo');
  await new Promise<void>((begin) => task.listen({ begin: () => begin() }));
  return task;
}
