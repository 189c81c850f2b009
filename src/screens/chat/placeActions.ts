import type { ChatMessage } from '../../foundation/chatMessage';
import { LOCATION } from '../../foundation/contentTypes';
import { pointText } from '../location/pointText';
import type { MeetingRequestReference } from './ChatBoxProps';

interface Place {
  latitude: number;
  longitude: number;
  timestamp?: unknown;
}

/** Where a shared place is, if it says so. A place that only stands for another one is none. */
export function placeOf({ metadata }: ChatMessage): Place | null {
  if (metadata['privacyDeferred']) return null;
  const place = metadata['value'] as Partial<Place> | undefined;
  return typeof place?.latitude === 'number' && typeof place.longitude === 'number' ? (place as Place) : null;
}

/** What a bubble says about a share: the one it stands for, its own unless it names another. */
export const shareIdOf = ({ _id, metadata }: ChatMessage): string => textOr(metadata.messageId, _id);

/** What the peer asks with a bubble of a place; null when it asks nothing. */
export function meetingRequestIn(message: ChatMessage, peer: string): MeetingRequestReference | null {
  const { contentType, direction, metadata, user } = message;
  if (contentType !== LOCATION || direction !== 'incoming' || metadata['meeting_request'] !== true) return null;
  return {
    fromUri: textOr(metadata['author'], user._id || peer),
    requestId: shareIdOf(message),
    expiresAt: timeOf(metadata['expires']),
  };
}

/** The user's own live location, which can be paused and taken up again until it ends for good. */
export function isLiveShare({ contentType, direction, metadata }: ChatMessage, now: number): boolean {
  const { ended, endedReason, expires, meetOutcome, one_shot } = metadata;
  if (contentType !== LOCATION || direction !== 'outgoing') return false;
  if (one_shot === true || ended === true || meetOutcome || endedReason !== undefined) return false;
  return (timeOf(expires) ?? Number.POSITIVE_INFINITY) > now;
}

export const placeText = ({ timestamp, ...place }: Place, sharedAt: unknown): string =>
  pointText({ ...place, timestamp: timeOf(timestamp ?? sharedAt) });

const textOr = (value: unknown, other: string): string => (typeof value === 'string' && value ? value : other);

/** Milliseconds since 1970; null for what is no time. */
function timeOf(value: unknown): number | null {
  if (value === undefined || value === null) return null;
  const time = new Date(value as string | number | Date).getTime();
  return Number.isFinite(time) ? time : null;
}
