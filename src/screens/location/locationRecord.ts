import type { ChatMessage } from '../../foundation/chatMessage';
import type { Coordinates } from '../../foundation/mapLinks';
import { isPlace } from '../../location/geoUtils';
import type { LocationPayload } from '../../location/payload';
import type { RemoteShareMirror } from '../../location/state';
import {
  destinationIn,
  isMeeting,
  type LocationRecords,
  newestOf,
  placesOfSides,
  positionsIn,
  sidesOf,
  type TrailPoint,
  trailOf,
} from './locationTrail';
import { haversineMeters } from './tileGeometry';

/** What the map of a bubble shows. `value` is where its owner is, `peerCoords` where the other side is. */
export interface LocationBubbleRecord extends Omit<LocationPayload, 'action' | 'destination'> {
  /** As `privacyDeferred` for `value`: `peerCoords` only stands for another place. */
  peerDeferred?: boolean;
  destination?: Coordinates | null;
  startCoords?: Coordinates | null;
  peerStartCoords?: Coordinates | null;
  /** Where the user really is while others see another place, and how far they must go to be seen. */
  localOwnerCoords?: Coordinates;
  localOwnerRadiusMeters?: number | null;
}

export interface RecordSources {
  message: ChatMessage;
  records: LocationRecords;
  ownPlace?: (Coordinates & { radiusMeters: number | null }) | undefined;
  /** What another device of the user has to do with the contact. */
  mirrorRole?: RemoteShareMirror['role'] | undefined;
}

/** The newest record of a bubble. In a meeting both sides lie under it, and each keeps its place. */
export function newestRecord(records: LocationRecords, isOutgoing: boolean): LocationPayload | null {
  const newest = newestOf(positionsIn(records));
  if (!newest || !isMeeting(records)) return newest;
  const sides = sidesOf(records, isOutgoing);
  const [owner, peer] = [newestOf(sides.owner), newestOf(sides.peer)];
  if (!owner) return newest;
  const { distanceMeters: _, peerCoords, ...record } = owner;
  const other = peer?.value ?? peerCoords;
  return {
    ...record,
    ...(other && { peerCoords: other }),
    ...(peer?.privacyDeferred && { peerDeferred: true }),
  };
}

/** What was agreed when the place was shared stays with the bubble. Null while nothing but that is known. */
export function recordOfMessage(
  { direction, metadata }: ChatMessage,
  records: LocationRecords,
): LocationBubbleRecord | null {
  const newest = newestRecord(records, direction === 'outgoing');
  const destination = destinationIn(records) ?? (metadata['destination'] as Coordinates | undefined);
  const isRequest = metadata['meeting_request'] === true;
  return newest && { ...newest, ...(destination && { destination }), ...(isRequest && { meeting_request: true }) };
}

/** With where the user really is. */
export function wholeRecord({ message, ownPlace, records }: RecordSources): LocationBubbleRecord {
  const record = recordOfMessage(message, records) ?? (message.metadata as unknown as LocationBubbleRecord);
  if (!isPlace(ownPlace)) return record;
  const { latitude, longitude, radiusMeters } = ownPlace;
  return {
    ...record,
    localOwnerCoords: { latitude, longitude },
    localOwnerRadiusMeters: radiusMeters && radiusMeters > 0 ? radiusMeters : null,
  };
}

export interface BubbleContent {
  /** Another device of the user has asked for the meeting: then the answer shows as the user's own. */
  message: ChatMessage;
  record: LocationBubbleRecord;
  trail: readonly TrailPoint[];
}

const noTrail: readonly TrailPoint[] = [];

export function bubbleContent(sources: RecordSources): BubbleContent {
  const { records } = sources;
  const { message, record } = seenByRequester(sources, wholeRecord(sources));
  if (!isMeeting(records)) return { message, record, trail: trailOf(records) };
  const sides = sidesOf(records, message.direction === 'outgoing');
  const outcome = records?.find(({ meetOutcome }) => meetOutcome)?.meetOutcome ?? record.meetOutcome;
  if (!outcome) {
    const { owner, peer } = placesOfSides(sides, 'first');
    return { message, record: { ...record, startCoords: owner, peerStartCoords: peer }, trail: noTrail };
  }
  // Who has met is at one place: where they came from says more.
  const { owner, peer } = placesOfSides(sides, outcome === 'succeeded' ? 'first' : 'last');
  const summary: LocationBubbleRecord = {
    ...record,
    meetOutcome: outcome,
    ended: true,
    destination: destinationIn(records) ?? record.destination ?? null,
  };
  if (owner) Object.assign(summary, { value: owner, privacyDeferred: undefined });
  if (peer) Object.assign(summary, { peerCoords: peer, peerDeferred: undefined });
  return { message, record: summary, trail: noTrail };
}

function seenByRequester(
  { message, mirrorRole }: RecordSources,
  record: LocationBubbleRecord,
): Pick<BubbleContent, 'message' | 'record'> {
  const { peerCoords, peerDeferred, privacyDeferred, value } = record;
  const isAnswer = mirrorRole === 'requester' && message.direction === 'incoming' && record.role === 'invited';
  if (!isAnswer || !isPlace(peerCoords)) return { message, record };
  const swapped: LocationBubbleRecord = { ...record, value: peerCoords, ...(value && { peerCoords: value }) };
  Object.assign(swapped, { privacyDeferred: peerDeferred, peerDeferred: privacyDeferred });
  return { message: { ...message, direction: 'outgoing' }, record: swapped };
}

/** Whom the map shows, and where. Places that stand for others aren't among them. */
export interface SeenPlaces {
  owner: Coordinates | null;
  peer: Coordinates | null;
  /** How far the user must go until others see them: a circle around where they are. */
  hidden: { center: Coordinates; radius: number } | null;
}

export function seenPlaces(record: LocationBubbleRecord, isIncoming: boolean): SeenPlaces {
  const { localOwnerCoords: own, localOwnerRadiusMeters: radius, peerCoords, peerDeferred, value } = record;
  const isDeferred = { owner: Boolean(record.privacyDeferred), peer: Boolean(peerDeferred) };
  const mine = isIncoming ? 'peer' : 'owner';
  const shown = (side: 'owner' | 'peer', place: unknown): Coordinates | null => {
    if (!isDeferred[side]) return isPlace(place) ? place : null;
    return side === mine && own ? own : null;
  };
  return {
    owner: shown('owner', value),
    peer: shown('peer', peerCoords),
    hidden: isDeferred[mine] && own && radius && !record.ended ? { center: own, radius } : null,
  };
}

/** Between both sides, as far as they are seen. */
export const metersApart = ({ owner, peer }: SeenPlaces): number | null => haversineMeters(owner, peer);
