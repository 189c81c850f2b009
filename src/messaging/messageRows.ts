import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { Row, Value } from '../platform/database';

const REFUSED_FOR_ITSELF = /constraint failed|too big|datatype mismatch/i;

/** By column of `messages`; what is left out keeps its default. Column names come from the code, never from outside. */
export type NewMessageRow = Record<string, Value> & {
  account: string;
  msg_id: string;
  from_uri: string;
  to_uri: string;
};

/** Now, for a date that is missing or none. */
export function dateOrNow(value: Date | number | string | null | undefined): Date {
  const date = new Date(value ?? Number.NaN);
  return Number.isNaN(date.getTime()) ? new Date() : date;
}

/** JSON text of the date, as rows hold it, and the same instant in whole seconds. */
export function rowTimes(date: Date): { timestamp: string; unix_timestamp: number } {
  return { timestamp: JSON.stringify(date), unix_timestamp: Math.floor(date.getTime() / 1000) };
}

/** When the message was written: rows of one second differ only in their JSON text. */
export function rowDate({ timestamp, unix_timestamp }: Row): Date {
  const exact = new Date(String(timestamp).replaceAll('"', ''));
  return Number.isNaN(exact.getTime()) ? new Date(Number(unix_timestamp) * 1000) : exact;
}

export const messageRows = operations({
  /**
   * "known": there is such a row already, and it stays as it is. "refused": this row alone can't be stored, whenever it is
   * tried. "failed": the phone can store nothing now.
   */
  async _insertMessageRow(row: NewMessageRow): Promise<'stored' | 'known' | 'refused' | 'failed'> {
    const values = { ...row, from_uri: this._chatAddress(row.from_uri), to_uri: this._chatAddress(row.to_uri) };
    const columns = Object.keys(values);
    try {
      await this.ExecuteQuery(
        `insert into messages (${columns.join(', ')}) values (${columns.map(() => '?').join(', ')})`,
        Object.values(values),
      );
      return 'stored';
    } catch (error) {
      const { message } = error as Error;
      if (message.includes('UNIQUE constraint failed')) return 'known';
      timestampedLog(`[message] ${row.msg_id} was not stored:`, message);
      return REFUSED_FOR_ITSELF.test(message) ? 'refused' : 'failed';
    }
  },
});
