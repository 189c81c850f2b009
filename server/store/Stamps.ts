import type { Store } from './Store';

/**
 * Numbers that only grow, also when the clock is set back: microseconds since 1970, one apart at least. They number the
 * messages, so that order, time and place in the journal are one thing.
 */
export class Stamps {
  constructor(private last: number) {}

  next(): number {
    this.last = Math.max(this.last + 1, Date.now() * 1000);
    return this.last;
  }
}

/** Goes on where the last run ended, whatever the clock says now. */
export function loadStamps(store: Store): Stamps {
  const found = store.find<{ last: number }>(
    `select max(
       (select coalesce(max(stamp), 0) from messages),
       (select coalesce(max(reported), 0) from messages where reported is not null),
       (select coalesce(max(heard), 0) from devices),
       (select coalesce(max(first), 0) from books),
       (select coalesce(max(version), 0) from book),
       (select coalesce(max(version), 0) from pictures)
     ) as last`,
  );
  return new Stamps(found?.last ?? 0);
}

export const stampAt = (time: string): number => Date.parse(time) * 1000;
export const timeOf = (stamp: number): string => new Date(Math.floor(stamp / 1000)).toISOString();
