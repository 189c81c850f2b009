import { beforeEach, expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { usePhone } from '../platform/phone';
import {
  dummyOriginPoint,
  haversineMeters,
  isLand,
  pickMeetingDestinationKm,
  pickMeetingDestinationKmOnLand,
} from './geoUtils';

const home = { latitude: 52.37, longitude: 4.9 };

test('distances are those on the earth', () => {
  expect(haversineMeters({ latitude: 0, longitude: 0 }, { latitude: 0, longitude: 180 })).toBeCloseTo(20_015_112, -1);
  expect(haversineMeters(home, { latitude: 52.37, longitude: 4.901 })).toBeCloseTo(67.9, 1);
  expect(haversineMeters(home, { latitude: 52.37 })).toBe(Number.POSITIVE_INFINITY);
});

test('a made-up place is 4 to 7 km away, also where the map ends', () => {
  for (const from of [home, { latitude: -17, longitude: 179.999 }]) {
    for (let count = 0; count < 50; count++) {
      const place = dummyOriginPoint(from);
      expect(haversineMeters(from, place)).toBeGreaterThan(3999.9);
      expect(haversineMeters(from, place)).toBeLessThan(7000.1);
      expect(Math.abs(place.longitude)).toBeLessThanOrEqual(180);
    }
  }
  expect(pickMeetingDestinationKm(home, Number.NaN)).toBeNull();
});

test.each([
  ['a street', { address: { road: 'Main Street', country_code: 'nl' } }, true],
  ['a lake in a country', { address: { water: 'The Lake', country_code: 'nl' } }, false],
  ['a canal', { class: 'waterway', address: { country: 'Netherlands' } }, false],
  ['a bay', { class: 'natural', type: 'BAY', address: { country: 'Netherlands' } }, false],
  ['the open sea', { error: 'Unable to geocode' }, false],
  ['nothing', {}, false],
])('%s is land: %s', (_, answer, expected) => {
  expect(isLand(answer)).toBe(expected);
});

const asked = vi.fn<(url: string) => Promise<unknown>>();
beforeEach(() => {
  asked.mockReset();
  const request = async (url: string): Promise<never> => {
    const answer = await asked(url);
    return { status: 200, json: () => answer } as never;
  };
  usePhone({ ...startRun(memoryPhone('alice')).phone, http: { request } });
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test('nobody is sent into the water while there is land to be found', async () => {
  asked.mockResolvedValueOnce({ class: 'waterway' }).mockResolvedValueOnce({ address: { country: 'Netherlands' } });
  const picking = pickMeetingDestinationKmOnLand(home, 5);
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(100);
  expect(haversineMeters(home, await picking)).toBeGreaterThan(4500);
  expect(asked.mock.calls[1]![0]).toMatch(/\/reverse\?format=jsonv2&lat=\d+\.\d{6}&lon=\d+\.\d{6}&zoom=10/);
});

test('without the map service any place will do', async () => {
  asked.mockRejectedValue(new Error('no network'));
  expect(await pickMeetingDestinationKmOnLand(home, 3)).not.toBeNull();
  expect(asked).toHaveBeenCalledTimes(1);
});
