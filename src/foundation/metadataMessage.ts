import type { ChatMessage } from './chatMessage';
import { METADATA } from './contentTypes';

/** What two phones tell each other beside what people write. */
export const metadataMessage = (_id: string, metadata: object): ChatMessage => ({
  _id,
  key: _id,
  createdAt: new Date(),
  metadata: { ...metadata },
  text: JSON.stringify(metadata),
  contentType: METADATA,
  direction: 'outgoing',
  user: {},
});
