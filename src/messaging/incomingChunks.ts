import { operations } from '../core/operations';
import type { JournalEntry, Message } from '../nuvrartc/types';
import type { ChunkMarker } from './textChunks';

/** A text whose pieces still arrive. */
export interface IncomingText {
  /** By index: how many there should be is only the sender's word. */
  parts: Map<number, string>;
  total: number;
  /** Stands for the whole text: the message of the first piece, or until that comes of any. */
  canonical: Message | JournalEntry;
  stopWaiting(): void;
}

const WAIT_FOR_NEXT_PIECE_MS = 30_000;

function joined({ parts }: IncomingText): string {
  return [...parts]
    .sort(([one], [other]) => one - other)
    .map(([, body]) => body)
    .join('');
}

export const incomingChunks = operations({
  /** Hands the joined text on once all pieces are here, or with gaps when no more come. */
  _bufferChunk<Received extends Message | JournalEntry>(
    road: '_chunkBuffers' | '_journalChunkBuffers',
    message: Received,
    { gid, idx, total, body }: ChunkMarker,
    deliver: (canonical: Received, text: string) => void,
  ): void {
    const texts = this[road];
    const key = `${message.sender?.uri || '?'}|${gid}`;
    const known = texts.get(key);
    known?.stopWaiting();
    const text: IncomingText = known ?? { parts: new Map(), total, canonical: message, stopWaiting: () => undefined };
    if (idx < text.total && !text.parts.has(idx)) text.parts.set(idx, body);
    if (idx === 0) text.canonical = message;
    if (message.dispositionNotification.length > 0) void this.sendDispositionNotification(message, 'delivered', false);

    const finish = (): void => {
      texts.delete(key);
      deliver(text.canonical as Received, joined(text));
    };
    if (text.parts.size === text.total) return finish();
    texts.set(key, text);
    text.stopWaiting = this._session.after(WAIT_FOR_NEXT_PIECE_MS, finish); // another account must not get it
  },
});
