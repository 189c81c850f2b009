import type { Account } from '../nuvrartc/types';
import type { JournalSync } from './journalRequests';

export interface OutgoingJournalEntry {
  id: string;
  action: string;
  /** The other side of the conversation, for a message. */
  data: { uri?: string };
  /** ISO time of the operation. */
  ts: string;
  account: string;
}

/** What a sync is asked for: what came after the last known entry, else since a date, and perhaps for one peer. */
export type JournalRequest = [
  lastId?: string | null,
  options?: { since?: Date | string | null },
  address?: string | null,
];

export const syncFields = () => ({
  /** Of all accounts: each goes out when its own is signed in. */
  outgoingJournalEntries: {} as Record<string, OutgoingJournalEntry>,
  _journalEntriesChanged: false,
  _storingJournalEntries: false,
  _cancelJournalTidying: null as (() => void) | null,
  /** The account whose first sync on this phone is not complete yet: a broken one goes on where it was. */
  _neverInStep: null as string | null,
});

export const syncOfAccount = () => ({
  syncRequested: false,
  _syncCursorHydratedFor: null as string | null,
  _pendingRegisteredSync: false,
  _pendingFirstJournalSync: null as JournalRequest | null,
  _firstJournalSyncDone: false,
  /** A question for permission came too early, and waits for the first sync. */
  _notifPromptDeferred: false,
  /** The one that was asked for last. */
  _journalSync: null as JournalSync | null,
  /** Ends when the pages that came so far are kept and applied. */
  _journalTurn: Promise.resolve(),
  _journalBulk: false,
  /** In a row: each waits longer for the next. */
  _failedSyncs: 0,
  /** The user has asked for messages once more: what comes takes the place of what is here. */
  _renewingMessages: false,
  /** Who carries which entries to the server. */
  _journalCarriers: new Map<string, Account>(),
  /** In a row: each waits longer for the next try. */
  _journalRefusals: 0,
  _cancelJournalRetry: null as (() => void) | null,
  _newMessagesAwaited: null as Promise<void> | null,
  _storageBannerShown: false,
  _storageBannerTimeoutId: null as number | null,
});
