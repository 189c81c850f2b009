import { isSameAddress } from '../contacts/conversationRows';
import { FILE, METADATA } from '../foundation/contentTypes';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { isPgpEncryptedBody } from '../foundation/messageBody';
import type { Checked } from '../foundation/messageConverters';
import { type Arrived, parseFileRecord } from './fileRecords';
import { safeBody } from './incomingMessages';
import { type MetadataRecord, parseMetadataRecord } from './metadataRecords';

/** What the user has sent from another device, as this one keeps it. */
export interface OwnCopy {
  message: Checked<Arrived>;
  content: string;
  file: FileTransferMetadata | null;
  record: MetadataRecord | null;
  /** A recording of a call counts as sent by the other side. */
  direction: 'incoming' | 'outgoing';
}

/** `opened`: the readable body, when it isn't the one that came. Null for a file or a record that can never be read. */
export function readOwnCopy(message: Arrived, opened: string | null, account: string): OwnCopy | null {
  const { contentType, metadataString, receiver, sender } = message;
  const body = opened ?? message.content;
  const file =
    contentType === FILE
      ? (parseFileRecord(message, body, account) ?? parseFileRecord(message, metadataString ?? '', account))
      : null;
  const record = contentType === METADATA ? parseMetadataRecord(body) : null;
  const isBroken = contentType === METADATA && !record && !isPgpEncryptedBody(body);
  if (isBroken || (contentType === FILE && !file)) return null;
  const isRecording = !isSameAddress(sender.uri, account) && isSameAddress(receiver, account);
  return {
    message: message as Checked<Arrived>,
    content: file ? JSON.stringify(file) : safeBody(contentType, body),
    file,
    record,
    direction: isRecording ? 'incoming' : 'outgoing',
  };
}

/** How older clients told where they are. Null when it says nothing. An update of a meeting moves the place in its row. */
export function readOldLocation(record: MetadataRecord): { action: string; movesRow: boolean } | null {
  const { isUpdate, meeting_request, role, value } = record;
  const { latitude, longitude } = (value ?? {}) as { latitude?: unknown; longitude?: unknown };
  if (typeof latitude !== 'number' || typeof longitude !== 'number') return null;
  if (!isUpdate) return { action: record.action, movesRow: false };
  return { action: 'location_update', movesRow: meeting_request === true || !!role };
}
