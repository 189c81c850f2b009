import type { Coordinates } from '../../foundation/mapLinks';
import type { MeetOutcome } from '../../location/payload';
import type { LocationBubbleRecord, SeenPlaces } from './locationRecord';
import { metersApart } from './locationRecord';
import { _clock12, formatDistance, formatRemaining, toDate } from './mapTexts';
import { haversineMeters } from './tileGeometry';

const outcomes: Record<MeetOutcome, string> = {
  succeeded: 'Meet-up succeeded',
  expired: 'Meet-up expired',
  cancelled: 'Meet-up cancelled',
  ended: 'Meet-up ended',
};

/** What is written under a map, worked out at one moment. */
export interface ShareFacts {
  record: LocationBubbleRecord;
  isIncoming: boolean;
  /** The last position that could be read: there is no newer one. */
  isLastKnown: boolean;
  /** The user has just stopped it here. */
  isStopped: boolean;
  now: number;
}

/** A map runs no clock: its texts change when it is drawn again. */
export const factsNow = (facts: Omit<ShareFacts, 'now'>): ShareFacts => ({ ...facts, now: Date.now() });

export const isMeetUp = ({ meeting_request, role }: LocationBubbleRecord): boolean =>
  meeting_request === true || Boolean(role);

const timeLeft = ({ now, record }: ShareFacts): number | null => {
  const expiry = toDate(record.expires);
  return expiry && expiry.getTime() - now;
};
export const isExpired = (facts: ShareFacts): boolean => (timeLeft(facts) ?? 1) <= 0;
export const isOver = ({ isStopped, record }: ShareFacts): boolean => isStopped || Boolean(record.ended);

export function titleOf(facts: ShareFacts): string {
  const { isLastKnown, record } = facts;
  const isMeeting = isMeetUp(record);
  if (record.meetOutcome) return outcomes[record.meetOutcome];
  if (record.one_shot) return 'Current location';
  if (isExpired(facts)) return isMeeting ? 'Meeting session (expired)' : 'Location (expired)';
  if (isLastKnown) return isMeeting ? 'Meeting session (last known)' : 'Last known location';
  return isMeeting ? 'Meeting session' : 'Sharing location';
}

/** What becomes of a share that can't be stopped here. */
export function statusOf(facts: ShareFacts): string {
  const { endedAt, endedReason, meetOutcome, one_shot } = facts.record;
  if (one_shot) return '';
  if (meetOutcome) return outcomes[meetOutcome];
  if (isOver(facts)) {
    if (endedReason !== 'returned') return 'Ended';
    return endedAt ? `Returned at ${_clock12(endedAt)}` : 'Returned';
  }
  if (isExpired(facts)) return 'Sharing ended';
  const left = formatRemaining(timeLeft(facts));
  return left ? `Expires in ${left}` : '';
}

/** "350 m apart", "1.2 km to meeting point" */
export function distanceLines({ isIncoming, record }: ShareFacts, places: SeenPlaces): string[] {
  if (record.one_shot) return [];
  const mine: Coordinates | null = isIncoming ? places.peer : places.owner;
  // Whoever has met sees where both came from.
  const apart = record.meetOutcome === 'succeeded' ? null : formatDistance(metersApart(places));
  const toMeeting = record.meetOutcome ? null : formatDistance(haversineMeters(mine, record.destination));
  return [apart && `${apart} apart`, toMeeting && `${toMeeting} to meeting point`].filter((line) => line !== null);
}
