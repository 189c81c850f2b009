/*
 * Checks the map arithmetic: from coordinates to tiles and back, the zoom that fits a set of
 * points, and distance, middle and scale. The expected zooms rest on the default map size and
 * margin, so changing those constants moves the limits tested here.
 */
import { expect, test } from 'vitest';
import {
  centroid,
  haversineMeters,
  latLngToTileFrac,
  metersPerPixel,
  pickZoomToFitPoints,
  tileFracToLatLng,
} from './tileGeometry';

const AMSTERDAM = { latitude: 52.37, longitude: 4.9 };

test('a place is found again from where it lies on the map, at every zoom', () => {
  // At zoom 0 one tile holds the world, so latitude 0 and longitude 0 lie at its middle.
  expect(latLngToTileFrac(0, 0, 0)).toEqual({ xFrac: 0.5, yFrac: 0.5, maxTile: 1 });
  // As the figures of public map servers have it.
  expect(latLngToTileFrac(52.37, 4.9, 15)).toMatchObject({ xFrac: expect.closeTo(16830, 0), maxTile: 32768 });
  for (let zoom = 3; zoom <= 18; zoom++) {
    const { xFrac, yFrac } = latLngToTileFrac(AMSTERDAM.latitude, AMSTERDAM.longitude, zoom);
    const { latitude, longitude } = tileFracToLatLng(xFrac, yFrac, zoom);
    expect(latitude).toBeCloseTo(52.37, 9);
    expect(longitude).toBeCloseTo(4.9, 9);
  }
});

/**
 * The reverse of the projection along the equator: at zoom 0, 256 pixels make 360 degrees, and
 * each zoom halves the degrees per pixel.
 */
const east = (pixels: number, zoom: number): { latitude: number; longitude: number } => ({
  latitude: 0,
  longitude: (pixels / 256 / 2 ** zoom) * 360,
});

// A width of 300 less two margins of 40 leaves 220 pixels, so 220 fits at zoom 12 and 221 falls to
// 11. The repeated place differs by 0.0000005 degrees, below the limit for being another one.
test.each([
  ['nobody', [], 15],
  ['one place', [AMSTERDAM], 15],
  ['the same place twice', [AMSTERDAM, { ...AMSTERDAM, latitude: 52.3700005 }], 15],
  ['two ends of the world', [east(0, 3), { latitude: -40, longitude: 179 }], 3],
  ['two that just fit', [east(0, 12), east(220, 12)], 12],
  ['two that just do not', [east(0, 12), east(221, 12)], 11],
  ['one place and nonsense', [AMSTERDAM, { latitude: 1, longitude: '4' as unknown as number }], 15],
])('%s in view', (_, points, zoom) => expect(pickZoomToFitPoints(points)).toBe(zoom));

test('what is no place has no distance and no middle', () => {
  const nonsense = { latitude: 1, longitude: '4' as unknown as number };
  expect(haversineMeters(AMSTERDAM, nonsense)).toBeNull();
  expect(haversineMeters(AMSTERDAM, { ...AMSTERDAM, latitude: 53.37 })).toBeCloseTo(111_195, -1);
  expect(centroid([nonsense])).toBeNull();
  expect(centroid([AMSTERDAM, nonsense, { latitude: 50, longitude: 5.1 }])).toEqual({ latitude: 51.185, longitude: 5 });
  expect(metersPerPixel(60, 15)).toBeCloseTo(2.39, 2);
});
