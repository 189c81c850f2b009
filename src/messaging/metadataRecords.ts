import type { MessageMetadata, MessagesMetadata } from '../contacts/contact';
import type { ChatMessage } from '../foundation/chatMessage';
import { parseOutsideJson } from '../foundation/outsideJson';

/** What was said about a message, as it travels. Peers may send more fields, which the handlers of their actions read. */
export interface MetadataRecord extends Omit<MessageMetadata, 'messageId' | 'metadataId' | 'timestamp'> {
  /** The message that it is about; requests name none. */
  messageId?: string;
  metadataId?: string;
  timestamp?: MessageMetadata['timestamp'];
  /** The one that made it, when it is for the user's other devices. */
  device?: string;
  in_reply_to?: string;
  [field: string]: unknown;
}

const texts = ['messageId', 'metadataId', 'uri', 'device', 'in_reply_to'] as const;
/** What the chat draws as it is. */
const drawn: ReadonlyMap<string, string> = new Map([
  ['label', 'string'],
  ['reply', 'string'],
  ['rotation', 'number'],
]);

/** Null for what is no record, or still sealed. */
export function parseMetadataRecord(body: unknown): MetadataRecord | null {
  const record = typeof body === 'string' ? parseOutsideJson(body) : null;
  if (typeof record !== 'object' || !record || Array.isArray(record)) return null;
  const { author: _, ...fields } = record as Record<string, unknown>;
  const action = typeof fields['action'] === 'string' ? fields['action'] : '';
  const type = drawn.get(action);
  if (type && typeof fields['value'] !== type) return null;
  for (const name of texts) if (typeof fields[name] !== 'string') delete fields[name];
  return { ...fields, action, value: fields['value'] };
}

/** Older clients sent locations this way. */
const locationActions = new Set([
  'location',
  'location_request',
  'meeting_request',
  'meeting_accept',
  'meeting_reject',
  'meeting_end',
]);
export const isLocationAction = (action: string): boolean => locationActions.has(action);

/** Peers can caption and turn what the user has sent. What the user wrote, and what that answers, is not theirs to change. */
export function maySay(
  { action, author }: MessageMetadata,
  { contentType, direction }: ChatMessage,
  own: string,
): boolean {
  if (author === own || direction === 'incoming') return true;
  return action !== 'reply' && !(action === 'label' && contentType.startsWith('text/'));
}

export const recordsOf = (metadata: MessagesMetadata, messageId: string): MessageMetadata[] =>
  Object.hasOwn(metadata, messageId) ? metadata[messageId]! : [];

/** One record for each action: the newest, but what the user chose outlasts what a peer says. Null when it stays as it is. */
export function withRecord(metadata: MessagesMetadata, record: MessageMetadata, own: string): MessagesMetadata | null {
  const { action, author, messageId } = record;
  const records = recordsOf(metadata, messageId);
  if (author !== own && records.some((known) => known.action === action && known.author === own)) return null;
  return { ...metadata, [messageId]: [...records.filter((known) => known.action !== action), record] };
}
