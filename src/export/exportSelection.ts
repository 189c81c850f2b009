import type { Row } from '../platform/database';
import type { ExportDataProvider, FileItem, MessageItem, Selection } from './exportDataProvider';
import { type ExportRequest, toBytes } from './exportMessages';
import { safeSeg, sidecarName } from './exportPlaces';
import { renderChatHtml, renderChatTxt } from './transcripts';
import type { ZipEntry } from './zip';

const ROOT = 'TesmoArchive';
export type Kind = 'contacts' | 'files' | (string & {});

export type ExportItem =
  | { type: 'contacts_json'; count: number; url: string }
  | {
      type: 'file';
      id: string;
      transfer_id: string;
      contact: string;
      filename: string;
      filetype: string | null;
      filesize: number | null;
      present: boolean;
      blob_url: string | null;
      meta_url: string;
    }
  | { type: 'messages_json'; contact: string; count: number; url: string }
  | { type: 'chat'; contact: string; day: string; file: string; count: number; url: string };

export interface Collected {
  kind: Kind;
  category: string;
  period: string;
  format: string;
  entries: ZipEntry[];
  items: ExportItem[];
  count: number;
}

/** What a request names. */
export function selectionOf({ query }: ExportRequest): Required<Omit<Selection, 'contact'>> & {
  format: string;
  contact: string | undefined;
} {
  return {
    kind: query['kind'] || 'messages',
    category: query['category'] || 'all',
    period: query['period'] || 'all',
    format: query['format'] || 'story',
    contact: query['contact'] || undefined,
  };
}

export const prettyJson = (value: unknown): Uint8Array => toBytes(JSON.stringify(value, null, 2));

const entryOf = (name: string, data: Uint8Array): ZipEntry => ({
  name,
  size: data.length,
  async *chunks() {
    yield data;
  },
});

function grouped<Item>(items: readonly Item[], keyOf: (item: Item) => string): Item[][] {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return [...groups.values()];
}

export async function collect(provider: ExportDataProvider, request: ExportRequest): Promise<Collected> {
  const { format, ...selection } = selectionOf(request);
  const { kind, category, period } = selection;
  const found = { kind, category, period, format };
  const account = safeSeg(provider.accountId);
  if (kind === 'contacts') {
    const contacts = await provider.getContacts();
    return {
      ...found,
      entries: [entryOf(`${ROOT}/Contacts/${account}/contacts.json`, prettyJson(contacts))],
      items: [{ type: 'contacts_json', count: contacts.length, url: '/api/contacts.json' }],
      count: contacts.length,
    };
  }
  if (kind === 'files') {
    const files = await provider.getFiles(selection);
    return {
      ...found,
      entries: files.flatMap((file) => fileEntries(provider, file)),
      items: files.map(fileItem),
      count: files.length,
    };
  }
  const messages = await provider.getMessages(selection);
  const conversations =
    format === 'json'
      ? asRows(messages, account, category, period)
      : asTranscripts(provider, messages, category, format);
  return { ...found, ...conversations, count: messages.length };
}

function fileEntries(provider: ExportDataProvider, file: FileItem): ZipEntry[] {
  const built = [provider.accountId, file.contact, file.transfer_id, file.filename].map(safeSeg).join('/');
  const place = `${ROOT}/Files/${file.rel_path ?? built}`;
  const folder = place.slice(0, place.lastIndexOf('/'));
  const sidecar = entryOf(`${folder}/${sidecarName(file.transfer_id)}`, prettyJson(file.row));
  if (!file.file_present || file.filesize === null) return [sidecar];
  const data: ZipEntry = {
    name: place,
    size: file.filesize,
    async *chunks() {
      const reader = await provider.openFile(file.id);
      if (reader) yield* reader.chunks();
    },
  };
  return [sidecar, data];
}

function fileItem({ id, transfer_id, contact, filename, filetype, filesize, file_present }: FileItem): ExportItem {
  const key = encodeURIComponent(id);
  return {
    type: 'file',
    id,
    transfer_id,
    contact,
    filename,
    filetype,
    filesize,
    present: file_present,
    blob_url: file_present ? `/api/blob?id=${key}` : null,
    meta_url: `/api/meta?id=${key}`,
  };
}

type Conversations = Pick<Collected, 'entries' | 'items'>;

function asRows(messages: readonly MessageItem[], account: string, category: string, period: string): Conversations {
  const groups = grouped(messages, ({ contact }) => contact);
  const rest = `&category=${encodeURIComponent(category)}&period=${encodeURIComponent(period)}`;
  return {
    entries: groups.map((group) => {
      const rows: Row[] = group.map(({ row }) => row);
      return entryOf(`${ROOT}/Messages/${account}/${safeSeg(group[0]!.contact)}/messages.json`, prettyJson(rows));
    }),
    items: groups.map((group) => ({
      type: 'messages_json',
      contact: group[0]!.contact,
      count: group.length,
      url: `/api/messages.json?contact=${encodeURIComponent(group[0]!.contact)}${rest}`,
    })),
  };
}

function asTranscripts(
  provider: ExportDataProvider,
  messages: readonly MessageItem[],
  category: string,
  format: string,
): Conversations {
  const [file, render] = format === 'html' ? ['chat.html', renderChatHtml] : ['chat.txt', renderChatTxt];
  const groups = grouped(messages, ({ contact, day }) => `${day} ${contact}`);
  const rest = `&category=${encodeURIComponent(category)}&format=${encodeURIComponent(format)}`;
  return {
    entries: groups.map((group) => {
      const { contact, day } = group[0]!;
      const folder = [ROOT, 'Messages', safeSeg(provider.accountId), safeSeg(contact), day].join('/');
      return entryOf(`${folder}/${file}`, render(provider.accountId, contact, day, group));
    }),
    items: groups.map((group) => {
      const { contact, day } = group[0]!;
      const url = `/api/chat?contact=${encodeURIComponent(contact)}&day=${day}${rest}`;
      return { type: 'chat', contact, day, file, count: group.length, url };
    }),
  };
}

const fileWords: Record<string, string> = { all: 'files', image: 'images', video: 'videos' };

export function zipName({ kind, category, period }: Pick<Collected, 'kind' | 'category' | 'period'>): string {
  let word = 'contacts';
  if (kind === 'messages') word = category === 'all' ? 'messages' : category;
  else if (kind !== 'contacts') word = fileWords[category] ?? category;
  return `Tesmo-${safeSeg(word)}${period && period !== 'all' ? `-${period}` : ''}.zip`;
}
