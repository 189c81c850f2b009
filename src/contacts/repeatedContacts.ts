import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import type { Row } from '../platform/database';
import { withoutIds } from './contactLists';
import { isTombstone } from './contactRow';

/** The contact that the user sees stays, then the one that the server knows, then the latest. */
const ranks: ((row: Row) => number)[] = [
  (row) => (isTombstone(row) ? 2 : row['deleted_timestamp'] || row['storage_purged'] ? 1 : 0),
  (row) => (row['remote_id'] ? 0 : 1),
  (row) => -Number(row['timestamp'] ?? 0),
];

/** Ids of the rows that repeat another one's address. */
export function repeatedRows(rows: readonly Row[]): string[] {
  const sorted = rows.toSorted((one, other) => {
    const rank = ranks.find((rankOf) => rankOf(one) !== rankOf(other));
    return rank ? rank(one) - rank(other) : 0;
  });
  const kept = new Set<string>();
  return sorted.flatMap((row) => {
    const address = String(row['uri']).toLowerCase();
    if (kept.has(address)) return String(row['contact_id']);
    kept.add(address);
    return [];
  });
}

export const repeatedContacts = operations({
  async dedupeContactsByUri(): Promise<void> {
    const { accountId } = this.state;
    if (!accountId) return;
    try {
      const query = `select contact_id, uri, remote_id, timestamp, deleted, deleted_timestamp, storage_purged
        from contacts where account = ?1 and uri collate nocase in (
          select uri from contacts where account = ?1 and uri != '' group by uri collate nocase having count(*) > 1
        ) order by rowid`;
      const ids = repeatedRows(rowsOf(await this.ExecuteQuery(query, [accountId])));
      if (ids.length === 0) return;
      timestampedLog('[contacts] rows that repeat an address:', ids.length);
      await this.ExecuteQuery(
        'delete from contacts where account = ? and contact_id in (select value from json_each(?))',
        [accountId, JSON.stringify(ids)],
      );
      this.setState(({ allContacts }) => ({ allContacts: withoutIds(allContacts, ...ids) }));
    } catch (error) {
      timestampedLog('[contacts] repeated rows stay:', error);
    }
  },
});
