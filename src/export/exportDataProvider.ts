import { chunkArray } from '../foundation/chunkArray';
import { FILE } from '../foundation/contentTypes';
import { parseChatMetadata } from '../foundation/chatMetadata';
import { APP_VERSION, DEVICE_NAME } from '../foundation/deviceTexts';
import { timestampedLog } from '../foundation/log';
import { isSealed } from '../foundation/messageBody';
import { textOrEmpty } from '../foundation/outsideInput';
import { ownFile } from '../foundation/ownFiles';
import { canonicalPeerUri } from '../messaging/peerAddresses';
import type { Row, Value } from '../platform/database';
import { phone } from '../platform/phone';
import { relPathFromLocalUrl } from './exportPlaces';

export const MESSAGE_CATEGORIES = ['text', 'links', 'location', 'image', 'audio', 'video', 'other'] as const;
export const FILE_CATEGORIES = ['image', 'audio', 'video', 'other'] as const;
type FileCategory = (typeof FILE_CATEGORIES)[number];
const EXPORT_READ_CHUNK_BYTES = 262_144;
const OPENED_AT_ONCE = 50;

/** Local days, as SQLite writes them: a period is the beginning of one. */
const DAY = `strftime('%Y-%m-%d', unix_timestamp, 'unixepoch', 'localtime')`;
/** The columns must hold these. */
const ORDER = 'unix_timestamp, timestamp, msg_id';
const LIVE = 'account = ? and (deleted is null or deleted = 0)';

export interface Selection {
  kind?: string | undefined;
  category?: string | undefined;
  /** "all", or a year, month or day. */
  period?: string | undefined;
  contact?: string | undefined;
}

export interface MessageItem {
  contact: string;
  day: string;
  unix_timestamp: Value;
  direction: Value;
  sender: Value;
  content: string;
  content_type: Value;
  category: Value;
  /** As it is stored. */
  row: Row;
}

export interface FileItem {
  id: string;
  transfer_id: string;
  contact: string;
  filename: string;
  filetype: string | null;
  filesize: number | null;
  file_present: boolean;
  local_url: string | null;
  rel_path: string | null;
  row: Row;
}

export interface FileReader {
  filename: string;
  size: number;
  chunks(): AsyncIterable<Uint8Array>;
}

interface Bytes {
  count: number;
  bytes: number;
}

export interface ExportSummary {
  device: { name: string; platform: string; app_version: string | null; useragent: string };
  account: string;
  generated_at: string;
  contacts: { total: number };
  messages: Record<string, number>;
  files: Record<string, Bytes>;
}

export interface Calendar {
  generated_at: string;
  index: Record<string, { day: string; count: number }[]>;
}

/** What the provider reads with. It never writes. */
export interface DataSource {
  query(text: string, values: Value[]): Promise<Row[]>;
  /** The text of a message that nobody has opened yet. */
  open(row: Row): Promise<string>;
}

const messageFragments: Record<string, string> = {
  text: `category = 'text'`,
  links: `category = 'text' and has_link = 1`,
  location: `category = 'location'`,
};
const contactColumns = `account, contact_id, uri, uris, name, organization, tags, email, participants, public_key,
  timestamp, direction, last_message, last_message_id, last_call_media, last_call_duration, last_call_timestamp,
  conference`;

const isFileCategory = (category: unknown): category is FileCategory =>
  FILE_CATEGORIES.includes(category as FileCategory);

/** The export's only window on the data of one account. */
export class ExportDataProvider {
  constructor(
    readonly accountId: string,
    private readonly userAgent: string,
    private readonly source: DataSource,
  ) {}

  /** The other party. Telephone numbers stand there without a domain, the user's own too. */
  _other({ from_uri, to_uri }: Row): string {
    return canonicalPeerUri(textOrEmpty(from_uri)) === canonicalPeerUri(this.accountId)
      ? textOrEmpty(to_uri)
      : textOrEmpty(from_uri);
  }

  async getSummary(): Promise<ExportSummary> {
    const [categories, links, contacts, files] = await Promise.all([
      this.query(`select category, count(*) as c from messages where ${LIVE} group by category`),
      this.query(`select count(*) as c from messages where ${LIVE} and category = 'text' and has_link = 1`),
      this.query(`select count(*) as c from contacts where account = ? and ifnull(deleted, 0) = 0`),
      this.query(`select category, metadata from messages where ${LIVE} and content_type = '${FILE}'`),
    ]);
    const messages: Record<string, number> = { total: 0 };
    for (const category of MESSAGE_CATEGORIES) messages[category] = 0;
    for (const { category, c } of categories) {
      const key = textOrEmpty(category) || 'other';
      messages[key] = (messages[key] ?? 0) + Number(c);
      messages['total']! += Number(c);
    }
    messages['links'] = Number(links[0]?.['c'] ?? 0);
    return {
      device: {
        name: DEVICE_NAME || phone.device.os,
        platform: phone.device.os,
        app_version: APP_VERSION || null,
        useragent: this.userAgent,
      },
      account: this.accountId,
      generated_at: new Date().toISOString(),
      contacts: { total: Number(contacts[0]?.['c'] ?? 0) },
      messages,
      files: fileTotals(files),
    };
  }

