/*
 * Checks what a recorded way becomes when it leaves the app: the KML text, the name of its file
 * and the walking link for a map. All trails come from one helper that moves north by 0.001
 * degrees a minute, so an expected latitude tells which point it belongs to.
 */
import { expect, test } from 'vitest';
import type { TrailPoint } from './locationTrail';
import { trackFileName, walk } from './trackExport';
import { trackKml } from './trackKml';

/**
 * The second argument replaces the time alone: `point(0, 0)` keeps its latitude of 52.37 but has
 * no usable timestamp.
 */
const point = (minute: number, timestamp = Date.UTC(2026, 2, 5, 12, minute)): TrailPoint => ({
  latitude: 52.37 + minute / 1000,
  longitude: 4.9,
  timestamp,
});
const count = (text: string, part: string): number => text.split(part).length - 1;

test('a way leaves with its times', () => {
  const kml = trackKml([point(0), point(1), point(2)], 'Track with "Tom & Jerry"');
  // A real parser is used because an unescaped ampersand in the name would make the document
  // malformed, which shows up as a `parsererror` element.
  const document = new DOMParser().parseFromString(kml, 'application/xml');
  expect(document.querySelector('parsererror')).toBeNull();
  expect(document.querySelector('name')!.textContent).toBe('Track with "Tom & Jerry"');
  expect(kml).toContain('<when>2026-03-05T12:01:00.000Z</when>');
  expect(kml).toContain('<gx:coord>4.9000000 52.3710000 0</gx:coord>');
  expect(['<when>', '<gx:coord>', '<name>Start</name>', '<name>End</name>'].map((part) => count(kml, part))).toEqual([
    3, 3, 1, 1,
  ]);
});

test('a point without a time can be where a way began, but no moment of it', () => {
  const kml = trackKml([point(0, 0), point(1), point(2)], '');
  // The untimed first point appears once, as the Start mark; the track holds the two timed ones.
  expect([count(kml, '<when>'), count(kml, '52.3700000')]).toEqual([2, 1]);
  // One timed point is too few for a track, so a plain line with both points takes its place.
  const short = trackKml([point(0, 0), point(1)], '');
  expect(short).not.toContain('gx:Track>');
  expect(short).toContain('4.9000000,52.3700000,0 4.9000000,52.3710000,0');
});

test.each([
  ['Anna Maria (work)', /^nuvra-track-Anna_Maria_work_-\d{8}-\d{6}\.kml$/],
  ['../../etc', /^nuvra-track-\.\._\.\._etc-\d{8}-\d{6}\.kml$/],
  ['', /^nuvra-track-bob-/],
])('the file of "%s" has a name that is one', (name, form) =>
  expect(trackFileName({ name, uri: 'bob@alpha.test' }, point(0).timestamp)).toMatch(form),
);

test('a long way is walked by eight of its points', () => {
  const trail = Array.from({ length: 20 }, (_, minute) => point(minute));
  const waypoints = (points: TrailPoint[]): string[] | undefined =>
    new URL(walk(points)).searchParams.get('waypoints')?.split('|');
  expect(waypoints(trail)).toHaveLength(8);
  // The first waypoint is minute 1, as minute 0 is already the origin.
  expect(waypoints(trail)![0]).toBe('52.371000,4.900000');
  expect(waypoints(trail.slice(0, 3))).toEqual(['52.371000,4.900000']);
  expect(waypoints(trail.slice(0, 2))).toBeUndefined();
});
