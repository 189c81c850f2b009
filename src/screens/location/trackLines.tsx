import { type ReactElement, useMemo } from 'react';
import { Circle, G, Path, Polyline } from 'react-native-svg';
import type { Coordinates } from '../../foundation/mapLinks';
import type { Spot } from './mapPins';
import { latLngToTileFrac, TILE_SIZE } from './tileGeometry';

const RED = '#E74C3C';
/** Shorter steps have no direction. */
const LEAST_STEP = 4;
/** Nobody sees less of a line. */
const LEAST_VISIBLE = 0.7;
const TIP = 5.5;
const BACK = 3.5;
const HALF_BASE = 3.5;

export interface TrackShape {
  /** "x,y x,y", for the line. */
  points: string;
  /** All arrows in one path: with an element for each, long tracks get slow. */
  arrows: string;
}

/** Counted from the first point, so that a map that moves draws the same lines. */
export function trackShape(trail: readonly Coordinates[], zoom: number): TrackShape {
  const spots = spotsOf(trail, zoom);
  const line = withoutRepeated(spots).map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`);
  return { points: line.join(' '), arrows: arrowsOf(spots) };
}

/** On a long way seen from far, many points fall on one. */
function withoutRepeated(spots: readonly Spot[]): Spot[] {
  const kept = spots.slice(0, 1);
  for (const spot of spots.slice(1)) {
    const { x, y } = kept.at(-1)!;
    if (Math.abs(spot.x - x) + Math.abs(spot.y - y) >= LEAST_VISIBLE || spot === spots.at(-1)) kept.push(spot);
  }
  return kept;
}

function spotsOf(trail: readonly Coordinates[], zoom: number): Spot[] {
  const places = trail.map(({ latitude, longitude }) => latLngToTileFrac(latitude, longitude, zoom));
  const { xFrac = 0, yFrac = 0 } = places[0] ?? {};
  return places.map((place) => ({ x: (place.xFrac - xFrac) * TILE_SIZE, y: (place.yFrac - yFrac) * TILE_SIZE }));
}

/** On every point but the first, towards the next one; on the last, as the way came. */
function arrowsOf(spots: readonly Spot[]): string {
  const arrows: string[] = [];
  for (let place = 1; place < spots.length; place++) {
    const isLast = place === spots.length - 1;
    const [from, to] = [spots[isLast ? place - 1 : place]!, spots[isLast ? place : place + 1]!];
    const length = Math.hypot(to.x - from.x, to.y - from.y);
    if (length < LEAST_STEP) continue;
    const [right, down] = [(to.x - from.x) / length, (to.y - from.y) / length];
    const { x, y } = spots[place]!;
    const corner = (ahead: number, aside: number): string =>
      `${(x + right * ahead - down * aside).toFixed(1)} ${(y + down * ahead + right * aside).toFixed(1)}`;
    arrows.push(`M${corner(TIP, 0)}L${corner(-BACK, HALF_BASE)}L${corner(-BACK, -HALF_BASE)}Z`);
  }
  return arrows.join('');
}

export interface TrackLinesProps {
  /** Two points or more. */
  trail: readonly Coordinates[];
  zoom: number;
  /** Where the first point stands. */
  start: Spot;
}

/** A recorded way, with its direction and where it began. */
export function TrackLines({ start, trail, zoom }: TrackLinesProps): ReactElement {
  const { arrows, points } = useMemo(() => trackShape(trail, zoom), [trail, zoom]);
  return (
    <G transform={`translate(${start.x.toFixed(1)} ${start.y.toFixed(1)})`}>
      {useMemo(
        () => (
          <>
            <Polyline points={points} {...line} stroke="white" strokeWidth={6} strokeOpacity={0.75} />
            <Polyline points={points} {...line} stroke={RED} strokeWidth={3} strokeOpacity={0.95} />
            <Path d={arrows} fill={RED} stroke="white" strokeWidth={1} strokeLinejoin="round" />
            <Circle r={5} fill="white" stroke="black" strokeWidth={1.5} />
            <Circle r={2} fill="black" />
          </>
        ),
        [arrows, points],
      )}
    </G>
  );
}

const line = { fill: 'none', strokeLinecap: 'round', strokeLinejoin: 'round' } as const;
