import type { ChatMessage } from '../../foundation/chatMessage';
import { LOCATION } from '../../foundation/contentTypes';
import { objectSerial } from '../../foundation/objectSerial';
import { isPlace } from '../../location/geoUtils';
import type { LocationPayload } from '../../location/payload';
import { type LocationBubbleRecord, recordOfMessage } from '../location/locationRecord';

/** Bubbles of a shared place carry where it was last. All other messages stay the same objects. */
export function withNewestPlaces(
  messages: readonly ChatMessage[],
  locationData: Record<string, LocationPayload[]>,
): readonly ChatMessage[] {
  if (!messages.some(({ contentType }) => contentType === LOCATION)) return messages;
  return messages.map((message) => {
    const newest = message.contentType === LOCATION ? recordOfMessage(message, locationData[message._id]) : null;
    if (!newest) return message;
    return { ...message, text: signatureOf(newest), metadata: newest as unknown as ChatMessage['metadata'] };
  });
}

/** Another text for each position, its end and what came of a meeting: bubbles are drawn anew when their text differs. */
function signatureOf(record: LocationBubbleRecord): string {
  const { ended, endedReason, meetOutcome, peerCoords, timestamp } = record;
  const parts = [String(timestamp ? new Date(timestamp).getTime() : objectSerial(record))];
  if (isPlace(peerCoords)) parts.push([peerCoords.latitude, peerCoords.longitude].map((at) => at.toFixed(4)).join());
  if (ended) parts.push(endedReason ? `E:${endedReason}` : 'E');
  if (meetOutcome) parts.push(`O:${meetOutcome}`);
  return parts.join('|');
}
