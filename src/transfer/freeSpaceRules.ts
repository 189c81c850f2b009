import type { FileKind } from '../foundation/fileKinds';

/** A transfer whose file lies on this phone. */
export interface StoredTransfer {
  id: string;
  /** The address of the other side. */
  contact: string;
  kind: FileKind;
  /** Bytes on the disk. */
  size: number;
  /** Milliseconds since 1970. */
  timestamp: number;
}

export interface FreeSpaceInventory {
  rows: StoredTransfer[];
  /** Address → the name that the user knows. */
  names: Record<string, string>;
}

/** What is absent matches all. */
export interface FreeSpaceFilter {
  kind?: FileKind;
  contact?: string;
  olderThanDays?: number;
}

export interface FreedSpace {
  /** Bytes. */
  freed: number;
  ids: string[];
  /** How many files could not be removed. */
  errors: number;
  /** The user's other devices were told. */
  announced: boolean;
}

const DAY_MS = 24 * 60 * 60 * 1000;

export function selectTransfers(rows: StoredTransfer[], filter: FreeSpaceFilter, now: number): StoredTransfer[] {
  const { contact, kind, olderThanDays } = filter;
  return rows.filter(
    (row) =>
      (!kind || row.kind === kind) &&
      (!contact || row.contact === contact) &&
      (!olderThanDays || row.timestamp <= now - olderThanDays * DAY_MS),
  );
}
