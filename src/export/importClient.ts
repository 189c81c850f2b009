import { chunkArray } from '../foundation/chunkArray';
import type { Row } from '../platform/database';
import type { Calendar, ExportSummary, Selection } from './exportDataProvider';
import { peerOf } from './backupFiles';
import type { Transport } from './importTransport';

/** Rows that were asked to be stored together cost one commit. */
const STORED_AT_ONCE = 300;

export interface ImportPreview {
  kind: string;
  serverCount: number;
  newCount: number;
  newIds: string[];
}

export interface ImportResult {
  serverCount: number;
  newCount: number;
  imported: number;
  cancelled: boolean;
}

export interface ImportSteps {
  /** Answers how many of them are stored. */
  onRows(rows: Row[]): Promise<number>;
  /** Without data when nothing came. Answers whether the file is here now. */
  onFile(row: Row, data: Uint8Array | null): Promise<boolean>;
  onProgress(done: number, total: number): void;
  shouldCancel(): boolean;
  /** Narrows what is new. */
  onlyIds?: ReadonlySet<string>;
}

export interface IndexedItem {
  id: string;
  day: string;
  contact: string;
}

export type OfferedItem = Pick<IndexedItem, 'id' | 'contact'>;
/** Answers the ids of what is here already. */
export type FindHere = (offered: readonly OfferedItem[]) => Promise<ReadonlySet<string>>;

type Parameters = Record<string, string | null | undefined>;