  async getCalendar({ contact }: Pick<Selection, 'contact'> = {}): Promise<Calendar> {
    const rows = await this.query(
      `select day_id, category, has_link, count(*) as c from
         (select ${DAY} as day_id, * from messages where ${LIVE} and category is not null ${this.withContact(contact)})
       group by day_id, category, has_link`,
      this.contactValues(contact),
    );
    const days = new Map<string, Map<string, number>>();
    const add = (key: string, day: string, count: number): void => {
      const ofKey = days.get(key) ?? new Map<string, number>();
      days.set(key, ofKey.set(day, (ofKey.get(day) ?? 0) + count));
    };
    for (const { day_id, category, has_link, c } of rows) {
      const day = textOrEmpty(day_id);
      if (!day) continue;
      for (const key of [
        textOrEmpty(category) || 'other',
        'all',
        ...(category === 'text' && has_link ? ['links'] : []),
      ])
        add(key, day, Number(c));
    }
    const newestFirst = (ofKey: Map<string, number>): { day: string; count: number }[] =>
      Array.from(ofKey, ([day, count]) => ({ day, count })).sort((one, other) => (one.day < other.day ? 1 : -1));
    return {
      generated_at: new Date().toISOString(),
      index: Object.fromEntries(Array.from(days, ([key, ofKey]) => [key, newestFirst(ofKey)])),
    };
  }

  /** Without people who were deleted for good: whoever imports them would bring them back. */
  getContacts(): Promise<Row[]> {
    return this.query(
      `select ${contactColumns} from contacts where account = ? and ifnull(deleted, 0) = 0 order by name collate nocase`,
    );
  }

  async getMessages(selection: Selection = {}): Promise<MessageItem[]> {
    const items: MessageItem[] = [];
    for (const some of chunkArray(await this.getRows(selection), OPENED_AT_ONCE))
      items.push(...(await Promise.all(some.map((row) => this.messageItem(row)))));
    return items;
  }

  /** As they are stored: what is sealed stays so. */
  getRows(selection: Selection = {}): Promise<Row[]> {
    return this.rowsOf(selection, '*');
  }

  async getFiles(selection: Selection = {}): Promise<FileItem[]> {
    const files: FileItem[] = [];
    for (const row of await this.rowsOf({ ...selection, kind: 'files' }, '*')) files.push(await this.fileItem(row));
    return files;
  }

  async getContactCounts({
    kind = 'messages',
    category = 'all',
    period = 'all',
  }: Selection = {}): Promise<{ contact: string; count: number }[]> {
    const { from, values } = this.chosen({ kind, category, period }, 'from_uri, to_uri');
    const pairs = await this.query(`select from_uri, to_uri, count(*) as c ${from} group by from_uri, to_uri`, values);
    const counts = new Map<string, number>();
    let rows = 0;
    for (const pair of pairs) {
      const contact = this._other(pair);
      rows += Number(pair['c']);
      if (contact) counts.set(contact, (counts.get(contact) ?? 0) + Number(pair['c']));
    }
    timestampedLog('[export] contacts-counts', kind, category, period, '· rows', rows, '· contacts', counts.size);
    return Array.from(counts, ([contact, count]) => ({ contact, count })).sort((one, other) => other.count - one.count);
  }

  async getIds(selection: Selection = {}): Promise<string[]> {
    if (selection.kind === 'contacts')
      return (await this.getContacts()).map(({ uri }) => textOrEmpty(uri)).filter(Boolean);
    return (await this.rowsOf(selection, ORDER)).map(({ msg_id }) => textOrEmpty(msg_id));
  }

  async getIdIndex({
    kind,
    category,
    contact,
  }: Selection = {}): Promise<{ id: string; day: string; contact: string }[]> {
    if (kind === 'contacts') return [];
    const rows = await this.rowsOf({ kind, category, contact }, `from_uri, to_uri, ${ORDER}`);
    return rows.map((row) => ({
      id: textOrEmpty(row['msg_id']),
      day: textOrEmpty(row['day_id']),
      contact: this._other(row),
    }));
  }

