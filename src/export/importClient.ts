import { chunkArray } from '../foundation/chunkArray';
import type { Row } from '../platform/database';
import type { Calendar, ExportSummary, Selection } from './exportDataProvider';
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
  listIds(selection: Selection): Promise<string[]>;
  fetchContacts(): Promise<Row[]>;
  getSummary(): Promise<ExportSummary>;
  getCalendar(contact?: string | null): Promise<Calendar>;
  getIdIndex(selection: Selection): Promise<IndexedItem[]>;
  fetchRemoteUserAgent(): Promise<string>;
  previewSelection(selection: Selection, local: ReadonlySet<string>): Promise<ImportPreview>;
  importSelection(selection: Selection, local: ReadonlySet<string>, steps: ImportSteps): Promise<ImportResult>;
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

  const listIds = async (selection: Selection): Promise<string[]> =>
    listOf(await ask('/api/ids', asked(selection)), 'ids');
  const fetchContacts = async (): Promise<Row[]> => {
    const contacts = await ask('/api/contacts.json');
    return Array.isArray(contacts) ? (contacts as Row[]) : [];
  };
  const diffNew = (remote: readonly string[], local: ReadonlySet<string>): string[] =>
    remote.filter((id) => !local.has(id));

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
    listIds,
    fetchContacts,
    getSummary: () => ask('/api/summary') as Promise<ExportSummary>,
    getCalendar: (contact?: string | null) => ask('/api/calendar', { contact }) as Promise<Calendar>,
    getIdIndex: async (selection: Selection): Promise<IndexedItem[]> =>
      listOf(await ask('/api/idindex', asked(selection)), 'items'),
    fetchRemoteUserAgent: async (): Promise<string> => {
      const summary = (await ask('/api/summary').catch(() => null)) as ExportSummary | null;
      return summary?.device?.useragent ?? '';
    },

    async previewSelection(selection: Selection, local: ReadonlySet<string>): Promise<ImportPreview> {
      const ids = await listIds(selection);
      const newIds = diffNew(ids, local);
      return { kind: selection.kind ?? 'messages', serverCount: ids.length, newCount: newIds.length, newIds };
    },

    async importSelection(selection: Selection, local: ReadonlySet<string>, steps: ImportSteps): Promise<ImportResult> {
      const isWanted = (id: string): boolean => !local.has(id) && (steps.onlyIds?.has(id) ?? true);
      if (selection.kind === 'files') {
        const ids = await listIds(selection);
        const wanted = ids.filter(isWanted);
        return { serverCount: ids.length, newCount: wanted.length, ...(await storeFiles(wanted, steps)) };
      }
      const isOfContacts = selection.kind === 'contacts';
      const rows = isOfContacts
        ? await fetchContacts()
        : listOf<Row>(await ask('/api/rows-bulk', asked(selection)), 'rows');
      const wanted = rows.filter(({ uri, msg_id }) => isWanted(String((isOfContacts ? uri : msg_id) ?? '')));
      return { serverCount: rows.length, newCount: wanted.length, ...(await storeRows(wanted, steps)) };
    },
  };
}
