import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { useBelongings } from '../core/ui/screen';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import type { Calendar, ExportSummary, Selection } from './exportDataProvider';
import {
  contactUris,
  createImportClient,
  type ImportPreview,
  type ImportResult,
  type IndexedItem,
  type OfferedItem,
} from './importClient';
import { periodOf, type When } from './importDates';
import { importTransport } from './importTransport';
import type { OfferedExport } from './state';

const HEARTBEAT_MS = 4000;

/** What an import stores, and what is here already. */
export interface ImportDestination {
  getLocalIds(kind: string, offered: readonly OfferedItem[]): Promise<Set<string>>;
  getLocalContactUris(): Promise<Set<string>>;
  /** Answers how many are new here, and rejects when one can't be stored. */
  importMessageRows(rows: readonly Row[], origin: string): Promise<number>;
  /** Answers whether it is new here, and rejects when it can't be stored. */
  importContact(row: Row): Promise<boolean>;
  saveImportedFile(row: Row, data: Uint8Array | null, origin: string): Promise<boolean>;
  logImportedOrigin(origin: string): Promise<number>;
  /** Screens show what has come. */
  showImported(): Promise<void>;
  /** Answers the question whether the account is still signed in that began. */
  importLasts(): () => boolean;
}

export interface Choice extends When {
  kind: 'contacts' | 'messages' | 'files';
  category: string;
  contact: string | null;
}

export interface ImportState {
  summary: ExportSummary | null;
  isConnecting: boolean;
  /** The other phone has stopped sharing. */
  isLost: boolean;
  error: string;
  index: Calendar['index'];
  newItems: readonly IndexedItem[];
  newContacts: readonly string[];
  preview: ImportPreview | null;
  progress: { done: number; total: number } | null;
  result: ImportResult | null;
  run(onlyIds?: ReadonlySet<string>): Promise<void>;
  cancel(): void;
}

const selectionOf = ({ kind, category, contact, ...when }: Choice): Selection => ({
  kind,
  category,
  period: periodOf(when),
  contact: contact ?? undefined,
});

/** Runs `ask`, and hands on its answer unless something newer has been asked, or the dialog has gone. */
function useAnswer<Answer>(
  ask: () => Promise<Answer>,
  take: (answer: Answer) => void,
  failed: (error: Error) => void,
  when: readonly unknown[],
): void {
  const asking = useEffectEvent(ask);
  const taking = useEffectEvent(take);
  const failing = useEffectEvent(failed);
  useEffect(() => {
    let isWanted = true;
    asking().then(
      (answer) => isWanted && taking(answer),
      (problem: Error) => isWanted && failing(problem),
    );
    return () => {
      isWanted = false;
    };
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the caller says what brings a new question
  }, when);
}

