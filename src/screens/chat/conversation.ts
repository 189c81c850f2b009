import type { ChatMessage } from '../../foundation/chatMessage';
import type { LocationPayload } from '../../location/payload';
import { withNewestPlaces } from './sharedPlaces';

/** What is loaded, under what was just sent and isn't there yet. */
export function conversation(
  loaded: readonly ChatMessage[],
  justSent: readonly ChatMessage[],
  locationData: Record<string, LocationPayload[]>,
): readonly ChatMessage[] {
  const messages = withNewestPlaces(loaded, locationData);
  const missing = justSent.filter(({ _id }) => !loaded.some((message) => message._id === _id));
  return missing.length > 0 ? [...missing, ...messages] : messages;
}
