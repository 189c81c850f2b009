import { rowDate } from '../messaging/messageRows';
import type { Row } from '../platform/database';

/** Which transfers of a conversation a dialog means. */
export interface TransferFilter {
  incoming: boolean;
  outgoing: boolean;
  /** Absent for any time. */
  period?: Date | null;
  /** "before": older than the period; anything else: newer. */
  periodType?: string;
}

export function within(row: Row, { incoming, outgoing, period, periodType }: TransferFilter): boolean {
  if (!(row['direction'] === 'incoming' ? incoming : outgoing)) return false;
  if (!period) return true;
  return periodType === 'before' ? rowDate(row) < period : rowDate(row) >= period;
}
