import type { Arguments, Results, WireJournalEntry, WireMessage, SentState } from '../../src/nuvrartc/wire';
import { Refused, type Requests } from '../connections/requests';
import { type Stamps, stampAt, timeOf } from '../store/Stamps';
import type { Store } from '../store/Store';

const PAGE_ENTRIES = 500;
/** Long messages make shorter pages: on a slow line, other answers have to come through between them. */
const PAGE_LENGTH = 256 * 1024;

/** The stretch of the journal that is still to come: after one stamp, up to another. */
interface Stretch {
  after: number;
  until: number;
}

interface Row {
  stamp: number;
  state: SentState;
  body: string;
}

export class Journal {
  constructor(
    private readonly store: Store,
    private readonly stamps: Stamps,
  ) {}

  readonly requests: Pick<Requests, 'account-sync-conversations'> = {
    'account-sync-conversations': (given) =>
      this.page(given.account, given.next === undefined ? this.begin(given) : stretchOf(given.next)),
  };

  /** Ends at what is there now: later messages reach a registered device by themselves. */
  private begin({ account, last_id, since }: Arguments['account-sync-conversations']): Stretch {
    const last = last_id === null ? null : this.stampOf(account, last_id);
    return { after: last ?? (since ? stampAt(since) - 1 : 0), until: this.stamps.next() };
  }

  private stampOf(account: string, id: string): number | null {
    // Senders choose the ids: of two equal ones the older is the safe place to go on from.
    const found = this.store.find<{ stamp: number | null }>(
      'select min(stamp) as stamp from journal where account = ? and stamp in (select stamp from messages where id = ?)',
      account,
      id,
    );
    return found?.stamp ?? null;
  }

  private page(account: string, { after, until }: Stretch): Results['account-sync-conversations'] {
    const entries: WireJournalEntry[] = [];
    let length = 0;
    let last = after;
    const rows = this.store.each<Row>(
      `select stamp, state, body from journal join messages using (stamp)
       where account = ? and stamp > ? and stamp <= ? and (expires is null or expires > ?) order by stamp`,
      account,
      after,
      until,
      Date.now(),
    );
    for (const row of rows) {
      length += row.body.length;
      if (entries.length === PAGE_ENTRIES || (entries.length > 0 && length > PAGE_LENGTH)) {
        return { entries, next: `${last}-${until}` };
      }
      entries.push(entryOf(row));
      last = row.stamp;
    }
    return { entries, next: null };
  }
}

const entryOf = ({ stamp, state, body }: Row): WireJournalEntry => ({
  ...(JSON.parse(body) as WireMessage),
  time: timeOf(stamp),
  state,
});

function stretchOf(next: string): Stretch {
  if (!/^\d{1,16}-\d{1,16}$/.test(next)) throw new Refused('400 No such page');
  const [after, until] = next.split('-').map(Number);
  return { after, until } as Stretch;
}
