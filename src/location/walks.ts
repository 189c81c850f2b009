import type { Coordinates } from '../foundation/mapLinks';

/** Ways over a piece of the earth that is small enough to be flat: fractions, never more than some kilometres. */
const METERS_PER_DEGREE = 111_320;

const narrowing = (latitude: number): number => Math.cos((latitude * Math.PI) / 180) || 1;

export const moved = (from: Coordinates, north: number, east: number, reference = from.latitude): Coordinates => ({
  latitude: from.latitude + north / METERS_PER_DEGREE,
  longitude: from.longitude + east / (METERS_PER_DEGREE * narrowing(reference)),
});

/** In metres. */
export const offsets = (
  from: Coordinates,
  to: Coordinates,
  reference = from.latitude,
): { north: number; east: number } => ({
  north: (to.latitude - from.latitude) * METERS_PER_DEGREE,
  east: (to.longitude - from.longitude) * METERS_PER_DEGREE * narrowing(reference),
});

/** The half circle on the left of the straight way. */
export function leftArc(from: Coordinates, to: Coordinates, steps: number): Coordinates[] {
  const { east, north } = offsets(from, to);
  const radius = Math.hypot(east, north) / 2;
  const start = Math.atan2(-north, -east);
  const count = Math.max(2, steps);
  return Array.from({ length: count }, (_, index) => {
    if (index === count - 1) return to;
    const angle = start - (Math.PI * index) / (count - 1);
    return moved(from, north / 2 + radius * Math.sin(angle), east / 2 + radius * Math.cos(angle));
  });
}

/** A circle that begins and ends here. */
export function loop(origin: Coordinates, radius: number, points: number): Coordinates[] {
  const count = Math.max(3, points);
  return Array.from({ length: count }, (_, index) => {
    if (index === count - 1) return origin;
    const angle = -Math.PI / 2 + (2 * Math.PI * index) / (count - 1);
    return moved(origin, radius * (1 + Math.sin(angle)), radius * Math.cos(angle));
  });
}

/** One step on, within 60° of straight away from the origin. */
export function wander(origin: Coordinates, at: Coordinates, meters: number, heading: number): Coordinates {
  const { east, north } = offsets(origin, at, at.latitude);
  const isAway = Math.hypot(east, north) > 1;
  const bearing = isAway ? Math.atan2(east, north) + (Math.random() - 0.5) * ((2 * Math.PI) / 3) : heading;
  return moved(at, meters * Math.cos(bearing), meters * Math.sin(bearing));
}
