import type { Contact } from '../contacts/contact';
import { parseChatMetadata } from '../foundation/chatMetadata';
import { FILE, LOCATION } from '../foundation/contentTypes';
import type { Row } from '../platform/database';

/** What goes of a conversation's history. */
export interface HistoryFilter {
  /** All of this contact's addresses are meant, not only the given one. */
  selectedContact?: Contact | null;
  /** Everything that this phone holds. */
  wipe?: boolean;
  /** The contact goes to the Deleted folder, with its messages. */
  deleteContact?: boolean;
  incoming?: boolean;
  outgoing?: boolean;
  /** Absent for any time. */
  period?: Date | null;
  /** "before": what is older than the period; anything else: what is newer. */
  periodType?: string;
}

export const isWholeHistory = ({ deleteContact, incoming, outgoing, period }: HistoryFilter): boolean =>
  !!deleteContact || (!!incoming && !!outgoing && !period);

/** A file that is on the phone stays: it has a dialog of its own. */
export function isInFilter(row: Row, { incoming, outgoing, period, periodType }: HistoryFilter): boolean {
  const date = writtenAt(row);
  const isOnPhone = row['content_type'] === FILE && !!parseChatMetadata(String(row['metadata']))?.local_url;
  if (!date || isOnPhone) return false;
  if (!(row['direction'] === 'incoming' ? incoming : outgoing)) return false;
  if (!period) return true;
  return periodType === 'before' ? date <= period : date >= period;
}

/** A position goes with the share that it is a step of. Peers choose the id of that: it may name something else. */
export function deletedWith({ content_type, msg_id, related_msg_id }: Row, places: ReadonlySet<unknown>): string {
  return String(content_type === LOCATION && places.has(related_msg_id) ? related_msg_id : msg_id);
}

function writtenAt({ timestamp }: Row): Date | null {
  try {
    const date = new Date(JSON.parse(String(timestamp)) as string);
    return Number.isNaN(date.getTime()) ? null : date;
  } catch {
    return null;
  }
}

export function noticeOf(deleted: number, left: number): string | null {
  if (left === 0) return null;
  return deleted > 0
    ? `${deleted} messages removed, ${left} left on device`
    : `No messages removed, ${left} left on device`;
}
