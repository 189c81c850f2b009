import type { MessageMetadata, MessagesMetadata } from '../contacts/contact';

/** What was said about a message that changes how it is drawn. */
export interface MessageNotes {
  label?: unknown;
  rotation?: unknown;
  reply?: unknown;
}

export interface MetadataLookups {
  byId: ReadonlyMap<string, MessageNotes>;
  /** By the id that the records themselves name, where that is another one. */
  byOriginalId: ReadonlyMap<string, MessageNotes>;
}

const noted = new Set(['label', 'rotation', 'reply']);

export function metadataLookups(metadata: MessagesMetadata): MetadataLookups {
  const byId = new Map<string, MessageNotes>();
  const byOriginalId = new Map<string, MessageNotes>();
  for (const [id, records] of Object.entries(metadata)) {
    const notes = notesIn(records);
    if (!notes) continue;
    byId.set(id, notes);
    for (const { messageId } of records) if (messageId && messageId !== id) byOriginalId.set(messageId, notes);
  }
  return { byId, byOriginalId };
}

function notesIn(records: readonly MessageMetadata[]): MessageNotes | null {
  const entries = records.filter(({ action }) => noted.has(action)).map(({ action, value }) => [action, value]);
  return entries.length > 0 ? (Object.fromEntries(entries) as MessageNotes) : null;
}
