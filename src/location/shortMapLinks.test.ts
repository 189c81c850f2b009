import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import type { HttpRequest, HttpResponse } from '../platform/http';
import { usePhone } from '../platform/phone';
import { geocodeAddress } from './geocoding';
import { resolveShortLocationUrl } from './shortMapLinks';

const SHORT = 'https://short.example/x';
const eiffelTower = { latitude: 48.85, longitude: 2.29 };

type Answer = { url?: string; body?: string; status?: number };
let answer: (url: string, headers: Record<string, string>) => Answer;
let asked: string[];

beforeEach(() => {
  vi.spyOn(console, 'log');
  asked = [];
  const request = async (url: string, { headers = {} }: HttpRequest = {}): Promise<HttpResponse> => {
    asked.push(url);
    const { url: finalUrl = url, body = '', status = 200 } = answer(url, headers);
    const bytes = (): Uint8Array => new TextEncoder().encode(body);
    return { status, url: finalUrl, headers: {}, text: () => body, json: () => JSON.parse(body), bytes };
  };
  usePhone({ ...startRun(memoryPhone('alice')).phone, http: { request } });
});

afterEach(() => {
  // Users send their logs to support.
  expect(JSON.stringify(vi.mocked(console.log).mock.calls)).not.toMatch(/48\.85|2\.29|http|Main/);
});

test('a redirect that names the place needs one request', async () => {
  answer = () => ({ url: 'https://maps.example/maps/place/48.85,2.29' });
  expect(await resolveShortLocationUrl(SHORT)).toEqual(eiffelTower);
  expect(asked).toEqual([SHORT]);
});

test('a page that hides the place in its script tells it too', async () => {
  answer = () => ({ body: String.raw`{"u":"\/maps\/place\/48.85%2C2.29"}` });
  expect(await resolveShortLocationUrl(SHORT)).toEqual(eiffelTower);
});

test('when the first request fails, the second goes out as a plain client', async () => {
  answer = (_, headers) => {
    if (headers['Cookie']) throw new Error('refused');
    return { body: '!3d48.85!4d2.29' };
  };
  expect(await resolveShortLocationUrl(SHORT)).toEqual(eiffelTower);
});

test('a consent page is passed by the address that it goes on to', async () => {
  const place = 'https://maps.example/cafe';
  const form = `<form action="/save"><input name="continue" value="${encodeURIComponent(encodeURIComponent(place))}">`;
  answer = (url) => (url === place ? { body: '/@48.85,2.29,17z' } : { body: form });
  expect(await resolveShortLocationUrl(SHORT)).toEqual(eiffelTower);
  expect(asked).toEqual([SHORT, place]);
});

test('pages that lead on for ever are left after two steps', async () => {
  answer = (url) => ({ body: `?continue=${url}x` });
  expect(await resolveShortLocationUrl(SHORT)).toBeNull();
  expect(asked).toHaveLength(14);
  asked = [];
  answer = (url) => ({ body: `?continue=${url}` });
  expect(await resolveShortLocationUrl(SHORT)).toBeNull();
  expect(asked).toHaveLength(2);
});

test.each<[string, Answer, typeof eiffelTower | null]>([
  ['an address', { body: '[{"lat":"48.85","lon":"2.29"},{"lat":"1","lon":"2"}]' }, eiffelTower],
  ['an unknown address', { body: '[]' }, null],
  ['a place outside the world', { body: '[{"lat":"91","lon":"2"}]' }, null],
  ['an answer without numbers', { body: '[{}]' }, null],
  ['an answer that is no list', { body: '{"error":"busy"}' }, null],
  ['a broken answer', { body: '<html>' }, null],
  ['a refusal', { status: 429, body: '[{"lat":"48.85","lon":"2.29"}]' }, null],
])('the geocoder answers %s', async (_, given, place) => {
  answer = () => given;
  expect(await geocodeAddress('Main Street & 5th')).toEqual(place);
  expect(asked[0]).toMatch(/\/search\?format=json&limit=1&q=Main%20Street%20%26%205th$/);
});
