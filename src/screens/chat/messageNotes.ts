import type { MessageNotes } from '../../messaging/metadataLookups';

/** What was said about messages, by their ids. */
export interface NotesByKind {
  label: ReadonlyMap<string, string>;
  rotation: ReadonlyMap<string, number>;
  /** The message that each one answers. */
  reply: ReadonlyMap<string, string>;
}

type Lookup = ReadonlyMap<string, MessageNotes>;

/** A record that names a message by another id counts where the message has none of its own. */
export function notesByKind(byId: Lookup, byOriginalId: Lookup): NotesByKind {
  const label = new Map<string, string>();
  const rotation = new Map<string, number>();
  const reply = new Map<string, string>();
  for (const [id, notes] of [...byOriginalId, ...byId]) {
    if (typeof notes.label === 'string') label.set(id, notes.label);
    if (typeof notes.rotation === 'number') rotation.set(id, notes.rotation);
    if (typeof notes.reply === 'string') reply.set(id, notes.reply);
  }
  return { label, rotation, reply };
}
