import { timestampedLog } from '../foundation/log';
import type { Coordinates } from '../foundation/mapLinks';
import { haversineMeters } from './geoUtils';
import { doubtOf, isMoreExact, isNear, isRough, nearness } from './nearness';
import type { ShareEntry } from './ownShares';
import type { LocationFix } from './payload';

/** So far from where they set off, whoever shares "until I return" is away; and back once they are nearer. */
const AWAY_M = 100;
const MEETING_POINT_M = 30;

const place = ({ accuracy = null, latitude, longitude }: LocationFix): LocationFix => ({
  latitude,
  longitude,
  accuracy,
});

/** Whether the contact may see this position. Marks in the share what it has passed. */
export function mayLeave(entry: ShareEntry, fix: LocationFix, proximityMeters: number): boolean {
  const isSeen = isOutsideCircle(entry, fix);
  if (entry.paused || entry.arrivedAtDest) return false;
  if (isAtMeetingPoint(fix, entry.destination, proximityMeters)) {
    entry.arrivedAtDest = true;
    timestampedLog('[location] [meet] at the meeting point with', entry.uri, '— no later position is sent');
  }
  return isSeen;
}

export const isAtMeetingPoint = (
  fix: LocationFix | null,
  destination: Coordinates | null,
  proximityMeters: number,
): boolean => isNear(fix, destination, Math.max(MEETING_POINT_M, proximityMeters));

/**
 * Nobody learns where the user set off, not even on their way back. If that is known only roughly, no later position takes its
 * place: they may be on their way by then. But phones misjudge how rough it is, so the first better one hides them as well.
 */
function isOutsideCircle(entry: ShareEntry, fix: LocationFix): boolean {
  const radius = entry.excludeOriginRadiusMeters;
  if (radius <= 0) return true;
  if (!entry.originPoint) {
    entry.originPoint = place(fix);
    timestampedLog('[location] [meet] hidden for', entry.uri, 'until the user is', radius, 'm away');
    return false;
  }
  if (!entry.hasLeftCircle && isMoreExact(fix, entry.betterOriginPoint ?? entry.originPoint))
    entry.betterOriginPoint = place(fix);
  const starts = [entry.originPoint, entry.betterOriginPoint].filter(Boolean);
  if (starts.some((start) => nearness(fix, start, radius) !== 'outside')) return false;
  if (!entry.hasLeftCircle) timestampedLog('[location] [meet] no longer hidden for', entry.uri);
  entry.hasLeftCircle = true;
  return true;
}

/** So many metres, at most, hide the user: more than they have chosen when it is known only roughly where they set off. */
export const hiddenWithin = ({ excludeOriginRadiusMeters, originPoint }: ShareEntry): number =>
  excludeOriginRadiusMeters + doubtOf(originPoint);

/** In metres. Now and then, phones err by half more than they say. */
const errorOf = ({ accuracy }: LocationFix): number => 1.5 * (accuracy ?? 0);

/** Nobody has left by an error of their phone. */
export const hasLeft = (start: LocationFix, fix: LocationFix): boolean =>
  haversineMeters(start, fix) > Math.max(AWAY_M, errorOf(start) + errorOf(fix));

/** As far as the phone can tell. Enough only to end a meeting. */
export const mayBeAtMeetingPoint = (
  fix: LocationFix | null,
  destination: Coordinates | null,
  proximityMeters: number,
): boolean => fix !== null && isAtMeetingPoint(fix, destination, Math.max(proximityMeters, errorOf(fix)));

/**
 * For a share "until I return". "left" and "back" are told once. An error of the phone neither ends the share on the sofa nor
 * keeps it from ending at home.
 */
export function followReturn(entry: ShareEntry, fix: LocationFix): 'left' | 'back' | null {
  if (entry.kind !== 'untilIReturn') return null;
  const start = (entry.untilReturnOrigin ??= place(fix));
  const first = (entry.untilReturnFirst ??= start);
  // Indoors, the phone will be wrong in the same way again. Where it knows better, that place means nothing.
  const isAtFirst = !isRough(first) && !isMoreExact(fix, first) && haversineMeters(fix, first) <= AWAY_M;
  const distance = haversineMeters(fix, start);
  const isThere = isAtFirst || distance <= Math.max(AWAY_M, errorOf(start));
  if (entry.untilReturnDeparted) return isThere && (isRough(start) || !isRough(fix)) ? 'back' : null;
  if (isMoreExact(fix, start) && (isRough(start) || isThere)) {
    entry.untilReturnOrigin = place(fix);
    return null;
  }
  if (isThere || !hasLeft(start, fix)) return null;
  entry.untilReturnDeparted = true;
  return 'left';
}

/** Once for each meeting, and not for a place that only stands for the true one. */
export function hasJustArrived(entry: ShareEntry, fix: LocationFix): boolean {
  if (entry.hasAnnouncedArrival || !isNear(fix, entry.destination, MEETING_POINT_M)) return false;
  entry.hasAnnouncedArrival = true;
  return true;
}
