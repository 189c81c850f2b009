import type { MessagesMetadata } from '../../contacts/contact';
import type { ChatMessage } from '../../foundation/chatMessage';
import { FILE, LOCATION, METADATA } from '../../foundation/contentTypes';
import { locationBeginnings } from '../../location/locationRecords';
import { type FileKind, fileKind } from '../../foundation/fileKinds';
import { recordsOf } from '../metadataRecords';

/** The column `category`: what the user can ask a conversation for. */
export type StoredCategory = 'text' | 'location' | FileKind;

/** `metadata` as a record or its JSON text. Null: the message is in no category. */
export function categoryOf(
  contentType: string | null,
  metadata?: string | Record<string, unknown> | null,
  action?: string | null,
  body?: string | null,
): StoredCategory | null {
  switch (contentType) {
    case 'text/plain':
    case 'text/html':
      return 'text';
    case LOCATION:
      return locationBeginnings.has(action) ? 'location' : null;
    case METADATA:
      return isLocationOrigin(body) ? 'location' : null;
    case FILE:
      return fileCategory(recordIn(metadata));
    default:
      return null;
  }
}

function fileCategory(file: Record<string, unknown> | null): FileKind | null {
  if (!file) return 'other';
  const { filename, filetype } = file;
  return filename ? fileKind(filename, typeof filetype === 'string' ? filetype : null) : null;
}

/** The way in which older clients began to share where they are. */
function isLocationOrigin(body: string | null | undefined): boolean {
  const { action, isUpdate, value } = (body?.includes('"location"') && recordIn(body)) || {};
  const { latitude, longitude } = recordIn(value) ?? {};
  return action === 'location' && !isUpdate && typeof latitude === 'number' && typeof longitude === 'number';
}

function recordIn(value: unknown): Record<string, unknown> | null {
  let record = value;
  try {
    if (typeof value === 'string') record = JSON.parse(value);
  } catch {
    return null;
  }
  return typeof record === 'object' && record && !Array.isArray(record) ? (record as Record<string, unknown>) : null;
}

/** What a record of this kind changes in the bubble. */
const changedFields: ReadonlyMap<string, 'text' | 'rotation' | 'replyId'> = new Map([
  ['label', 'text'],
  ['rotation', 'rotation'],
  ['reply', 'replyId'],
]);

/** The message as what was said about it makes it; itself when nothing changes. */
export function withMetadata(message: ChatMessage, metadata: MessagesMetadata): ChatMessage {
  const changes: Record<string, unknown> = {};
  for (const { action, value } of recordsOf(metadata, message._id)) {
    const field = changedFields.get(action);
    if (field && message[field] !== value) changes[field] = value;
  }
  return Object.keys(changes).length > 0 ? { ...message, ...changes } : message;
}

/** For sorting: what the user wrote or got last comes first. */
export function newestFirst(one: ChatMessage, other: ChatMessage): number {
  const later = other.createdAt.getTime() - one.createdAt.getTime();
  return later || (one._id < other._id ? 1 : -1);
}
