import { METADATA } from '../foundation/contentTypes';
import { type Coordinates, validCoordinates } from '../foundation/mapLinks';
import type { Row } from '../platform/database';
import { isPlace } from './geoUtils';
import { jsonObject } from './locationEnvelope';
import type { LocationAction, LocationFix, LocationPayload } from './payload';

/** What a message about a place is called on its way, and in its row. */
export function locationRelatedAction(payload: Partial<LocationPayload>): LocationAction {
  const { action = 'location', isUpdate, meeting_request, one_shot, role } = payload;
  if (action !== 'location') return action;
  const isMeeting = meeting_request || role;
  if (isUpdate) return isMeeting ? 'meeting_update' : 'location_update';
  if (one_shot) return 'location_once';
  if (meeting_request) return 'meeting_request';
  return role ? 'meeting_start' : 'location_start';
}

/** Of these positions each has a bubble; all others lie under one of them. */
export const locationBeginnings: ReadonlySet<string | null | undefined> = new Set([
  'location_start',
  'location_once',
  'meeting_request',
]);

const storedFields = [
  'expires',
  'role',
  'privacyDeferred',
  'privacyDeferredRadiusMeters',
  'dummy',
  'deviceId',
  'perm',
  'requestId',
] as const;

/** What a row keeps beside the position. */
export function locationStoredMetadata(payload: Partial<LocationPayload>): Partial<LocationPayload> {
  return Object.fromEntries(storedFields.flatMap((name) => (payload[name] ? [[name, payload[name]]] : [])));
}

export interface SharedPosition {
  value: LocationFix;
  /** Where to meet: nobody else learns of it. */
  destination?: Coordinates;
}

/** What was sealed, and what rows hold of it. Null when it says no place. */
export function readPosition(text: string | null | undefined): SharedPosition | null {
  const record = jsonObject(text);
  const value = placeIn(record) ?? placeIn(record?.['value']);
  if (!record || !value) return null;
  const destination = isPlace(record['value']) ? placeIn(record['destination']) : null;
  return {
    value,
    ...(destination && { destination: { latitude: destination.latitude, longitude: destination.longitude } }),
  };
}

function placeIn(value: unknown): LocationFix | null {
  if (!isPlace(value) || !validCoordinates(value.latitude, value.longitude)) return null;
  const { latitude, longitude, accuracy, timestamp } = value as LocationFix;
  return {
    latitude,
    longitude,
    ...((typeof accuracy === 'number' || accuracy === null) && { accuracy }),
    ...((typeof timestamp === 'number' || typeof timestamp === 'string') && { timestamp }),
  };
}

/** The text of a position, for its row and for whoever has the key. */
export const positionText = ({ value, destination }: SharedPosition): string =>
  JSON.stringify(destination ? { value, destination } : value);

/** The message that a stored position was. `author`: the account, or the peer. */
export function locationOfRow(row: Row, position: SharedPosition, author: string): LocationPayload {
  const { direction, from_uri, metadata, related_action, related_msg_id, timestamp, to_uri, unix_timestamp } = row;
  const kept = jsonObject(metadata) as Partial<LocationPayload> | null;
  const asked = related_action === 'meeting_start' || related_action === 'meeting_request';
  const isRequester = asked ? kept?.role !== 'invited' : kept?.role === 'inviter';
  return {
    ...kept,
    action: 'location',
    messageId: String(related_msg_id),
    isUpdate: related_action === 'location_update' || related_action === 'meeting_update',
    timestamp: String(timestamp ?? '').replaceAll('"', '') || Number(unix_timestamp) * 1000,
    uri: String(direction === 'outgoing' ? to_uri : from_uri),
    author,
    ...position,
    ...(related_action === 'location_once' && { one_shot: true }),
    ...(isRequester && { meeting_request: true }),
  };
}

/** Older clients told their place in notes about messages. Their later positions are no news any more. */
export function isLocationJournalPayload(
  { contentType, content }: { contentType: string; content: string },
  opened: string | null,
): boolean {
  const text = opened ?? content;
  if (contentType !== METADATA) return false;
  const { action, isUpdate, meeting_request, role } = jsonObject(text) ?? {};
  return (
    action === 'meeting_end' ||
    (action === 'location' && Boolean(isUpdate) && (meeting_request === true || Boolean(role)))
  );
}
