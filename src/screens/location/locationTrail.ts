import type { Coordinates } from '../../foundation/mapLinks';
import { isPlace } from '../../location/geoUtils';
import type { LocationFix, LocationPayload } from '../../location/payload';

/** A record that says where somebody was. */
export interface Position extends LocationPayload {
  value: LocationFix;
}

export type LocationRecords = readonly LocationPayload[] | undefined;

export interface TrailPoint extends Coordinates {
  /** Milliseconds since 1970; 0 when nobody knows. */
  timestamp: number;
}

const isPosition = (record: LocationPayload): record is Position =>
  record.action === 'location' && isPlace(record.value);

export const positionsIn = (records: LocationRecords): Position[] => records?.filter(isPosition) ?? [];

const msOf = (value: unknown): number => (value ? new Date(value as string | number | Date).getTime() : 0);

/** When somebody was there; when it was sent, where the phone didn't say. */
export const timeOf = ({ timestamp, value }: Position): number => msOf(value.timestamp ?? timestamp);

/** Of records with the same time, the first. */
export function newestOf(positions: readonly Position[]): Position | null {
  let newest: Position | null = null;
  for (const position of positions) if (!newest || timeOf(position) > timeOf(newest)) newest = position;
  return newest;
}

export function earliestOf(positions: readonly Position[]): Position | null {
  let earliest: Position | null = null;
  for (const position of positions) if (!earliest || timeOf(position) < timeOf(earliest)) earliest = position;
  return earliest;
}

export const isMeeting = (records: LocationRecords): boolean =>
  records?.some(({ meeting_request, role }) => meeting_request === true || Boolean(role)) ?? false;

/** A record names the contact as the other side, and as its author unless the user was there. */
export const isOwnPosition = ({ author, uri }: LocationPayload): boolean => author !== undefined && author !== uri;

/** The whole way, oldest first. What came twice is there once: it was sent at the same time. */
export function trailOf(records: LocationRecords): TrailPoint[] {
  const sent = new Set<number>();
  const isNew = ({ timestamp }: Position): boolean => {
    const time = timestamp ? msOf(timestamp) : Number.NaN;
    if (!Number.isFinite(time)) return true;
    if (sent.has(time)) return false;
    sent.add(time);
    return true;
  };
  return positionsIn(records).filter(isNew).map(pointOf).sort(byTime);
}

export const hasTrack = (records: LocationRecords): boolean => !isMeeting(records) && trailOf(records).length > 1;

const pointOf = (position: Position): TrailPoint => {
  const { latitude, longitude } = position.value;
  return { latitude, longitude, timestamp: timeOf(position) };
};

const byTime = (one: TrailPoint, other: TrailPoint): number => one.timestamp - other.timestamp;

/** Both sides of a meeting. A place that only stands for another one is nobody's. */
export interface Sides {
  owner: Position[];
  peer: Position[];
}

/** The owner of a bubble is whoever its direction names. */
export function sidesOf(records: LocationRecords, isOutgoing: boolean): Sides {
  const sides: Sides = { owner: [], peer: [] };
  for (const position of positionsIn(records))
    sides[isOwnPosition(position) === isOutgoing ? 'owner' : 'peer'].push(position);
  return sides;
}

const placeOf = (position: Position | null): Coordinates | null =>
  position && { latitude: position.value.latitude, longitude: position.value.longitude };
const isTrue = ({ privacyDeferred }: Position): boolean => !privacyDeferred;

export interface SidePlaces {
  owner: Coordinates | null;
  peer: Coordinates | null;
}

/** Where each side was first seen, or last. */
export function placesOfSides({ owner, peer }: Sides, when: 'first' | 'last'): SidePlaces {
  const choose = when === 'first' ? earliestOf : newestOf;
  return { owner: placeOf(choose(owner.filter(isTrue))), peer: placeOf(choose(peer.filter(isTrue))) };
}

export const destinationIn = (records: LocationRecords): Coordinates | null =>
  records?.find(({ destination }) => isPlace(destination))?.destination ?? null;
