import { type Given, isRecord, recordOf } from '../../foundation/outsideInput';

/** A picture that the server has, and its copy here. */
export interface AvatarCacheEntry {
  file: string;
  etag: string;
  content_type: string;
  size: number | null;
  /** Of the device that stored it. */
  device_id: string | null;
  /** Milliseconds since 1970. */
  modified: number | null;
}

/** A picture made on this phone. */
export interface LocalPicture {
  file: string;
  userSet: true;
  /** Until the server has it. */
  pending: boolean;
  setAt: number;
  source?: 'phonebook';
  /** Of the phone book's photo that it was made from. */
  srcHash?: string;
}

/** The server is still to hear that a picture was taken away. */
export interface PendingRemoval {
  deletePending: true;
  remoteId: string;
}

export type AvatarLocalEntry = LocalPicture | PendingRemoval;

/** What is known of an account's pictures. Contacts have an id on the server, and one on this phone. */
export interface AvatarIndex {
  /** By server id. */
  readonly cache: Map<string, AvatarCacheEntry>;
  /** By local id. */
  readonly local: Map<string, AvatarLocalEntry>;
  readonly state: {
    first_sync_done?: number;
    phonebook_first_done?: number;
    /** By local id: the photo of the phone book that was dealt with, and is not taken in again. */
    readonly phonebook: Map<string, string>;
  };
}

export const emptyIndex = (): AvatarIndex => ({
  cache: new Map(),
  local: new Map(),
  state: { phonebook: new Map() },
});

export function indexText({ cache, local, state }: AvatarIndex): string {
  const { phonebook, ...times } = state;
  return JSON.stringify({
    v: 1,
    cache: Object.fromEntries(cache),
    local: Object.fromEntries(local),
    state: { ...times, phonebook: Object.fromEntries(phonebook) },
  });
}

/** Throws for a text that holds no index. */
export function parseIndex(text: string): AvatarIndex {
  const { cache, local, state } = recordIn(JSON.parse(text));
  const { first_sync_done, phonebook, phonebook_first_done } = recordOf(state);
  return {
    cache: new Map(entriesIn<AvatarCacheEntry>(cache)),
    local: new Map(entriesIn<AvatarLocalEntry>(local)),
    state: {
      ...(typeof first_sync_done === 'number' ? { first_sync_done } : {}),
      ...(typeof phonebook_first_done === 'number' ? { phonebook_first_done } : {}),
      phonebook: new Map(Object.entries(recordOf(phonebook)) as [string, string][]),
    },
  };
}

function recordIn(value: unknown): Given {
  if (!isRecord(value)) throw new Error('no index');
  return value;
}
const entriesIn = <Entry>(value: unknown): [string, Entry][] =>
  Object.entries(recordOf(value)).filter(([, entry]) => isRecord(entry)) as [string, Entry][];

export const isPicture = (entry: AvatarLocalEntry | undefined): entry is LocalPicture =>
  entry !== undefined && 'file' in entry && Boolean(entry.file);

export const isRemoval = (entry: AvatarLocalEntry | undefined): entry is PendingRemoval =>
  entry !== undefined && 'deletePending' in entry;

/** The server hasn't heard of it yet. */
export const isPending = (entry: AvatarLocalEntry | undefined): boolean =>
  isRemoval(entry) || (isPicture(entry) && entry.pending);
