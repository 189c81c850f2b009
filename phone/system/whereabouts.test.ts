import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Geolocation, PositionError } from '../../src/platform/geolocation';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { memoryGround } from '../memory/memoryGround';

const market = { latitude: 52.37, longitude: 4.9, accuracy: 8 };
const soon = { highAccuracy: true, timeout: 3000, maximumAge: 0 };
const codeOf = (failing: Promise<unknown>): Promise<number> =>
  failing.then(() => 0).catch((error: PositionError) => error.code);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a phone knows where it is, also after it was switched off', async () => {
  const ground = memoryGround();
  memoryPhone('alice', {}, ground).controls.setPosition(market);
  await vi.advanceTimersByTimeAsync(10);
  const again = memoryPhone('alice', {}, ground);
  expect(await startRun(again).phone.geolocation!.current(soon)).toEqual({ coords: market, timestamp: Date.now() });
  expect(memoryPhone('bob').controls.view().position).not.toEqual(memoryPhone('alice').controls.view().position);
});

test.each([
  ['android', {}, false],
  ['android', { apiLevel: 28 }, true],
  ['ios', {}, false],
] as const)('while another app is in front, %s %j tells the position: %s', async (os, options, isTold) => {
  const body = memoryPhone('alice', { os, ...options });
  const { geolocation } = startRun(body).phone as { geolocation: Geolocation };
  geolocation.configure?.({ level: 'always', backgroundUpdates: true });
  const reports: number[] = [];
  geolocation.watch(
    ({ timestamp }) => reports.push(timestamp),
    () => expect.fail('it is still allowed'),
  );
  body.controls.setPermission('location-always', 'denied');
  await vi.advanceTimersByTimeAsync(3000);
  expect(reports).toHaveLength(3);

  body.controls.home();
  await vi.advanceTimersByTimeAsync(2000);
  expect(reports).toHaveLength(isTold ? 5 : 3);
  expect(await codeOf(geolocation.current(soon))).toBe(isTold ? 0 : 2);

  body.controls.setPermission('location-always', 'granted');
  await vi.advanceTimersByTimeAsync(2000);
  expect(reports).toHaveLength(isTold ? 7 : 5);
});

test('taking the permission away ends a watch', async () => {
  const body = memoryPhone('alice');
  const { geolocation } = startRun(body).phone as { geolocation: Geolocation };
  const failures: number[] = [];
  geolocation.watch(
    () => undefined,
    ({ code }) => failures.push(code),
  );
  body.controls.setPermission('location', 'denied');
  body.controls.setPermission('location-always', 'denied');
  await vi.advanceTimersByTimeAsync(5000);
  expect(failures).toEqual([1]);
  expect(await codeOf(geolocation.current(soon))).toBe(1);
});

test('without satellites only the last position is left, for whoever takes an old one', async () => {
  const body = memoryPhone('alice');
  const { geolocation } = startRun(body).phone as { geolocation: Geolocation };
  const lostAt = Date.now();
  body.controls.loseSatellites(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await geolocation.current({ ...soon, maximumAge: 10_000 })).toMatchObject({ timestamp: lostAt });

  const waiting = codeOf(geolocation.current(soon));
  await vi.advanceTimersByTimeAsync(3000);
  expect(await waiting).toBe(3);

  const outside = geolocation.current(soon);
  await vi.advanceTimersByTimeAsync(1000);
  body.controls.loseSatellites(false);
  expect(await outside).toMatchObject({ timestamp: Date.now() });
});
