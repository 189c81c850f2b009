import { LOCATION } from '../foundation/contentTypes';
import { parseOutsideJson } from '../foundation/outsideJson';
import { isPlace } from './geoUtils';
import type { LocationAction, LocationPayload } from './payload';

const VERSION = '2.0';
/** From here on the position travels as the body, with everything else beside it. */
const FIRST_SPLIT_VERSION = 2;

/** A message about a place as it travels: only who has the key opens the position. */
export interface LocationEnvelope extends Omit<LocationPayload, 'value'> {
  /** Armoured. */
  value?: string;
}

/** A location travels as its sealed coordinates, with everything else beside them. Null for what is no JSON object. */
export function splitLocationEnvelope(text: string): { content: string; metadata: Record<string, unknown> } | null {
  const record = jsonObject(text);
  if (!record) return null;
  const { value, ...metadata } = record;
  const content = typeof value === 'string' && value.trim() ? value : '';
  return { content, metadata: { ...metadata, version: VERSION } };
}

interface Carrier {
  content: string;
  contentType: string;
  metadata: unknown;
}

/** Reads what others have sent: whatever is not as it should be is left out, and nobody looks again. */
export function messageLocationEnvelope({ content, contentType, metadata }: Carrier): LocationEnvelope | null {
  if (contentType !== LOCATION) return null;
  const beside = jsonObject(metadata);
  const isSplit = beside !== null && majorVersion(beside['version']) >= FIRST_SPLIT_VERSION;
  const record = isSplit ? beside : jsonObject(content);
  const action = record?.['action'];
  if (!record || !isLocationActionName(action)) return null;
  const value = isSplit ? sealedIn(content) : record['value'];
  return { action, ...knownFields(record), ...(typeof value === 'string' && value.trim() && { value }) };
}

/** The body itself, or a record that holds it. */
function sealedIn(body: string): unknown {
  return (jsonObject(body) ?? { value: body.trim() })['value'];
}

function majorVersion(version: unknown): number {
  if (typeof version === 'number') return Math.trunc(version);
  return typeof version === 'string' ? Number.parseInt(version.trim().split('.')[0] ?? '', 10) : Number.NaN;
}

export function jsonObject(value: unknown): Record<string, unknown> | null {
  const record = typeof value === 'string' && value.trim().startsWith('{') ? parseOutsideJson(value) : value;
  return typeof record === 'object' && record && !Array.isArray(record) ? (record as Record<string, unknown>) : null;
}

const actions = new Set<unknown>([
  'location',
  'location_start',
  'location_update',
  'location_once',
  'meeting_request',
  'meeting_start',
  'meeting_update',
  'location_stop',
  'meeting_end',
  'meeting_accept',
  'meeting_reject',
  'location_request',
]);
const isLocationActionName = (action: unknown): action is LocationAction | 'location' => actions.has(action);

const isText = (value: unknown): boolean => typeof value === 'string' && value !== '';
const isTime = (value: unknown): boolean => isText(value) || typeof value === 'number';
const isTrue = (value: unknown): boolean => value === true;

const fields: Partial<Record<keyof LocationPayload, (value: unknown) => boolean>> = {
  messageId: isText,
  sessionId: isText,
  meeting_session_id: isText,
  requestId: isText,
  deviceId: isText,
  reason: isText,
  perm: isText,
  expires: isTime,
  timestamp: isTime,
  meeting_request: isTrue,
  privacyDeferred: isTrue,
  dummy: isTrue,
  role: (value) => value === 'inviter' || value === 'invited',
  privacyDeferredRadiusMeters: (value) => typeof value === 'number',
};

const knownFields = (record: Record<string, unknown>): Partial<LocationEnvelope> =>
  Object.fromEntries(
    Object.entries(fields).flatMap(([name, fits]) => (fits(record[name]) ? [[name, record[name]]] : [])),
  );

/** Older clients told the user's other devices where they were in notes about messages. */
export function oldLocation(record: Record<string, unknown>): LocationPayload | null {
  const { action, isUpdate, uri, value } = record;
  if (!isLocationActionName(action)) return null;
  const { value: _, ...fields } = knownFields(record);
  return {
    action,
    ...fields,
    isUpdate: isUpdate === true,
    ...(typeof uri === 'string' && { uri }),
    ...(isPlace(value) && { value }),
  };
}
