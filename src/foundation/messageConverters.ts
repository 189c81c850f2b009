import { phone } from '../platform/phone';
import type { ChatMessage } from './chatMessage';
import { type ChatMetadata, type FileMetadata, hasFile, parseChatMetadata } from './chatMetadata';
import { FILE, LOCATION } from './contentTypes';
import { beautyFileNameForBubble } from './fileCaptions';
import { type FileKind, fileKind, isWholeCopy } from './fileKinds';
import { cleanHtml, html2text } from './html';
import { timestampedLog } from './log';
import { fileOfMessage, fileViewUrl, ownFile } from './ownFiles';

type Media = Pick<ChatMessage, 'image' | 'video' | 'audio'>;
type Direction = ChatMessage['direction'];

/** What a message of the signalling library has for the converter. */
export interface LibraryMessage {
  id: string;
  content?: string | null;
  contentType: string;
  timestamp?: unknown;
  sender: { uri: string; toString(): string };
}

declare const checked: unique symbol;
/** What `readIncoming` and `readOwnCopy` have read. Nobody else gives this mark: without it nothing is shown or stored. */
export type Checked<Message> = Message & { readonly [checked]: true };

/** A row of the `messages` table, by column. */
export interface MessageRow {
  msg_id: string;
  /** The JSON text of the date. */
  timestamp?: string | null;
  /** Seconds. */
  unix_timestamp: number;
  content?: string | null;
  content_type: string;
  metadata?: string | null;
  sender?: string | null;
  from_uri?: string | null;
  direction: Direction;
  sent?: number | null;
  received?: number | null;
  pending?: number | null;
  system?: number | null;
  pinned?: number | null;
  encrypted?: number | null;
  call_id?: string | null;
  disposition_notification?: string | null;
  /** Set by who loads the row: the data URI of a picture that came as the message itself. */
  image?: string | null;
}

export type MessageCategory = 'text' | 'links' | FileKind;

const noMedia = { image: null, video: null, audio: null } as const;

/** What a message shows, apart from who sent it and when. */
type Body = Pick<ChatMessage, 'text' | 'html'> & Media & { metadata: ChatMetadata };

/** From a message that was just received, sent, or brought by a push. */
export function nuvra2ChatMessage(
  message: Checked<LibraryMessage>,
  content?: string | null,
  direction: Direction = 'incoming',
): ChatMessage {
  const received = direction === 'incoming';
  const body = content || message.content || '';
  return {
    _id: message.id,
    key: message.id,
    ...readBody(message, body),
    contentType: message.contentType,
    pinned: false,
    createdAt: validDate(message.timestamp) ?? new Date(),
    received,
    direction,
    failed: false,
    system: body.includes('Welcome!') && message.sender.uri.includes('@conference.'),
    user: received ? { _id: message.sender.uri, name: message.sender.toString() } : {},
  };
}

function readBody({ id, contentType }: LibraryMessage, content: string): Body {
  const nothing: Body = { text: null, html: null, ...noMedia, metadata: {} };
  if (contentType === 'text/html') return { ...nothing, text: html2text(content), html: cleanHtml(content) };
  if (contentType === 'text/plain') return { ...nothing, text: content };
  if (contentType === FILE) return { ...nothing, ...readTransfer(id, content) };
  if (contentType.includes('image/')) return { ...nothing, text: 'Photo', image: dataUri(contentType, content) };
  if (contentType === LOCATION) {
    timestampedLog('[location] not rendered as chat text:', contentType, id);
    return nothing;
  }
  timestampedLog(`[message] Unknown message received ${contentType} id=${id}`);
  return { ...nothing, text: `Unknown message received ${contentType}` };
}

function readTransfer(id: string, content: string): Partial<Body> {
  const metadata = parseChatMetadata(content);
  if (!metadata || !hasFile(metadata)) {
    console.log('Error decoding json in nuvra message:', id);
    return { metadata: metadata ?? {} };
  }
  metadata.local_url = ownFile(metadata.local_url);
  const media = metadata.error === 'decryption failed' ? noMedia : localMedia(metadata);
  return { metadata, text: beautyFileNameForBubble(metadata), ...media };
}

interface Reading {
  category?: MessageCategory | null;
  /** Else a copy counts as present until a view misses it: thousands of files aren't looked for at once. */
  looksForFiles?: boolean;
}

