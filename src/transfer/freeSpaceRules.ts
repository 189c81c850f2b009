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
  /** The server has it no more. */
  isLastCopy: boolean;
}

export interface FreeSpaceInventory {
  rows: StoredTransfer[];
  /** Address → the name that the user knows. */
  names: Record<string, string>;
}

/** What is absent matches all. */
export interface FreeSpaceFilter {
  kind?: FileKind | undefined;
  contact?: string | undefined;
  olderThanDays?: number | undefined;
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

export interface ContactUse {
  address: string;
  name: string;
  /** Bytes. */
  size: number;
}

/** Who takes how much, most first. */
export function storageByContact({ names, rows }: FreeSpaceInventory): ContactUse[] {
  const sizes = new Map<string, number>();
  for (const { contact, size } of rows) sizes.set(contact, (sizes.get(contact) ?? 0) + size);
  return [...sizes]
    .map(([address, size]) => ({ address, size, name: names[address] ?? address }))
    .sort((one, other) => other.size - one.size);
}
