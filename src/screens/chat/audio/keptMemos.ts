import type { SpectrumRecord } from '../../../foundation/spectrumRecord';
import { phone } from '../../../platform/phone';
import type { Subscription } from '../../../platform/subscription';

/** A recorded voice memo. */
export interface VoiceMemo {
  /** Alone in its folder. */
  path: string;
  peaks: number[];
  spectrum: SpectrumRecord | null;
  /** Seconds; 0 until it is known. */
  duration: number;
}

/** Other devices know a voice message by this name. */
const NAME = 'nuvra-audio-recording.m4a';

const root = (): string => `${phone.files.caches}/voice-memos`;
const folderOf = (path: string): string => path.slice(0, path.lastIndexOf('/'));

/** A new place for each: the next one doesn't replace it. */
export async function placeForMemo(): Promise<string> {
  const folder = `${root()}/${phone.crypto.uuid()}`;
  await phone.files.makeFolder(folder);
  return `${folder}/${NAME}`;
}

export const removeMemo = (path: string): void =>
  void phone.files
    .remove(folderOf(path))
    .catch((error: Error) => console.log('[recorder] the memo was not removed:', error.message));

/** Memos that the user has left. Each waits in its chat until it is sent or deleted, or its account leaves. */
export class KeptMemos {
  private readonly memos = new Map<string, VoiceMemo>();
  private readonly watchers = new Set<() => void>();
  private isOver = false;

  of(address: string): VoiceMemo | null {
    return this.memos.get(address) ?? null;
  }

  has(memo: VoiceMemo): boolean {
    return [...this.memos.values()].includes(memo);
  }

  keep(address: string, memo: VoiceMemo): void {
    if (this.isOver) return removeMemo(memo.path);
    const former = this.memos.get(address);
    if (former && former !== memo) removeMemo(former.path);
    this.memos.set(address, memo);
    for (const tell of Array.from(this.watchers)) tell();
  }

  /** It was sent, or deleted. */
  forget(memo: VoiceMemo): void {
    for (const [address, kept] of this.memos) if (kept === memo) this.memos.delete(address);
    removeMemo(memo.path);
  }

  /** Called when another one waits: a recording may still be ending while its chat is open again. */
  watch(tell: () => void): Subscription {
    this.watchers.add(tell);
    return { remove: () => void this.watchers.delete(tell) };
  }

  end(): void {
    this.isOver = true;
    for (const { path } of this.memos.values()) removeMemo(path);
    this.memos.clear();
  }
}
