import { normalizeAnonymousUri } from '../foundation/addresses';
import { FILE, isMessageAllowed, METADATA } from '../foundation/contentTypes';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { isPgpEncryptedBody } from '../foundation/messageBody';
import type { Checked } from '../foundation/messageConverters';
import { sanitizeHtml } from '../foundation/safeHtml';
import type { IdentityLike } from '../nuvrartc/types';
import { type Arrived, parseFileRecord } from './fileRecords';
import { type MetadataRecord, parseMetadataRecord } from './metadataRecords';

/** Older clients told where they were this way: old news is no use. */
const passing = new Set(['location', 'meeting_end']);

/** What the user has received, as it is stored and shown: its sender's claims were checked here, and nobody looks again. */
export type IncomingMessage = Checked<ReadMessage>;

interface ReadMessage {
  id: string;
  contentType: string;
  sender: IdentityLike;
  /** The conversation that it belongs to. */
  peer: string;
  timestamp: Date;
  dispositionNotification: string[];
  content: string;
  /** The body as it came, when it had to be opened or put together. */
  contentEncrypted: string | null;
  encrypted: 0 | 1 | 2;
  /** The JSON text of a file's record, or empty: others have nothing to say beside their message. */
  metadata: string;
  file: FileTransferMetadata | null;
  record: MetadataRecord | null;
  /** False for what is kept, but never drawn. */
  isShown: boolean;
}

/** Clocks differ by so much. */
export const AHEAD_MS = 5 * 60_000;

/** No message was written after the server had it, whatever its sender's clock says: it would stay the newest for good. */
export function writtenAt(message: Pick<Arrived, 'time' | 'timestamp'>): Date {
  const known = Date.parse(message.time ?? '');
  const latest = Number.isNaN(known) ? Date.now() : known;
  const time = message.timestamp.getTime();
  return time <= latest + AHEAD_MS ? message.timestamp : new Date(latest);
}

/** The time at which a message stands below the newest one, which may come from a clock that is ahead. */
export function afterNewest(newest: Date | undefined, timestamp: Date): Date {
  const last = newest?.getTime() ?? 0;
  const isAhead = last > Date.now() + AHEAD_MS; // from before that was looked at: nothing follows it
  return !isAhead && timestamp.getTime() <= last ? new Date(last + 1) : timestamp;
}

/** From either road. `opened`: the readable body, when it isn't the one that came. Null: no message to keep. */
export function readIncoming(message: Arrived, opened: string | null, account: string): IncomingMessage | null {
  const { contentType, dispositionNotification, id, sender } = message;
  if (!sender.uri?.includes('@')) return null;
  const body = opened ?? message.content;
  const file = contentType === FILE ? parseFileRecord(message, body, account) : null;
  const record = contentType === METADATA ? parseMetadataRecord(body) : null;
  if (contentType === FILE && !file?.url) return null;
  if (contentType === METADATA && !isPgpEncryptedBody(body) && (!record || passing.has(record.action))) return null;
  const metadata = file ? JSON.stringify(file) : '';
  const read: ReadMessage = {
    id,
    contentType,
    sender,
    peer: normalizeAnonymousUri<string>(sender.uri),
    timestamp: writtenAt(message),
    dispositionNotification,
    content: file ? metadata : safeBody(contentType, body),
    contentEncrypted: opened === null ? null : message.content,
    encrypted: file ? encryptionOf(file) : opened === null ? sealOf(body) : 2,
    metadata,
    file,
    record,
    isShown: contentType !== METADATA && isMessageAllowed(contentType, body),
  };
  return read as IncomingMessage;
}

/** The signalling library can clean only what it can read: sealed HTML, and HTML in pieces, is cleaned once it is whole. */
export const safeBody = (contentType: string, body: string): string =>
  contentType === 'text/html' ? sanitizeHtml(body) : body;

const encryptionOf = ({ url }: FileTransferMetadata): 0 | 1 => (url?.endsWith('.asc') ? 1 : 0);
const sealOf = (body: string): 0 | 1 => (isPgpEncryptedBody(body) ? 1 : 0);
