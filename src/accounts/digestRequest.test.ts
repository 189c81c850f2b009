import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { usePhone } from '../platform/phone';
import { digestRequest } from './digestRequest';

usePhone(startRun(memoryPhone('digest')).phone);

type Answer = [status: number, body: string, challenge?: string];
const challenge: Answer = [401, '', 'Digest realm="r", nonce="n"'];

/** A server that gives these answers, one after the other, and remembers the requests. */
async function answering(...answers: Answer[]): Promise<{ url: string; requests: string[] }> {
  const requests: string[] = [];
  const server = createServer((request, response) => {
    requests.push(`${request.method} ${request.url} ${request.headers.authorization ?? ''}`);
    const [status, body, header] = answers[requests.length - 1]!;
    response.writeHead(status, header ? { 'WWW-Authenticate': header } : {}).end(body);
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await new Promise((listening) => server.once('listening', listening));
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/settings?page=1`, requests };
}

const login = { account: 'alice@alpha.test', password: 'Secret1x' };

test('the second request answers the challenge, for the very address that it asks', async () => {
  const { url, requests } = await answering(challenge, [200, '{"ok":true}']);
  expect(await digestRequest({ ...login, url }, { action: 'set_email', email: '' })).toEqual({ ok: true });
  const asked = 'POST /settings?page=1&realm=alpha.test';
  expect(requests).toEqual([`${asked} `, expect.stringContaining(`${asked} Digest username="alice", realm="r"`)]);
  expect(requests[1]).toContain('uri="/settings?page=1&realm=alpha.test"');
});

test.each<[string, Answer[], string, boolean | undefined]>([
  ['breaks down at once', [[500, '{"x":1}']], 'Unexpected non-401 / non-JSON response: 500 {"x":1}', false],
  ['says no at once', [[200, '{"ok":false}']], 'Unexpected non-401 / non-JSON response: 200 {"ok":false}', true],
  ['shows a page', [[200, '<html>']], 'Unexpected non-401 / non-JSON response: 200 <html>', false],
  ['wants another login', [[401, '', 'Basic realm="r"']], 'Missing or unparseable WWW-Authenticate header', undefined],
  ['knows another password', [challenge, challenge], 'Digest authentication rejected — bad SIP password?', false],
  ['breaks down later', [challenge, [503, 'busy']], 'account_info GET failed: 503 busy', false],
  ['refuses', [challenge, [400, 'bad value']], 'account_info GET failed: 400 bad value', true],
  ['says no', [challenge, [200, '{"ok":false}']], 'account_info GET failed: 200 {"ok":false}', true],
  ['shows a page later', [challenge, [200, '<html>']], 'account_info returned non-JSON: <html>', false],
])('a server that %s fails the request', async (_, answers, message, isRefusal) => {
  const { url } = await answering(...answers);
  const failure = await digestRequest({ ...login, url }).catch((error: Error) => error);
  expect(failure).toMatchObject({ message: expect.stringContaining(message) });
  expect((failure as { isRefusal?: boolean }).isRefusal).toBe(isRefusal);
});

test.each([
  [{ ...login, password: '' }, 'digestRequest: missing credentials'],
  [{ ...login, account: 'alice' }, 'digestRequest: invalid SIP account "alice"'],
])('nobody is asked with %o', async (given, message) => {
  await expect(digestRequest({ ...given, url: 'http://127.0.0.1:9' })).rejects.toThrow(message);
});