  async getRow(id: string): Promise<Row | null> {
    const [row] = await this.query('select * from messages where account = ? and msg_id = ? limit 1', [id]);
    return row ?? null;
  }

  async openFile(id: string): Promise<FileReader | null> {
    const row = await this.getRow(id);
    if (row?.['content_type'] !== FILE) return null;
    const metadata = parseChatMetadata(textOrEmpty(row['metadata']));
    const path = this.ownPath(metadata?.local_url || textOrEmpty(row['local_url']));
    const stat = path && (await phone.files.stat(path).catch(() => null));
    if (!path || !stat) return null;
    const { size } = stat;
    return {
      filename: metadata?.filename || path.split('/').at(-1)!,
      size,
      async *chunks() {
        for (let offset = 0; offset < size; ) {
          const bytes = await phone.files.readBytes(path, Math.min(EXPORT_READ_CHUNK_BYTES, size - offset), offset);
          if (!bytes.length) return;
          offset += bytes.length;
          yield bytes;
        }
      },
    };
  }

  private async messageItem(row: Row): Promise<MessageItem> {
    const { unix_timestamp = null, direction = null, sender = null, content_type = null, category = null } = row;
    return {
      contact: this._other(row),
      day: textOrEmpty(row['day_id']),
      unix_timestamp,
      direction,
      sender,
      content: isSealed(row) ? await this.source.open(row) : String(row['content'] ?? ''),
      content_type,
      category,
      row,
    };
  }

  private async fileItem(row: Row): Promise<FileItem> {
    const metadata = parseChatMetadata(textOrEmpty(row['metadata'])) ?? {};
    const localUrl = metadata.local_url || textOrEmpty(row['local_url']) || null;
    const path = localUrl && this.ownPath(localUrl);
    const stat = path ? await phone.files.stat(path).catch(() => null) : null;
    return {
      id: textOrEmpty(row['msg_id']),
      transfer_id: metadata.transfer_id || textOrEmpty(row['related_msg_id']) || textOrEmpty(row['msg_id']),
      contact: this._other(row),
      filename: metadata.filename || localUrl?.split('/').at(-1) || 'file',
      filetype: metadata.filetype ?? null,
      // The recorded size is often that of the sealed copy on the server.
      filesize: stat ? stat.size : Number(metadata.filesize) || null,
      file_present: stat !== null,
      local_url: localUrl,
      rel_path: localUrl && relPathFromLocalUrl(localUrl, this.accountId),
      row,
    };
  }

  private ownPath(localUrl: string): string | null {
    return relPathFromLocalUrl(localUrl, this.accountId) && ownFile(localUrl);
  }

  /** As their chat shows them, each with its day. */
  private rowsOf(selection: Selection, columns: string): Promise<Row[]> {
    const { from, values } = this.chosen(selection, columns);
    return this.query(`select * ${from} order by ${ORDER}`, values);
  }

  private chosen(
    { kind, category = 'all', period = 'all', contact }: Selection,
    columns: string,
  ): { from: string; values: string[] } {
    const fragment =
      kind === 'files'
        ? `content_type = '${FILE}' and category ${isFileCategory(category) ? `= '${category}'` : `in ('image','audio','video','other')`}`
        : (Object.hasOwn(messageFragments, category) && messageFragments[category]) ||
          `category in ('text','location')`;
    const isWhole = !period || period === 'all';
    return {
      from: `from (
         select ${columns}, ${DAY} as day_id from messages where ${LIVE} and ${fragment} ${this.withContact(contact)})
       ${isWhole ? '' : 'where day_id like ?'}`,
      values: [...this.contactValues(contact), ...(isWhole ? [] : [`${period}%`])],
    };
  }

  private withContact(contact: string | undefined): string {
    return contact ? 'and ((from_uri = ? and to_uri = ?) or (from_uri = ? and to_uri = ?))' : '';
  }

  private contactValues(contact: string | undefined): string[] {
    const own = canonicalPeerUri(this.accountId);
    return contact ? [own, contact, contact, own] : [];
  }

  private query(text: string, values: Value[] = []): Promise<Row[]> {
    return this.source.query(text, [this.accountId, ...values]);
  }
}

function fileTotals(rows: readonly Row[]): Record<string, Bytes> {
  const totals: Record<string, Bytes> = { total: { count: 0, bytes: 0 } };
  for (const category of FILE_CATEGORIES) totals[category] = { count: 0, bytes: 0 };
  for (const { category, metadata } of rows) {
    const bytes = Number(parseChatMetadata(textOrEmpty(metadata))?.filesize) || 0;
    for (const total of [totals['total']!, totals[isFileCategory(category) ? category : 'other']!]) {
      total.count += 1;
      total.bytes += bytes;
    }
  }
  return totals;
}
