/*
 * Turns a trail into a KML document with a start mark, an end mark and the way itself. Points that
 * are no place are dropped first, and all parts are drawn from what remains. Two or more usable
 * times give a track with moments, for which untimed points are left out; otherwise a plain line
 * runs through all the places.
 */
import { isPlace } from '../../location/geoUtils';
import type { TrailPoint } from './locationTrail';

const entities: Record<string, string> = { '&': 'amp', '<': 'lt', '>': 'gt', '"': 'quot', "'": 'apos' };

/**
 * One pass over the original text, so the ampersand of an inserted entity is not escaped again.
 */
export const _xmlEscape = (value: string): string =>
  value.replace(/[&<>"']/g, (character) => `&${entities[character]};`);

/** Longitude first. */
const place = ({ latitude, longitude }: TrailPoint, between: string): string =>
  [longitude.toFixed(7), latitude.toFixed(7), 0].join(between);

/**
 * 8.64e15 ms is the latest time a `Date` can hold; beyond it `toISOString` would throw and the
 * whole export would fail.
 */
const hasTime = ({ timestamp }: TrailPoint): boolean => timestamp > 0 && timestamp <= 8.64e15;

/** A way as map programs read it: with its times, where at least two are known. */
export function trackKml(trail: readonly TrailPoint[], trackName: string): string {
  const name = _xmlEscape(trackName || 'Nuvra location track');
  // If a single place remains, it gets a Start mark and no End; if none does, there are no marks.
  const points = trail.filter(isPlace);
  const timed = points.filter(hasTime);
  const mark = (label: string, point: TrailPoint): string =>
    `    <Placemark><name>${label}</name><Point><coordinates>${place(point, ',')}</coordinates></Point></Placemark>`;
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<kml xmlns="http://www.opengis.net/kml/2.2" xmlns:gx="http://www.google.com/kml/ext/2.2">',
    '  <Document>',
    `    <name>${name}</name>`,
    '    <Style id="nuvraTrack"><LineStyle><color>ff0000ff</color><width>4</width></LineStyle></Style>',
    ...points.slice(0, 1).map((point) => mark('Start', point)),
    ...points
      .slice(1)
      .slice(-1)
      .map((point) => mark('End', point)),
    '    <Placemark>',
    `      <name>${name}</name>`,
    '      <styleUrl>#nuvraTrack</styleUrl>',
    ...(timed.length > 1 ? timedTrack(timed) : plainLine(points)),
    '    </Placemark>',
    '  </Document>',
    '</kml>',
  ].join('\n');
}

/**
 * Times and coordinates are matched by position, the first `when` with the first `gx:coord`, so
 * both lists must come from the same points in the same order.
 */
const timedTrack = (points: readonly TrailPoint[]): string[] => [
  '      <gx:Track>',
  ...points.map(({ timestamp }) => `        <when>${new Date(timestamp).toISOString()}</when>`),
  ...points.map((point) => `        <gx:coord>${place(point, ' ')}</gx:coord>`),
  '      </gx:Track>',
];

/**
 * Spaces separate the points, so the numbers within one are joined by commas alone.
 */
const plainLine = (points: readonly TrailPoint[]): string[] => [
  '      <LineString><tessellate>1</tessellate><coordinates>',
  `        ${points.map((point) => place(point, ',')).join(' ')}`,
  '      </coordinates></LineString>',
];
