import type { MessageMetadata, MessagesMetadata } from '../../contacts/contact';
import type { ChatMessage } from '../../foundation/chatMessage';
import { rowDate } from '../messageRows';
import { maySay, parseMetadataRecord, recordsOf, withRecord } from '../metadataRecords';
import type { Row } from '../../platform/database';

/** What was said about messages, in stored rows: oldest first. */
export function storedRecords(rows: readonly Row[], account: string): MessageMetadata[] {
  const inOrder = rows.toSorted((one, other) => rowDate(one).getTime() - rowDate(other).getTime());
  return inOrder.flatMap((row) => {
    const record = parseMetadataRecord(row['content']);
    const messageId = String(row['related_msg_id']);
    const author = row['direction'] === 'outgoing' ? account : String(row['from_uri']);
    const timestamp = rowDate(row);
    return record ? [{ metadataId: String(row['msg_id']), timestamp, ...record, messageId, author }] : [];
  });
}

/** What was said since a chat was read: its records are not all stored yet. */
export function saidSince(before: MessagesMetadata, now: MessagesMetadata): MessageMetadata[] {
  return Object.entries(now).flatMap(([id, records]) => (records === before[id] ? [] : records));
}

/** By message; of each kind the one that counts. The records come oldest first. */
export function metadataOf(
  records: readonly MessageMetadata[],
  messages: readonly ChatMessage[],
  account: string,
): MessagesMetadata {
  const metadata: MessagesMetadata = Object.create(null); // senders choose the ids
  const byId = new Map(messages.map((message) => [message._id, message]));
  for (const record of records) {
    const { messageId } = record;
    const message = byId.get(messageId);
    if (message && !maySay(record, message, account)) continue;
    Object.assign(metadata, withRecord({ [messageId]: recordsOf(metadata, messageId) }, record, account));
  }
  return metadata;
}
