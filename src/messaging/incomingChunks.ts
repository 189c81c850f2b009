import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isText } from '../foundation/contentTypes';
import type { JournalEntry, Message } from '../nuvrartc/types';
import { type ChunkMarker, parseChunkMarker } from './textChunks';

/** A text whose pieces still arrive. */
export interface IncomingText {
  /** By index: how many there should be is only the sender's word. */
  parts: Map<number, string>;
  total: number;
  ids: Set<string>;
  /** Its id and time are those of the whole text: the first piece, or until that comes any. */
  first: Message | JournalEntry;
  /** The message that shows it already, with gaps. */
  shownAs: string | null;
  stopWaiting(): void;
}

/** In `related_action` of a text that is stored with gaps: the whole one takes its place. */
export const PARTIAL = 'partial';
/** What still comes completes so many texts: nobody may fill the memory with beginnings. */
const MOST_WITH_GAPS = 50;
export const WAIT_FOR_NEXT_PIECE_MS = 30_000;

/** Null for what travels whole. `opened`: the readable body, when it isn't the one that came. */
export const pieceIn = ({ content, contentType }: Message | JournalEntry, opened: string | null): ChunkMarker | null =>
  isText(contentType) ? parseChunkMarker(opened ?? content) : null;

function joined({ parts }: IncomingText): string {
  return [...parts]
    .sort(([one], [other]) => one - other)
    .map(([, body]) => body)
    .join('');
}

export const incomingChunks = operations({
  /**
   * Hands the joined text on once all pieces are here, and before that with gaps when no more come. Whoever connects while a text is
   * being sent gets its beginning from the journal and the rest live: both bring their pieces here.
   */
  _bufferChunk<Received extends Message | JournalEntry>(
    message: Received,
    { gid, idx, total, body }: ChunkMarker,
    deliver: (whole: Received, text: string) => void,
  ): void {
    const texts = this._chunkBuffers;
    const key = `${message.sender?.uri || '?'}|${gid}`;
    const known = texts.get(key);
    known?.stopWaiting();
    const text: IncomingText = known ?? {
      parts: new Map(),
      total,
      ids: new Set(),
      first: message,
      shownAs: null,
      stopWaiting: () => undefined,
    };
    text.ids.add(message.id);
    if (idx < text.total && !text.parts.has(idx)) text.parts.set(idx, body);
    if (idx === 0) text.first = message;
    if (message.dispositionNotification.length > 0) void this.sendDispositionNotification(message, 'delivered', false);

    const finish = (): void => {
      const { first, parts, shownAs } = text;
      const isWhole = parts.size === text.total;
      if (isWhole) texts.delete(key);
      if (isWhole) this._textsWithGaps.delete(first.id);
      else this._textsWithGaps.add(first.id);
      if (shownAs && shownAs !== first.id)
        void this._deleteForPeer(shownAs, message.sender.uri, 'its beginning has come');
      text.shownAs = first.id;
      deliver({ ...message, id: first.id, timestamp: first.timestamp }, joined(text));
    };
    if (text.parts.size === text.total) return finish();
    texts.set(key, text);
    forgetOldestGaps(this);
    const wait = (): void => {
      // Another account must not get it. Without a connection, no piece can come.
      text.stopWaiting = this._session.after(WAIT_FOR_NEXT_PIECE_MS, () => (this._isInStep() ? finish() : wait()));
    };
    wait();
  },

  /** For the row of a text. */
  _gapsIn(id: string): typeof PARTIAL | null {
    return this._textsWithGaps.has(id) ? PARTIAL : null;
  },

  /** The text was removed before all of it was here: by who wrote it, or by the user. */
  _forgetPieces(id: string, remover: string): void {
    for (const [key, { first, ids, stopWaiting }] of this._chunkBuffers) {
      if (!ids.has(id) || !(this._isOwnAddress(remover) || isSameAddress(first.sender.uri, remover))) continue;
      stopWaiting();
      this._chunkBuffers.delete(key);
    }
  },
});

function forgetOldestGaps(root: Nuvra): void {
  const shown = [...root._chunkBuffers].filter(([, { shownAs }]) => shownAs !== null);
  for (const [key] of shown.slice(0, -MOST_WITH_GAPS)) root._chunkBuffers.delete(key);
}
