import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { chunkArray } from '../foundation/chunkArray';
import { FILE, isText, LOCATION } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { PARTIAL, pieceIn } from '../messaging/incomingChunks';
import { isToOpen } from '../messaging/openBodies';
import { CHUNK_THRESHOLD_BYTES } from '../messaging/textChunks';
import type { JournalEntry } from '../nuvrartc/types';
import { DECRYPTED_AT_ONCE } from '../messaging/conversation/decryptStored';
import type { Replay } from './journalReplay';

export interface JournalMessage {
  /** For a long text that of its first piece. */
  entry: JournalEntry;
  /** The readable body, when it isn't the one that came. */
  text: string | null;
  isOwn: boolean;
}

/** Makes messages of journal entries, as far as this phone lacks them. */
export const journalMessages = operations({
  /** By the entry that completes each: long texts come in pieces. */
  async _readJournalMessages(replay: Replay, entries: JournalEntry[]): Promise<Map<JournalEntry, JournalMessage>> {
    const lacking = entries.filter((entry) => isWorthReading(this, replay, entry));
    const opened = await openEntries(this, lacking);
    const messages = new Map<JournalEntry, JournalMessage>();
    let isOver = false;
    for (const entry of lacking) {
      const isOwn = this._isOwnAddress(entry.sender.uri);
      const take = (whole: JournalEntry, text: string | null): void => {
        const message = { entry: whole, text, isOwn };
        if (isOver) void storeLateText(this, replay, message);
        else if (isLacking(this, replay, whole)) messages.set(entry, message);
      };
      const text = opened.get(entry) ?? null;
      const piece = pieceIn(entry, text);
      if (piece) {
        replay.unfinished.note(entry, piece);
        this._bufferChunk(entry, piece, take);
      } else take(entry, text);
    }
    isOver = true;
    return messages;
  },

  /** Others may have used the ids of these for something else. What the user's devices tell each other keeps its own. */
  async _withIdsHere(entries: JournalEntry[]): Promise<JournalEntry[]> {
    const messages = entries.flatMap((entry) => {
      const { contentType, receiver, sender } = entry;
      const peer = this._isOwnAddress(sender.uri) ? receiver : sender.uri;
      const isExchanged = contentType !== LOCATION && !this._isOwnAddress(peer) && this._isKept(entry);
      return isExchanged ? [{ id: entry.id, peer, entry }] : [];
    });
    const ids = await this._idsHere(messages);
    const renamed = new Map(messages.map(({ entry }, index) => [entry, ids[index]!]));
    return entries.map((entry) => {
      const id = renamed.get(entry) ?? entry.id;
      return id === entry.id ? entry : { ...entry, id };
    });
  },

  /** How much is stored of each, in bytes; nothing of a text with gaps, which the whole one replaces. */
  async _lookUpStored({ account, stored }: Replay, entries: JournalEntry[]): Promise<void> {
    const result = await this.ExecuteQuery(
      `select msg_id, iif(related_action is '${PARTIAL}', 0, length(cast(ifnull(content, '') as blob))) as size
       from messages where account = ? and msg_id in (select value from json_each(?))`,
      [account, JSON.stringify(entries.map(({ id }) => id))],
    );
    for (const { msg_id, size } of rowsOf(result)) stored.set(String(msg_id), Number(size));
  },
});

/** Some of its pieces never came. */
async function storeLateText(root: Nuvra, replay: Replay, message: JournalMessage): Promise<void> {
  const news = new Map<string, boolean>();
  await root._takeJournalMessages({ ...replay, news }, [message]);
  await root._showNews(news);
}

function isLacking(root: Nuvra, { isRenewing, stored }: Replay, entry: JournalEntry): boolean {
  return !stored.get(entry.id) || isOwnFile(root, entry) || (isRenewing && isText(entry.contentType));
}

/** Rows without a text are filled, the server's copy of an own file is merged, and pieces of a long text need the first. */
function isWorthReading(root: Nuvra, replay: Replay, entry: JournalEntry): boolean {
  const size = replay.stored.get(entry.id) ?? 0;
  // Cleaned HTML may have been longer.
  const isLong = entry.contentType === 'text/html' || (isText(entry.contentType) && size > CHUNK_THRESHOLD_BYTES);
  return isLong || isLacking(root, replay, entry);
}

function isOwnFile(root: Nuvra, { contentType, sender }: JournalEntry): boolean {
  return contentType === FILE && root._isOwnAddress(sender.uri);
}

/** Without a key, or with another one, they are kept sealed. */
async function openEntries(root: Nuvra, entries: JournalEntry[]): Promise<Map<JournalEntry, string>> {
  const texts = new Map<JournalEntry, string>();
  const { accountId, keys } = root.state;
  if (!keys?.private) return texts;
  const open = async (entry: JournalEntry): Promise<void> => {
    try {
      texts.set(entry, await root._openText(entry.content, accountId, keys.private));
    } catch (error) {
      timestampedLog('[journal]', entry.id, 'stays closed:', (error as Error).message);
    }
  };
  for (const some of chunkArray(entries.filter(isToOpen), DECRYPTED_AT_ONCE)) await Promise.all(some.map(open));
  return texts;
}