/** Follows what another phone offers, and copies what this one lacks. It begins anew with each server. */
export function useImport({ server, key, enc }: OfferedExport, choice: Choice, to: ImportDestination): ImportState {
  const client = useMemo(() => createImportClient({ server, token: key, ...importTransport(enc) }), [server, key, enc]);
  const [summary, setSummary] = useState<ExportSummary | null>(null);
  const [isConnecting, setIsConnecting] = useState(true);
  const [isLost, setIsLost] = useState(false);
  const [error, setError] = useState('');
  const [index, setIndex] = useState<Calendar['index']>({});
  const [newItems, setNewItems] = useState<readonly IndexedItem[]>([]);
  const [newContacts, setNewContacts] = useState<readonly string[]>([]);
  const [preview, setPreview] = useState<ImportPreview | null>(null);
  const [progress, setProgress] = useState<ImportState['progress']>(null);
  /** Of the latest run, and what was chosen for it. */
  const [ended, setEnded] = useState<{ choice: Choice; result: ImportResult } | null>(null);
  const isCancelled = useRef(false);
  const owned = useBelongings();
  const { kind, category, contact, year, month, day } = choice;
  const isReady = summary !== null;

  useAnswer(
    () => {
      console.log('[import-net] connecting · server=', server);
      return client.getSummary();
    },
    (answer) => {
      setSummary(answer);
      setIsConnecting(false);
    },
    ({ message }) => {
      console.log('[import-net] connect FAILED · server=', server, '·', message);
      setError(`Could not reach ${server}\n${message}`);
      setIsConnecting(false);
    },
    [client],
  );
  useAnswer(
    () => client.getCalendar(contact),
    (answer) => setIndex(answer?.index ?? {}),
    () => setIndex({}),
    [client, contact],
  );
  useAnswer(
    async () => {
      if (!isReady || kind === 'contacts') return [];
      const items = await client.getIdIndex({ kind, category });
      const local = await to.getLocalIds(kind, items);
      return items.filter(({ id }) => id && !local.has(id));
    },
    setNewItems,
    () => setNewItems([]),
    [client, isReady, kind, category, ended],
  );
  useAnswer(
    async () => {
      if (!isReady || kind !== 'contacts') return [];
      const [contacts, known] = await Promise.all([client.fetchContacts(), to.getLocalContactUris()]);
      const missing = contacts.filter((row) => row['uri'] && !contactUris(row).some((address) => known.has(address)));
      return missing.map(({ uri }) => String(uri));
    },
    setNewContacts,
    () => setNewContacts([]),
    [client, isReady, kind, ended],
  );
  useAnswer(
    async () => {
      setPreview(null);
      if (!isReady || kind === 'contacts') return null;
      return client.previewSelection(selectionOf(choice), (offered) => to.getLocalIds(kind, offered));
    },
    setPreview,
    ({ message }) => setError(`Diff failed: ${message}`),
    [client, isReady, kind, category, contact, year, month, day, ended],
  );

  const beat = useEffectEvent(async () => {
    try {
      await phone.http.request(`${server}/api/ping`, { nearby: true });
    } catch {
      console.log('[import-net] heartbeat failed — server gone');
      setIsLost(true);
    }
  });
  useEffect(
    () => (isReady && !isLost ? owned.every(HEARTBEAT_MS, () => void beat()) : undefined),
    [isReady, isLost, owned],
  );

  /** Goes on when the dialog closes, but not into another account. */
  async function run(onlyIds?: ReadonlySet<string>): Promise<void> {
    const lasts = to.importLasts();
    const total = kind === 'contacts' ? (onlyIds?.size ?? 0) : (preview?.newCount ?? 0);
    isCancelled.current = false;
    setError('');
    setProgress({ done: 0, total });
    try {
      const origin = await client.fetchRemoteUserAgent();
      const findHere = (offered: readonly OfferedItem[]): Promise<Set<string>> => to.getLocalIds(kind, offered);
      const result = await client.importSelection(selectionOf(choice), findHere, {
        onRows: async (rows) =>
          kind === 'contacts'
            ? (await Promise.all(rows.map(to.importContact))).filter(Boolean).length
            : to.importMessageRows(rows, origin),
        onFile: (row, data) => to.saveImportedFile(row, data, origin),
        onProgress: (done, all) => setProgress({ done, total: all }),
        shouldCancel: () => isCancelled.current || !lasts(),
        ...(onlyIds && { onlyIds }),
      });
      setEnded({ choice, result });
      if (lasts()) await to.logImportedOrigin(origin);
    } catch (problem) {
      setError(`Import failed: ${(problem as Error).message}`);
    }
    if (lasts()) await to.showImported().catch(() => undefined);
    setProgress(null);
  }

  return {
    summary,
    isConnecting,
    isLost,
    error,
    index,
    newItems,
    newContacts,
    preview,
    progress,
    result: ended?.choice === choice ? ended.result : null,
    run,
    cancel: () => {
      isCancelled.current = true;
    },
  };
}
