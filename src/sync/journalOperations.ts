import type { Nuvra } from '../core/Nuvra';
import { BULK_DELETE, CONVERSATION_REMOVE, FILES_PURGE, MESSAGE_REMOVE } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { textOrEmpty } from '../foundation/outsideInput';
import type { JournalEntry } from '../nuvrartc/types';
import type { Replay } from './journalReplay';
import { removedConversations } from './removalNotes';

type Operation = (root: Nuvra, entry: JournalEntry, replay: Replay) => Promise<void>;

/** The server enters operations in the user's own name. A peer can send a message that looks like one. */
const own =
  (operate: Operation): Operation =>
  async (root, entry, replay) => {
    if (root._isOwnAddress(entry.sender.uri)) await operate(root, entry, replay);
  };

/** What removes something, by content type: all that came before must be stored by then. */
export const journalRemovals: ReadonlyMap<string, Operation> = new Map([
  [
    BULK_DELETE,
    own(async (root, { content, id }) => void (await root.applyMessagesBulkDelete(content, 'journal', id))),
  ],
  // Messages don't wait until files are gone.
  [FILES_PURGE, own(async (root, { content, id }) => void root.applyFilesPurge(content, 'journal', id))],
  [MESSAGE_REMOVE, followMessageRemoval],
  [CONVERSATION_REMOVE, own(followConversationRemoval)],
]);

/** What an operation is about; empty where it doesn't say. */
export function subjectOf({ content, contentType }: JournalEntry): { contact: string; messageId: string } {
  try {
    const { contact, message_id } = JSON.parse(content) as Record<string, unknown>;
    return { contact: textOrEmpty(contact), messageId: textOrEmpty(message_id) };
  } catch {
    timestampedLog('[journal] an operation can not be read:', contentType);
    return { contact: '', messageId: '' };
  }
}

async function followMessageRemoval(root: Nuvra, entry: JournalEntry, { account }: Replay): Promise<void> {
  const { contact, messageId } = subjectOf(entry);
  const remover = entry.sender.uri;
  const peer = root._isOwnAddress(remover) ? contact : remover;
  if (!messageId || root._isBlockedRemover(remover)) return;
  root._forgetPieces(messageId, remover);
  const id = await root._noteTakenBack(messageId, remover, peer);
  if (!(await root._allowRemoval(remover, id)) || !root._isSignedIn(account)) return;
  root.deleteFilesForMessage(id, peer);
  await root.deleteMessageSync(id, peer);
  if (root._isSignedIn(account)) await root._forgetInContacts([peer], new Set([id]));
}

/** The journal repeats removals: only one that is later than all before has anything to say. */
async function followConversationRemoval(
  root: Nuvra,
  entry: JournalEntry,
  { account, lastRemovals }: Replay,
): Promise<void> {
  const address = subjectOf(entry).contact.toLowerCase();
  // What came after it stays, also when the clock of the device that removed it was ahead.
  const time = Math.min(entry.timestamp.getTime(), Date.parse(entry.time));
  const known = Math.max(root._conversationRemoveFloor ?? Date.now(), root._removedUntil(lastRemovals, address));
  if (!address || !(time > known)) return;
  if (root._isSignedIn(account)) await root.removeConversation(address, time);
  await removedConversations.note(account, [address], time);
}
