import { afterEach, expect, test } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { besideEachOther } from './mapPins';
import { StaticMap, type StaticMapProps } from './StaticMap';
import { trackShape } from './trackLines';

let screen: Drawn;
afterEach(() => screen?.leave());

/** Where the tiles end, in pixels of the map. */
function covered(): { left: number; right: number; top: number; bottom: number } {
  const tiles = [...document.querySelectorAll('img')];
  const block = tiles[0]!.parentElement!.style;
  const lefts = tiles.map((tile) => Number.parseFloat(tile.style.left) + Number.parseFloat(block.left));
  const tops = tiles.map((tile) => Number.parseFloat(tile.style.top) + Number.parseFloat(block.top));
  return {
    left: Math.min(...lefts),
    right: Math.max(...lefts) + 256,
    top: Math.min(...tops),
    bottom: Math.max(...tops) + 256,
  };
}

test.each<[string, StaticMapProps]>([
  ['at rest', {}],
  ['ten taps to the right', { panX: 600, zoom: 17 }],
  ['ten taps up and to the left', { panX: -600, panY: -600 }],
  ['on a tablet', { mapWidth: 1008, mapHeight: 548 }],
])('the map is whole %s', async (_, props) => {
  const map = { latitude: 52.37, longitude: 4.9, mapWidth: 300, mapHeight: 200, ...props };
  screen = await drawOnPhone(<StaticMap {...map} />);
  const { bottom, left, right, top } = covered();
  expect([left <= 0, top <= 0, right >= map.mapWidth, bottom >= map.mapHeight]).toEqual([true, true, true, true]);
});

test('a map without anybody shows the place that it is given, and no more of the world than there is', async () => {
  screen = await drawOnPhone(<StaticMap fallbackCenterLatitude={52.37} fallbackCenterLongitude={4.9} />);
  const middles = [...document.querySelectorAll('img')].map((tile) => new URL(tile.src).pathname);
  expect(middles).toContain('/15/16830/10768.png');
  expect(screen.text()).toBe('');
  await screen.draw(<StaticMap latitude={85} longitude={-179} zoom={1} ownerInitials="AL" />);
  expect([...document.querySelectorAll('img')].map((tile) => new URL(tile.src).pathname).toSorted()).toEqual([
    '/3/0/0.png',
    '/3/0/1.png',
    '/3/1/0.png',
    '/3/1/1.png',
  ]);
  expect(screen.text()).toBe('AL');
});

test('who has stayed somewhere for long, and then gone far, is in view beside the buttons', async () => {
  const home = { latitude: 52.37, longitude: 4.9 };
  const away = { ...home, longitude: 4.95 };
  const trail = [...Array.from({ length: 60 }, () => home), away];
  screen = await drawOnPhone(<StaticMap {...away} trail={trail} ownerInitials="AL" />);
  const pin = [...document.querySelectorAll('div')].findLast(({ textContent }) => textContent === 'AL')!;
  const middle = Number.parseFloat(pin.parentElement!.style.left) + 15;
  expect(middle).toBeGreaterThanOrEqual(150);
  expect(middle).toBeLessThanOrEqual(260);
});

test('everybody at one place can still be seen', () => {
  const spot = { x: 150, y: 100 };
  expect(besideEachOther({ owner: spot, peer: spot, destination: spot })).toEqual({
    owner: spot,
    peer: { x: 164, y: 100 },
    destination: { x: 136, y: 100 },
  });
  // Having made way for the owner, the marker meets the other person.
  const peer = { x: 140, y: 100 };
  expect(besideEachOther({ owner: spot, peer, destination: { x: 155, y: 100 } }).destination).toEqual({
    x: 141,
    y: 86,
  });
});

test('a way has an arrow wherever it goes on for long enough', () => {
  const at = (longitude: number): { latitude: number; longitude: number } => ({ latitude: 0, longitude });
  const { arrows, points } = trackShape([at(0), at(0.001), at(0.002)], 15);
  expect(points).toBe('0.0,0.0 23.3,0.0 46.6,0.0');
  expect(arrows).toBe('M28.8 0.0L19.8 3.5L19.8 -3.5ZM52.1 0.0L43.1 3.5L43.1 -3.5Z');
  expect(trackShape([at(0), at(0)], 15).arrows).toBe('');
});