/** From a stored row. Null: the row is broken, or not in this category. */
export async function sql2ChatMessage(
  row: MessageRow,
  content?: string | null,
  { category = null, looksForFiles = true }: Reading = {},
): Promise<ChatMessage | null> {
  const stored = content || row.content;
  const text = stored?.includes('-----BEGIN PGP MESSAGE-----') ? '' : stored;
  const metadata = rowMetadata(row, text);
  if (!metadata || !fits(category, row, metadata)) return null;
  const shown = hasFile(metadata) ? await showFile(metadata, looksForFiles) : showInline(row, text);
  const sender = row.sender || row.from_uri || '';
  return {
    _id: row.msg_id,
    key: row.msg_id,
    direction: row.direction,
    dispositionNotification: row.disposition_notification ? row.disposition_notification.split(',') : [],
    ...noMedia,
    ...shown,
    thumbnail: metadata.thumbnail ?? null,
    rotation: metadata.rotation ?? 0,
    label: metadata.label ?? null,
    consumed: metadata.consumed ?? 0,
    playing: metadata.playing ?? false,
    position: metadata.position ?? 0,
    metadata,
    contentType: row.content_type,
    html: row.content_type === 'text/html' ? cleanHtml(text) : null,
    createdAt: validDate(row.timestamp?.replaceAll('"', '')) ?? new Date(row.unix_timestamp * 1000),
    sent: row.sent === 1,
    received: row.received === 1,
    pending: row.pending === 1,
    system: row.system === 1,
    pinned: row.pinned === 1,
    encrypted: row.encrypted ?? 0,
    callId: row.call_id || null,
    failed: hasFailed(row) || !!(hasFile(metadata) && metadata.error),
    user: row.direction === 'incoming' ? { _id: sender, name: sender } : {},
  };
}

/** On an incoming row, `received` 0 only says that the sender has not been told yet. */
function hasFailed(row: MessageRow): boolean {
  return row.encrypted === 3 || (row.direction === 'outgoing' && row.received === 0);
}

function rowMetadata(row: MessageRow, text: string | null | undefined): ChatMetadata | null {
  if (row.content_type !== FILE) {
    // Older versions stored with a text whatever its sender had put beside it.
    const { filename: _name, local_url: _copy, path: _source, ...others } = parseChatMetadata(row.metadata) ?? {};
    return others;
  }
  const metadata = parseChatMetadata(row.metadata || text);
  if (!metadata) console.log('Error decoding file transfer JSON:', row.msg_id);
  // Only rows from rooms have a sender.
  else if (row.sender && row.direction === 'incoming')
    metadata.local_url = fileOfMessage(row.msg_id, metadata.local_url);
  return metadata;
}

function fits(category: MessageCategory | null, row: MessageRow, metadata: ChatMetadata): boolean {
  if (!category) return true;
  if (category === 'text' || category === 'links') return row.content_type !== FILE;
  return hasFile(metadata) && fileKind(metadata.filename, metadata.filetype) === category;
}

async function showFile(metadata: FileMetadata, looksForFiles: boolean): Promise<Partial<Body>> {
  metadata.local_url = looksForFiles ? await presentFile(metadata) : ownFile(metadata.local_url);
  metadata.playing = false;
  metadata.position ??= 0;
  metadata.consumed ??= 0;
  return fileBubble(metadata);
}

/** What the bubble of a file shows, as far as its record knows. */
export function fileBubble(metadata: FileMetadata): Pick<ChatMessage, 'text'> & Media {
  const caption = beautyFileNameForBubble(metadata);
  return metadata.error
    ? { text: `${caption} - ${metadata.error}`, ...noMedia }
    : { text: caption, ...localMedia(metadata) };
}

function showInline({ encrypted, image: source }: MessageRow, text: string | null | undefined): Partial<Body> {
  const path = ownFile(source);
  const image = source?.startsWith('data:') ? source : path && fileViewUrl(path);
  const shown = image ? 'Photo' : text;
  return { image, text: encrypted === 3 ? `${shown ?? ''} - decryption failed` : shown };
}

/** The path of the local copy, when there is a whole one. */
async function presentFile({ filename, filetype, local_url }: FileMetadata): Promise<string | null> {
  const path = ownFile(local_url);
  if (!path || !(await phone.files.exists(path))) return null;
  try {
    const { size } = await phone.files.stat(path);
    return isWholeCopy(size, path, filename, filetype) ? path : null;
  } catch (error) {
    console.log('Error stat file:', error instanceof Error ? error.message : error);
    return path;
  }
}

function localMedia(file: FileMetadata): Media {
  const kind = fileKind(file.filename, file.filetype);
  if (!file.local_url || kind === 'other') return noMedia;
  if (kind === 'image' && file.b64) return { ...noMedia, image: dataUri(file.filetype ?? 'image/jpeg', file.b64) };
  const isReadable = !file.local_url.endsWith('.asc'); // else it still has to be decrypted, and no view can draw it
  return isReadable ? { ...noMedia, [kind]: fileViewUrl(file.local_url) } : noMedia;
}

function dataUri(contentType: string, base64: string): string {
  return `data:${contentType};base64,${base64}`;
}

function validDate(value: unknown): Date | null {
  const date = new Date((value ?? Number.NaN) as Date | string | number);
  return Number.isNaN(date.getTime()) ? null : date;
}
