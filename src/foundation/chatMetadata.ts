import type { ChatMessage } from './chatMessage';
import { parseOutsideJson } from './outsideJson';

export type ChatMetadata = ChatMessage['metadata'];
export type FileMetadata = ChatMetadata & { filename: string };

/** What screens draw or open as it is: a peer that sends something else here must not break the chat. */
const drawnFields = {
  filename: 'string',
  filetype: 'string',
  filesize: 'number',
  local_url: 'string',
  b64: 'string',
  thumbnail: 'string',
  label: 'string',
  error: 'string',
  rotation: 'number',
  position: 'number',
  consumed: 'number',
} as const;

/** Seconds. Of a sound that claims to last longer, the phone itself finds out how long it is. */
const LONGEST_SOUND = 24 * 3600;

/** Null for what is no JSON record. Fields of a wrong type are left out. */
export function parseChatMetadata(json: string | null | undefined): ChatMetadata | null {
  const record = parseOutsideJson(json || '');
  if (typeof record !== 'object' || !record || Array.isArray(record)) return null;
  const metadata: ChatMetadata = { ...record };
  for (const [field, type] of Object.entries(drawnFields)) {
    if (typeof metadata[field] !== type) delete metadata[field];
  }
  if (!(Number(metadata.filesize) >= 0 && Number.isSafeInteger(metadata.filesize))) delete metadata.filesize;
  if (!(Number(metadata.duration ?? 0) <= LONGEST_SOUND)) delete metadata.duration;
  return metadata;
}

export function hasFile(metadata: ChatMetadata): metadata is FileMetadata {
  return !!metadata.filename;
}
