import { WAIT_FOR_NEXT_PIECE_MS } from '../messaging/incomingChunks';
import type { ChunkMarker } from '../messaging/textChunks';
import type { JournalEntry } from '../nuvrartc/types';

interface UnfinishedText {
  first: JournalEntry;
  last: JournalEntry;
  pieces: Set<number>;
}

/** Long texts of which the journal has brought only some pieces so far. */
export class UnfinishedTexts {
  private readonly texts = new Map<string, UnfinishedText>();

  note(entry: JournalEntry, { gid, idx, total }: ChunkMarker): void {
    const key = `${entry.sender.uri}|${gid}`;
    const { first, pieces } = this.texts.get(key) ?? { first: entry, pieces: new Set<number>() };
    pieces.add(idx);
    if (pieces.size === total) this.texts.delete(key);
    else this.texts.set(key, { first, last: entry, pieces });
  }

  /**
   * The last of these entries that need not come again. Pieces that still wait for others are only in memory, so the next
   * sync begins before them. Null: it begins where this one did.
   */
  lastBefore(entries: readonly JournalEntry[]): JournalEntry | null {
    const newest = entries.at(-1)!;
    const awaited = [...this.texts.values()].filter(
      ({ last }) => Date.parse(newest.time) - Date.parse(last.time) < WAIT_FOR_NEXT_PIECE_MS,
    );
    if (awaited.length === 0) return newest;
    const earliest = Math.min(...awaited.map(({ first }) => entries.indexOf(first)));
    return entries[earliest - 1] ?? null;
  }
}
