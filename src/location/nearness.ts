import { haversineMeters } from './geoUtils';
import type { LocationFix } from './payload';

/** "unknown" when a place isn't known, or not well enough. */
export type Nearness = 'inside' | 'outside' | 'unknown';

/** Indoors, phones know to some 65 m where they are. The distances that people agree on allow for that. */
const ALLOWED_M = 75;
/** Beyond, a phone knows the district rather than the house. */
const ROUGH_M = 200;

/** In metres. */
export const doubtOf = (fix: LocationFix | null): number => Math.max(0, (fix?.accuracy ?? 0) - ALLOWED_M);

export const isRough = (fix: LocationFix | null): boolean => (fix?.accuracy ?? 0) > ROUGH_M;

export const isMoreExact = (fix: LocationFix, other: LocationFix): boolean => doubtOf(fix) < doubtOf(other);

/** Whether two places are within so many metres of each other. Whoever acts on it does so when it is certain. */
export function nearness(one: LocationFix | null, other: LocationFix | null, meters: number): Nearness {
  const distance = haversineMeters(one, other);
  const doubt = doubtOf(one) + doubtOf(other);
  if (distance + doubt <= meters) return 'inside';
  return Number.isFinite(distance) && distance - doubt > meters ? 'outside' : 'unknown';
}

/** Enough to end a share: indoors, where people arrive and meet, phones are hardly ever certain. */
export const isNear = (one: LocationFix | null, other: LocationFix | null, meters: number): boolean =>
  !isRough(one) && !isRough(other) && haversineMeters(one, other) <= meters;
