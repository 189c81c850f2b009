/*
 * Checks the three paths by their distances and corners, with tolerances because haversineMeters()
 * and the flat geometry measure slightly differently.
 */
import { expect, test } from 'vitest';
import { haversineMeters } from './geoUtils';
import { leftArc, loop, wander } from './walks';

const home = { latitude: 52.37, longitude: 4.9 };
const point = { latitude: 52.415, longitude: 4.9 };

test('the way to a meeting leads around on the left', () => {
  const [start, middle, end] = leftArc(home, point, 3);
  expect(haversineMeters(start, home)).toBeLessThan(1);
  expect(end).toEqual(point);
  // Due north, left is west: a smaller longitude.
  expect(middle!.longitude).toBeLessThan(4.9);
  expect(middle!.latitude).toBeCloseTo((52.37 + 52.415) / 2, 4);
  // One step is raised to two, the start and the end.
  expect(leftArc(home, point, 1)).toHaveLength(2);
});

test('a loop leads 800 m away and back', () => {
  const way = loop(home, 400, 20);
  // Twenty points make 19 arcs, so none lies at the very top: the farthest is about 797 m away,
  // not 800.
  expect(Math.max(...way.map((place) => haversineMeters(home, place)))).toBeGreaterThan(790);
  expect([way.length, way.at(-1)]).toEqual([20, home]);
  expect(haversineMeters(way[0], home)).toBeLessThan(1);
});

test('who wanders gets farther away with each step', () => {
  let [at, away] = [home, 0];
  for (let step = 0; step < 30; step++) {
    // At home there is no direction away, so the first step takes the heading 1; later ones stray
    // at most 60° from it.
    at = wander(home, at, 40, 1);
    expect(haversineMeters(home, at)).toBeGreaterThan(away);
    away = haversineMeters(home, at);
  }
});
