import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { Files } from '../../src/platform/files';
import type { NetworkState } from '../../src/platform/network';
import type { Permissions } from '../../src/platform/permissions';
import type { RunFacilities } from '../../src/platform/phone';
import { deviceEvents, runFacilitiesInNode } from './inNode';

const ONLINE: NetworkState = { type: 'wifi', connected: true, internetReachable: true, ipAddress: null };

interface TestRun extends Omit<RunFacilities, 'errors'> {
  errors: unknown[];
  cutNetwork(): void;
  end(): void;
}

function makeRun(): TestRun {
  const listeners = new Set<(state: NetworkState) => void>();
  let state = ONLINE;
  const over = new AbortController();
  const errors: unknown[] = [];
  const run = runFacilitiesInNode({
    files: {} as Files,
    network: {
      state: () => state,
      onState(changed) {
        changed(state);
        listeners.add(changed);
        return { remove: () => void listeners.delete(changed) };
      },
      openSocket: () => {
        throw new Error('No sockets here');
      },
    },
    events: deviceEvents((error) => errors.push(error)),
    over: over.signal,
    vibrate: () => undefined,
    os: 'android',
    permissions: {} as Permissions,
    showInUse: () => undefined,
    isCameraFrozen: () => false,
    screenCapture: { getDisplayMedia: () => Promise.reject(new Error('No screen here')), showBroadcastPicker: null },
    crash: () => undefined,
  });
  const cutNetwork = (): void => {
    state = { ...ONLINE, type: 'none', connected: false };
    for (const changed of listeners) changed(state);
  };
  return { ...run, errors, cutNetwork, end: () => over.abort() };
}

describe('HTTP', () => {
  let server: Server;
  let address: string;
  beforeAll(async () => {
    server = createServer((request, response) => {
      if (request.url === '/never') return;
      if (request.url === '/moved') return void response.writeHead(302, { Location: '/end' }).end();
      response.writeHead(request.url === '/refused' ? 401 : 200, { 'WWW-Authenticate': 'Digest realm="alpha.test"' });
      request.pipe(response);
    });
    await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
    address = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  });
  afterAll(() => {
    server.closeAllConnections();
    server.close();
  });

  test('every status resolves, with headers by their lower-case names', async () => {
    const answer = await makeRun().http.request(`http://${address}/refused`);
    expect(answer).toMatchObject({ status: 401, headers: { 'www-authenticate': 'Digest realm="alpha.test"' } });
  });

  test('a "ws:" address is asked by HTTP, redirects are followed, and bytes go through unchanged', async () => {
    const { http } = makeRun();
    expect((await http.request(`ws://${address}/moved`)).url).toBe(`http://${address}/end`);
    const body = new Uint8Array([0, 255, 10, 13]);
    expect((await http.request(`ws://${address}/`, { method: 'POST', body })).bytes()).toEqual(body);
    expect((await http.request(`ws://${address}/`, { method: 'POST', body: '{"a":"é"}' })).json()).toEqual({ a: 'é' });
  });

  test.each([
    ['the network goes', (run: TestRun) => run.cutNetwork()],
    ['the run ends', (run: TestRun) => run.end()],
    ['the caller gives up', (_: unknown, caller: AbortController) => caller.abort()],
  ])('a request that waits is dropped when %s', async (_, happens) => {
    const run = makeRun();
    const caller = new AbortController();
    const waiting = run.http.request(`http://${address}/never`, { signal: caller.signal });
    await new Promise((arrived) => server.once('request', arrived));
    happens(run, caller);
    await expect(waiting).rejects.toThrow();
  });

  test('without a network nothing is asked', async () => {
    const run = makeRun();
    run.cutNetwork();
    await expect(run.http.request(`http://${address}/`)).rejects.toThrow('No network');
  });
});

describe('timers', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  test('a delay longer than the browser can count is waited out in full', () => {
    const DAY_MS = 24 * 3600 * 1000;
    const ring = vi.fn();
    makeRun().timers.after(60 * DAY_MS, ring);
    vi.advanceTimersByTime(60 * DAY_MS - 1);
    expect(ring).not.toHaveBeenCalled();
    vi.advanceTimersByTime(1);
    expect(ring).toHaveBeenCalledOnce();
  });

  test('a repeating timer can stop itself, and none rings once the run is over', () => {
    const { timers, end } = makeRun();
    const beats = vi.fn(() => {
      if (beats.mock.calls.length === 3) timers.cancel(id);
    });
    const id = timers.every(1000, beats);
    const others = vi.fn();
    timers.every(1000, others);
    vi.advanceTimersByTime(5000);
    expect(beats).toHaveBeenCalledTimes(3);
    end();
    timers.after(1000, others);
    vi.advanceTimersByTime(5000);
    expect(others).toHaveBeenCalledTimes(5);
  });
});

test('a listener that throws is reported, and the others hear the event', () => {
  const { events, errors } = makeRun();
  const heard = vi.fn();
  events.on('Proximity', () => {
    throw new Error('broken');
  });
  const listening = events.on('Proximity', heard);
  events.emit('Proximity', { isNear: true });
  listening.remove();
  events.emit('Proximity', { isNear: false });
  expect(heard.mock.calls).toEqual([[{ isNear: true }]]);
  expect(errors).toEqual([new Error('broken'), new Error('broken')]);
});

test('digests are those of the UTF-8 text', () => {
  const { crypto } = makeRun();
  expect(crypto.md5('alice:alpha.test:näher')).toBe('13a74fbc17a2f62c5f9357a6a269c087');
  expect(crypto.sha1('abc')).toBe('a9993e364706816aba3e25717850c26c9cd0d89d');
  expect(crypto.sha256(new Uint8Array([97, 98, 99]))).toMatch(/^ba7816bf8f01cfea/);
  expect(crypto.randomBytes(100_000).some((byte) => byte !== 0)).toBe(true);
});
