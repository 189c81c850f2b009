import { timestampedLog } from '../foundation/log';
import { isMoreExact, nearness } from './nearness';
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
  if (!isOutsideCircle(entry, fix) || entry.paused || entry.arrivedAtDest) return false;
  if (nearness(fix, entry.destination, meetingPointRadius(proximityMeters)) === 'inside') {
    entry.arrivedAtDest = true;
    timestampedLog('[location] [meet] at the meeting point with', entry.uri, '— this position is the last one');
  }
  return true;
}

export const meetingPointRadius = (proximityMeters: number): number => Math.max(MEETING_POINT_M, proximityMeters);

/**
 * Nobody learns where the user set off, not even on their way back. If that is known only roughly, no later position takes its
 * place: they may be on their way by then.
 */
function isOutsideCircle(entry: ShareEntry, fix: LocationFix): boolean {
  const radius = entry.excludeOriginRadiusMeters;
  if (radius <= 0) return true;
  if (!entry.originPoint) {
    entry.originPoint = place(fix);
    timestampedLog('[location] [meet] hidden for', entry.uri, 'until the user is', radius, 'm away');
    return false;
  }
  if (nearness(fix, entry.originPoint, radius) !== 'outside') return false;
  if (!entry.hasLeftCircle) timestampedLog('[location] [meet] no longer hidden for', entry.uri);
  entry.hasLeftCircle = true;
  return true;
}

/** For a share "until I return". "left" and "back" are told once. */
export function followReturn(entry: ShareEntry, fix: LocationFix): 'left' | 'back' | null {
  if (entry.kind !== 'untilIReturn') return null;
  entry.untilReturnOrigin ??= place(fix);
  const where = nearness(fix, entry.untilReturnOrigin, AWAY_M);
  if (entry.untilReturnDeparted) return where === 'inside' ? 'back' : null;
  if (where === 'unknown' && isMoreExact(fix, entry.untilReturnOrigin)) entry.untilReturnOrigin = place(fix);
  if (where !== 'outside') return null;
  entry.untilReturnDeparted = true;
  return 'left';
}

/** Once for each meeting, and not for a place that only stands for the true one. */
export function hasJustArrived(entry: ShareEntry, fix: LocationFix): boolean {
  if (entry.hasAnnouncedArrival || nearness(fix, entry.destination, MEETING_POINT_M) !== 'inside') return false;
  entry.hasAnnouncedArrival = true;
  return true;
}
