import { isSameAddress } from '../../contacts/conversationRows';
import type { Condition } from '../../contacts/conversationRows';
import { FILE, LOCATION } from '../../foundation/contentTypes';
import { IS_NO_TRACK_STEP } from '../../foundation/tables/messages';
import { locationBeginnings } from '../../location/locationRecords';
import { canonicalPeerUri } from '../peerAddresses';

export interface Conversation {
  account: string;
  /** All addresses of the other side. */
  addresses: readonly string[];
}

export interface ConversationFilter {
  /** As stored with each message; "links" for texts with a link. */
  category?: string | null;
  pinned?: boolean;
  /** Both ends are included. A number counts seconds. */
  dateFrom?: Date | number | null;
  dateTo?: Date | number | null;
}

/** Of a share only the beginning. */
const placeBubbles = [...locationBeginnings].map((action) => `'${String(action)}'`).join();
/** What is drawn as a bubble of its own. */
export const BUBBLES = `${IS_NO_TRACK_STEP} and (content_type in ('text/plain', 'text/html', '${FILE}')
  or content_type like 'image/%' or (content_type = '${LOCATION}' and related_action in (${placeBubbles})))`;
export const VISIBLE = 'ifnull(deleted, 0) = 0';

export const isFiltered = ({ category, dateFrom, dateTo, pinned }: ConversationFilter): boolean =>
  Boolean(category || pinned || dateFrom || dateTo);

/** Rows that the filter lets through. */
export function matching({ category, dateFrom, dateTo, pinned }: ConversationFilter): Condition {
  const conditions: Condition[] = [];
  if (category === 'links') conditions.push({ text: `category = 'text' and has_link = 1`, values: [] });
  else if (category) conditions.push({ text: 'category = ?', values: [category] });
  if (pinned) conditions.push({ text: 'pinned = 1', values: [] });
  if (dateFrom) conditions.push({ text: 'unix_timestamp >= ?', values: [secondsOf(dateFrom)] });
  if (dateTo) conditions.push({ text: 'unix_timestamp <= ?', values: [secondsOf(dateTo)] });
  return {
    text: [VISIBLE, ...conditions.map(({ text }) => text)].join(' and '),
    values: conditions.flatMap(({ values }) => values),
  };
}

const secondsOf = (date: Date | number): number =>
  typeof date === 'number' ? date : Math.floor(date.getTime() / 1000);

/** The conversation's rows, in no order. Each direction with each address is a stretch of the index for itself. */
export function rowsBetween(conversation: Conversation, columns: string, where: Condition): Condition {
  return eachPair(conversation, where, (rows) => `select ${columns} ${rows}`);
}

/**
 * The conversation's newest rows, newest first, without looking at the others. The columns must hold those of the order,
 * which is the one in which messages are shown: else one would be missing at the edge of a page.
 */
export function newestBetween(conversation: Conversation, columns: string, where: Condition, limit: number): Condition {
  const newest = `order by unix_timestamp desc, timestamp desc, msg_id desc limit ${limit}`;
  const { text, values } = eachPair(
    conversation,
    where,
    (rows) => `select * from (select ${columns} ${rows} ${newest})`,
  );
  return { text: `${text} ${newest}`, values };
}

function eachPair({ account, addresses }: Conversation, where: Condition, select: (rows: string) => string): Condition {
  const own = canonicalPeerUri(account);
  const peers = [...new Set(addresses.map(canonicalPeerUri))];
  const pairs = peers.flatMap((peer) =>
    isSameAddress(peer, own)
      ? [[own, own]]
      : [
          [peer, own],
          [own, peer],
        ],
  );
  const rows = `from messages where account = ? and from_uri = ? and to_uri = ? and ${where.text}`;
  return {
    text: pairs.map(() => select(rows)).join(' union all '),
    values: pairs.flatMap((pair) => [account, ...pair, ...where.values]),
  };
}
