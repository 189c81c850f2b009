import type { ChatMessage } from '../../foundation/chatMessage';
import { METADATA } from '../../foundation/contentTypes';
import { phone } from '../../platform/phone';

/** What the user writes, on its way out. */
export function textMessage(text: string, metadata: ChatMessage['metadata'] = {}): ChatMessage {
  const id = phone.crypto.uuid();
  return {
    _id: id,
    key: id,
    text,
    createdAt: new Date(),
    user: {},
    direction: 'outgoing',
    contentType: 'text/plain',
    metadata,
  };
}

/** What the user says about a message: which one it answers, what a picture shows, how it is turned. */
export interface Note {
  messageId: string;
  action: 'reply' | 'label' | 'rotation';
  value: string | number;
}

/** A note travels as a message of its own. */
export function noteMessage({ messageId, action, value }: Note, uri: string, timestamp: Date): ChatMessage {
  const metadataId = phone.crypto.uuid();
  const metadata = { messageId, metadataId, action, value, timestamp: timestamp.toISOString(), uri };
  return {
    _id: metadataId,
    key: metadataId,
    createdAt: timestamp,
    metadata,
    text: JSON.stringify(metadata),
    user: {},
    direction: 'outgoing',
    contentType: METADATA,
  };
}
