/** Many contacts deleted in a short time: perhaps more than anybody meant to. */
export interface DeletionBurst {
  /** Milliseconds since 1970, as `last`. */
  first: number;
  last: number;
  count: number;
  /** Of the first ones. */
  uris: string[];
  reasons: Map<string, number>;
}

/** A burst is over after this long without another deletion. */
export const QUIET_MS = 15_000;
const WORTH_A_SUMMARY = 5;
const KEPT_ADDRESSES = 250;
const SHOWN_ADDRESSES = 12;

/** The burst that this deletion belongs to: the open one, or a new one. */
export function withDeletion(open: DeletionBurst | null, uri: string, reason: string, now: number): DeletionBurst {
  const fresh: DeletionBurst = { first: now, last: now, count: 0, uris: [], reasons: new Map() };
  const burst = open && now - open.last <= QUIET_MS ? open : fresh;
  burst.last = now;
  burst.count += 1;
  burst.reasons.set(reason, (burst.reasons.get(reason) ?? 0) + 1);
  if (burst.uris.length < KEPT_ADDRESSES) burst.uris.push(uri || '?');
  return burst;
}

/** Null for a burst that is too small to speak of. */
export function burstSummary({ count, first, last, reasons, uris }: DeletionBurst): string | null {
  if (count < WORTH_A_SUMMARY) return null;
  const more = uris.length - SHOWN_ADDRESSES;
  return [
    `*** BULK CONTACT DELETE — ${count} contact(s) in ${((last - first) / 1000).toFixed(1)}s`,
    `reasons: ${[...reasons].map(([reason, times]) => `${reason}=${times}`).join(' ')}`,
    `first=${new Date(first).toISOString()} last=${new Date(last).toISOString()}`,
    `uris: ${uris.slice(0, SHOWN_ADDRESSES).join(', ')}${more > 0 ? ` …(+${more} more)` : ''}`,
  ].join(' | ');
}
