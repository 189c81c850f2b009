import { expect, test } from 'vitest';
import {
  decodeEmbeddedLocationUrls,
  extractLocationLink,
  extractQueryAddress,
  parseSharedLocationUrl,
} from './mapLinks';
import { mapServices } from './mapServices';

const maps = 'https://maps.example/maps';

test.each([
  [`${maps}/place/48.85,2.29`, 48.85, 2.29],
  [`${maps}/search/?api=1&query=-48.85,-2`, -48.85, -2],
  [`${maps}?ll=3,4&q=loc:1,2`, 1, 2],
  ['Meet me at geo:52.3,4.9?z=3 at noon', 52.3, 4.9],
  [`${maps}/dir/Cafe/@48.8583701,2.2922926,17z/data=!3d1!4d2`, 48.8583701, 2.2922926],
  [`${maps}/place/95,2/@89,180`, 89, 180],
  [`${maps}/data=!3d90!4d-180`, 90, -180],
  [`${maps}?center=1,2`, 1, 2],
])('%s is the place %d, %d', (text, latitude, longitude) =>
  expect(parseSharedLocationUrl(text)).toEqual({ latitude, longitude }),
);

test.each([
  `${maps}/place/95,2`,
  `${maps}/place/48.85,181`,
  `${maps}/place/48.85,2.123456789`,
  `${maps}/place/48.85,2222`,
  'mygeo:1,2',
  '',
  null,
])('%s is no place', (text) => expect(parseSharedLocationUrl(text)).toBeNull());

test('a short link is found in a text, unless the text already tells the place', () => {
  const short = `https://${mapServices.shortLinkHost}/aB_c-1`;
  const older = `https://${mapServices.olderShortLinkHost}/maps/xYz`;
  expect(extractLocationLink(`Here: ${older} or ${short}?g=1`)).toEqual({ type: 'short', url: short });
  expect(extractLocationLink(`Here: ${older}`)).toEqual({ type: 'short', url: older });
  expect(extractLocationLink(`${short} geo:1,2`)).toEqual({ type: 'direct', coords: { latitude: 1, longitude: 2 } });
  expect(extractLocationLink(`https://${mapServices.olderShortLinkHost}/news`)).toBeNull();
  expect(extractLocationLink(`https://example.org/${mapServices.shortLinkHost}/x`)).toBeNull();
});

test('the words that a link searches for are readable', () => {
  expect(extractQueryAddress(`${maps}?x=1&q=Main+Street%2C+Springfield&z=3`)).toBe('Main Street, Springfield');
  expect(extractQueryAddress(`${maps}?query=100%`)).toBe('100%');
  expect(extractQueryAddress(`${maps}?q=+`)).toBeNull();
});

test('links hidden in a script are spelled out', () => {
  const hidden = String.raw`https:\/\/maps.example\u002Fmaps\x2f\u00401\u002c2\u0026q\u003d%40%2C%3a%3F%3D%26%21%20`;
  expect(decodeEmbeddedLocationUrls(hidden)).toBe(String.raw`https://maps.example/maps/@1\u002c2&q=@,:?=&!%20`);
});

test.each([
  ['search links without an end', '/maps/search/'.repeat(16_000)],
  ['searches for no number', '/maps/search/?query='.repeat(10_000)],
  ['short links', 'https://x/maps/'.repeat(14_000)],
])('200 KB of %s are read at once', (_, hostile) => {
  const start = process.cpuUsage();
  expect(extractLocationLink(hostile)).toBeNull();
  expect(process.cpuUsage(start).user).toBeLessThan(500_000); // microseconds of work, however busy the machine is
});
