import type { ChatMessage } from '../../foundation/chatMessage';
import { LOCATION } from '../../foundation/contentTypes';
import { objectSerial } from '../../foundation/objectSerial';

interface Place {
  latitude: number;
  longitude: number;
}

/** What the location engine writes down about a shared place. */
interface PositionRecord extends Record<string, unknown> {
  value: Place & { timestamp?: string | number };
  timestamp?: string | number;
  peerCoords?: Place;
  ended?: boolean;
  endedReason?: string;
  meetOutcome?: string;
  destination?: unknown;
}

/** Bubbles of a shared place carry where it was last. All other messages stay the same objects. */
export function withNewestPlaces(
  messages: readonly ChatMessage[],
  locationData: Record<string, unknown>,
): readonly ChatMessage[] {
  if (!messages.some(({ contentType }) => contentType === LOCATION)) return messages;
  return messages.map((message) => {
    const newest = message.contentType === LOCATION ? newestPosition(locationData[message._id]) : null;
    return newest ? { ...message, text: signatureOf(newest), metadata: metadataOf(message, newest) } : message;
  });
}

/** Of records of any kind, the latest that says where somebody is. */
export function newestPosition(records: unknown): PositionRecord | null {
  return positionsIn(records).toSorted((a, b) => timeOf(b) - timeOf(a))[0] ?? null;
}

export const positionsIn = (records: unknown): PositionRecord[] =>
  Array.isArray(records) ? records.filter(isPosition) : [];

const isPosition = (record: Record<string, unknown>): record is PositionRecord =>
  record['action'] === 'location' && isPlace(record['value']);

function isPlace(value: unknown): value is Place {
  const { latitude, longitude } = (value ?? {}) as Partial<Place>;
  return typeof latitude === 'number' && typeof longitude === 'number';
}

const timeOf = ({ timestamp = 0, value }: PositionRecord): number => new Date(value.timestamp ?? timestamp).getTime();

/** What was agreed when the place was shared stays with the bubble. */
function metadataOf({ metadata }: ChatMessage, newest: Record<string, unknown>): ChatMessage['metadata'] {
  const { destination, meeting_request } = metadata;
  return { ...(destination ? { destination } : {}), ...newest, ...(meeting_request === true && { meeting_request }) };
}

/** Another text for each position, its end and what came of a meeting: bubbles are drawn anew when their text differs. */
function signatureOf(record: PositionRecord): string {
  const { ended, endedReason, meetOutcome, peerCoords, timestamp } = record;
  const parts = [String(timestamp ? new Date(timestamp).getTime() : objectSerial(record))];
  if (isPlace(peerCoords)) parts.push([peerCoords.latitude, peerCoords.longitude].map((at) => at.toFixed(4)).join());
  if (ended) parts.push(endedReason ? `E:${endedReason}` : 'E');
  if (meetOutcome) parts.push(`O:${meetOutcome}`);
  return parts.join('|');
}
