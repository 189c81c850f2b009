import { useCallback, useEffect, useState } from 'react';
import { phone } from '../../platform/phone';

/** By file. Asked for once: a row that scrolls back into view has its picture at once. */
const known = new Map<string, string>();

/** Whoever scrolls fast passes hundreds of pictures. Those that have gone by the time of their turn aren't asked for. */
const AT_ONCE = 6;
const waiting: (() => Promise<void>)[] = [];
let asking = 0;

function inTurn(ask: () => Promise<void>): void {
  waiting.push(ask);
  if (asking < AT_ONCE) void askNext();
}

async function askNext(): Promise<void> {
  asking += 1;
  for (let ask = waiting.shift(); ask; ask = waiting.shift()) await ask();
  asking -= 1;
}

const isUrl = (source: string): boolean => /^(https?|data|blob|content):/i.test(source);

interface Attempt {
  source: string | null;
  url: string | null;
  isMissing: boolean;
  /** The address that was remembered belonged to a file that has been replaced. */
  isSecond: boolean;
}

const firstAttempt = (source: string | null): Attempt => ({
  source,
  url: source === null || isUrl(source) ? source : (known.get(source) ?? null),
  isMissing: false,
  isSecond: false,
});

export interface FileView {
  /** Null until it is known. */
  url: string | null;
  /** There is nothing to show. */
  isMissing: boolean;
  /** For the view that could not load it: asks once more, since an address dies when its file is replaced. */
  failed(): void;
}

/** The address under which a view can load a file, given its path, its address, or the content itself as a link. */
export function useFileUrl(source: string | null): FileView {
  const [last, setAttempt] = useState(() => firstAttempt(source));
  const attempt = last.source === source ? last : firstAttempt(source);
  if (attempt !== last) setAttempt(attempt);
  const { isMissing, url } = attempt;
  useEffect(() => {
    if (source === null || url || isMissing) return;
    let isWanted = true;
    const answered = (news: Partial<Attempt>): void => {
      if (isWanted) setAttempt((now) => (now.source === source ? { ...now, ...news } : now));
    };
    inTurn(async () => {
      if (!isWanted) return;
      const found = await phone.files.viewUrl(source).catch(() => null);
      if (found === null) return answered({ isMissing: true });
      known.set(source, found);
      answered({ url: found });
    });
    return () => void (isWanted = false);
  }, [source, url, isMissing]);
  const failed = useCallback(() => {
    if (source === null) return;
    known.delete(source);
    setAttempt((now) => {
      if (now.source !== source) return now;
      const isOver = now.isSecond || isUrl(source);
      return isOver ? { ...now, isMissing: true } : { ...now, url: null, isSecond: true };
    });
  }, [source]);
  return { url, isMissing, failed };
}
