import type { ChatMessage } from '../foundation/chatMessage';
import { LOCATION } from '../foundation/contentTypes';
import type { LocationPayload } from './payload';

/** A message of the user about a place. It may leave later, and is then still from now. */
export const locationMessage = (_id: string, payload: LocationPayload): ChatMessage => ({
  _id,
  key: _id,
  createdAt: new Date(),
  metadata: payload as unknown as ChatMessage['metadata'],
  contentType: LOCATION,
  direction: 'outgoing',
  user: {},
});