export function buildUrl(server: string, path: string, parameters: Parameters = {}, token = ''): string {
  const given = Object.entries({ ...parameters, ...(token ? { token } : {}) }).filter(([, value]) => value);
  const query = given.map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(value!)}`).join('&');
  return `${server.replace(/\/+$/, '')}${path}${query && `?${query}`}`;
}

/** As lists, as JSON and with commas: phones have stored them in all three ways. */
export function parseContactUris(value: unknown): string[] {
  if (Array.isArray(value)) return value.filter(Boolean).map(String);
  const text = String((value as string | null | undefined) ?? '').trim();
  if (text.startsWith('[')) {
    try {
      const list = JSON.parse(text) as unknown;
      if (Array.isArray(list)) return list.filter(Boolean).map(String);
    } catch {
      // Read with commas.
    }
  }
  return text
    .split(',')
    .map((piece) => piece.trim())
    .filter(Boolean);
}

export const contactUris = ({ uri, uris }: { uri?: unknown; uris?: unknown }): string[] => [
  ...new Set([...(uri ? [String(uri as string)] : []), ...parseContactUris(uris)]),
];

const listOf = <Item>(answer: unknown, name: string): Item[] => {
  const list = (Object(answer) as Record<string, unknown>)[name];
  return Array.isArray(list) ? (list as Item[]) : [];
};

export interface ImportClient {
  fetchContacts(): Promise<Row[]>;
  getSummary(): Promise<ExportSummary>;
  getCalendar(contact?: string | null): Promise<Calendar>;
  getIdIndex(selection: Selection): Promise<IndexedItem[]>;
  fetchRemoteUserAgent(): Promise<string>;
  previewSelection(selection: Selection, findHere: FindHere): Promise<ImportPreview>;
  importSelection(selection: Selection, findHere: FindHere, steps: ImportSteps): Promise<ImportResult>;
}

/** Reads what another device of the user offers, and hands on what this one lacks. */
export function createImportClient({
  server,
  token,
  fetchJson,
  fetchBytes,
}: Transport & { server: string; token: string }): ImportClient {
  const ask = (path: string, parameters?: Parameters): Promise<unknown> =>
    fetchJson(buildUrl(server, path, parameters, token));
  const asked = ({ kind, category, period, contact }: Selection): Parameters => ({ kind, category, period, contact });

  const getIdIndex = async (selection: Selection): Promise<IndexedItem[]> =>
    listOf(await ask('/api/idindex', asked(selection)), 'items');
  /** The index is of all days. */
  const listItems = async (selection: Selection): Promise<IndexedItem[]> => {
    const { period = 'all' } = selection;
    const items = await getIdIndex(selection);
    return period === 'all' ? items : items.filter(({ day }) => day.startsWith(period));
  };
  const fetchContacts = async (): Promise<Row[]> => {
    const contacts = await ask('/api/contacts.json');
    return Array.isArray(contacts) ? (contacts as Row[]) : [];
  };

  /** In groups: each is stored whole before anybody asks whether to go on. */
  async function storeRows(rows: Row[], steps: ImportSteps): Promise<Pick<ImportResult, 'imported' | 'cancelled'>> {
    let [done, imported] = [0, 0];
    for (const group of chunkArray(rows, STORED_AT_ONCE)) {
      if (steps.shouldCancel()) return { imported, cancelled: true };
      imported += await steps.onRows(group);
      done += group.length;
      steps.onProgress(done, rows.length);
    }
    return { imported, cancelled: false };
  }

  async function storeFiles(ids: string[], steps: ImportSteps): Promise<Pick<ImportResult, 'imported' | 'cancelled'>> {
    let imported = 0;
    for (const [index, id] of ids.entries()) {
      if (steps.shouldCancel()) return { imported, cancelled: true };
      const row = (await ask('/api/meta', { id })) as Row;
      const data = await fetchBytes(buildUrl(server, '/api/blob', { id }, token)).catch(() => null);
      if (steps.shouldCancel()) return { imported, cancelled: true };
      if (await steps.onFile(row, data)) imported += 1;
      steps.onProgress(index + 1, ids.length);
    }
    return { imported, cancelled: false };
  }

  return {
    fetchContacts,
    getSummary: () => ask('/api/summary') as Promise<ExportSummary>,
    getCalendar: (contact?: string | null) => ask('/api/calendar', { contact }) as Promise<Calendar>,
    getIdIndex,
    fetchRemoteUserAgent: async (): Promise<string> => {
      const summary = (await ask('/api/summary').catch(() => null)) as ExportSummary | null;
      return summary?.device?.useragent ?? '';
    },

    async previewSelection(selection: Selection, findHere: FindHere): Promise<ImportPreview> {
      const items = await listItems(selection);
      const here = await findHere(items);
      const newIds = items.flatMap(({ id }) => (here.has(id) ? [] : [id]));
      return { kind: selection.kind ?? 'messages', serverCount: items.length, newCount: newIds.length, newIds };
    },

    async importSelection(selection: Selection, findHere: FindHere, steps: ImportSteps): Promise<ImportResult> {
      /** `offered` says what each one is. */
      const lacking = async <Item>(items: Item[], offered: (item: Item) => OfferedItem): Promise<Item[]> => {
        const here = await findHere(items.map(offered));
        const isWanted = ({ id }: OfferedItem): boolean => !here.has(id) && (steps.onlyIds?.has(id) ?? true);
        return items.filter((item) => isWanted(offered(item)));
      };
      if (selection.kind === 'files') {
        const items = await listItems(selection);
        const wanted = (await lacking(items, (item) => item)).map(({ id }) => id);
        return { serverCount: items.length, newCount: wanted.length, ...(await storeFiles(wanted, steps)) };
      }
      const isOfContacts = selection.kind === 'contacts';
      const rows = isOfContacts
        ? await fetchContacts()
        : listOf<Row>(await ask('/api/rows-bulk', asked(selection)), 'rows');
      const wanted = await lacking(rows, (row) =>
        isOfContacts
          ? { id: String(row['uri'] ?? ''), contact: '' }
          : { id: String(row['msg_id'] ?? ''), contact: peerOf(row, String(row['account'])) },
      );
      return { serverCount: rows.length, newCount: wanted.length, ...(await storeRows(wanted, steps)) };
    },
  };
}
