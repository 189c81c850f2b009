import { exchangedWith } from '../contacts/conversationRows';
import { FILE } from '../foundation/contentTypes';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { isRecord, textOf } from '../foundation/outsideInput';
import type { Row, Value } from '../platform/database';

/** Ids that go into one statement. */
export const SQL_CHUNK = 500;
/** The action of a message that nobody has opened yet. */
export const ENCRYPTED = 'encrypted';

const categories = ['text', 'image', 'audio', 'video', 'other', 'call'] as const;
export type Category = (typeof categories)[number];

/** Which messages go. Times in milliseconds since 1970: the start belongs to the span, the end doesn't. */
export interface Criteria {
  /** Either this or the content type. */
  category: Category | null;
  /** In lower case. */
  contentType: string | null;
  action: string | null;
  contact: string;
  fromMs: number;
  untilMs: number;
}

export interface Payload {
  id: string;
  deviceId: string | null;
  /** Whether the files of deleted transfers go as well. */
  files: boolean;
  /** Whether what relates to deleted messages goes as well. */
  cascade: boolean;
  criteria: Criteria;
}

/** SQL text and its parameters, as `ExecuteQuery` takes them. */
export type Statement = [text: string, values: Value[]];

type Fields = Record<string, unknown>;

/** The request as a checked value, or why it can't be followed. */
export function parse(body: unknown): { payload: Payload } | { error: string } {
  let request: unknown = body;
  try {
    if (typeof body === 'string') request = JSON.parse(body);
  } catch {
    return { error: 'body is not JSON' };
  }
  if (!isRecord(request)) return { error: 'body is not an object' };
  const { bulk_delete_id, cascade, criteria, device_id, files } = request;
  if (!isRecord(criteria)) return { error: 'no criteria object' };
  const error = faultOf(criteria);
  if (error) return { error };
  return {
    payload: {
      id: textOf(bulk_delete_id) ?? '(no id)',
      deviceId: textOf(device_id),
      files: files !== false,
      cascade: cascade === true,
      criteria: {
        category: textOf(criteria['category']) as Category | null,
        contentType: textOf(criteria['content_type'])?.toLowerCase() ?? null,
        action: textOf(criteria['action']),
        contact: textOf(criteria['contact'])!,
        fromMs: timeOf(criteria['from']),
        untilMs: timeOf(criteria['until']),
      },
    },
  };
}

/** Whatever leaves the selection open is refused: the rest of a request must never stand for "everything". */
function faultOf({ action, category, contact, content_type, from, ids, until }: Fields): string | null {
  const isKnown = (categories as readonly unknown[]).includes(category);
  const faults: [boolean, string][] = [
    [isGiven(ids), 'selection by message ids is not supported, only criteria'],
    [isGiven(category) && isGiven(content_type), 'both category and content_type set'],
    [!isGiven(category) && !textOf(content_type), 'missing scope: no category or content_type'],
    [!textOf(contact), 'missing scope: no contact'],
    [isGiven(category) && !isKnown, `unknown category ${String(category)}`],
    [isGiven(action) && !isGiven(content_type), 'action without content_type'],
    [Number.isNaN(timeOf(until)), 'missing scope: no or bad until'],
    [Number.isNaN(timeOf(from)), 'missing scope: no or bad from'],
  ];
  return faults.find(([holds]) => holds)?.[1] ?? null;
}

const columns = `msg_id, content_type, category, related_action, related_msg_id, content, metadata, local_url,
  from_uri, to_uri, direction, timestamp, unix_timestamp`;
const AMONG = 'in (select value from json_each(?))';

/** Rows without a time of their own come along: `whyNot` looks at their text. */
export function buildSelect(account: string, criteria: Criteria, addresses: string[]): Statement {
  const { category, contact, contentType, fromMs, untilMs } = criteria;
  const exchanged = exchangedWith(account, addresses.length > 0 ? addresses : [contact]);
  const kind = category ? 'category = ?' : 'lower(content_type) = ?';
  return [
    `select ${columns} from messages where ${exchanged.text} and ${kind}
     and (ifnull(unix_timestamp, 0) = 0 or (unix_timestamp >= ? and unix_timestamp < ?))`,
    [...exchanged.values, category ?? contentType, Math.floor(fromMs / 1000), Math.floor(untilMs / 1000)],
  ];
}

export const buildRelatedSelect = (account: string, ids: string[]): Statement => [
  `select ${columns} from messages where account = ? and related_msg_id ${AMONG}`,
  [account, JSON.stringify(ids)],
];

export const buildDelete = (account: string, ids: string[]): Statement => [
  `delete from messages where account = ? and msg_id ${AMONG}`,
  [account, JSON.stringify(ids)],
];

export function chunks<Item>(list: readonly Item[], size = SQL_CHUNK): Item[][] {
  return Array.from({ length: Math.ceil(list.length / size) }, (_, index) =>
    list.slice(index * size, (index + 1) * size),
  );
}

export const rowPeer = ({ direction, from_uri, to_uri }: Row): string =>
  String((direction === 'incoming' ? from_uri : to_uri) ?? '');

/** What a row says about another message, if it does. */
export function rowAction({ content, related_action }: Row): string | null {
  if (related_action) return String(related_action);
  if (typeof content !== 'string') return null;
  return content.startsWith('-----BEGIN PGP') ? ENCRYPTED : textOf(recordIn(content)?.['action']);
}

/** The record of a row that stands for a file. */
export function fileTransferOf({ content_type, metadata }: Row): FileTransferMetadata | null {
  const record = content_type === FILE && typeof metadata === 'string' ? recordIn(metadata) : null;
  if (!isRecord(record?.['sender']) || !isRecord(record['receiver'])) return null;
  const isFile = ['transfer_id', 'filename', 'local_url', 'url'].some((field) => record[field]);
  return isFile ? (record as unknown as FileTransferMetadata) : null;
}

/** Why a selected row stays after all; null when it goes. */
export function whyNot(row: Row, { action, fromMs, untilMs }: Criteria): 'period' | 'action' | null {
  if (!(Number(row['unix_timestamp']) > 0)) {
    const time = timeOf(String(row['timestamp'] ?? '').replaceAll('"', ''));
    if (!(time >= fromMs && time < untilMs)) return 'period';
  }
  return action && rowAction(row) !== action ? 'action' : null;
}

/** For the log. */
export function describe({ action, category, contact, contentType, fromMs, untilMs }: Criteria): string {
  const kind = category ?? `${contentType}${action ? ` (${action})` : ''}`;
  return `${kind} with ${contact}, ${new Date(fromMs).toISOString()} to ${new Date(untilMs).toISOString()}`;
}

const isGiven = (value: unknown): boolean => value !== undefined && value !== null && value !== '';
const timeOf = (value: unknown): number => (typeof value === 'string' ? Date.parse(value) : Number.NaN);

function recordIn(text: string): Fields | null {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}
