import type { ChatMessage } from '../foundation/chatMessage';
import type { ConversationFilter } from './conversationQuery';

export interface OutgoingJournalEntry {
  id: string;
  action: string;
  data: Record<string, unknown>;
  /** ISO time of the operation. */
  ts: string;
  account?: string;
}

/** What a sync is asked for: the last known entry, else a date, and perhaps one peer. */
export type JournalRequest = [
  lastId?: string | null,
  options?: { since?: Date | string | null },
  address?: string | null,
];

export const syncFields = () => ({
  contactMessageIndex: {} as Record<string, ChatMessage>,
  /** What each conversation was last asked for, by address. */
  _conversationLoads: new Map<string, ConversationFilter>(),
  syncRequested: false,
  syncStartTimestamp: null as Date | null,
  lastServerJournalId: null as string | null,
  lastServerJournalTimestamp: null as Date | string | null,
  _syncCursorHydratedFor: null as string | null,
  _pendingRegisteredSync: false,
  _pendingFirstJournalSync: null as JournalRequest | null,
  _journalBulk: false,
  outgoingJournalEntries: {} as Record<string, OutgoingJournalEntry>,
  _storageBannerShown: false,
  _storageBannerTimeoutId: null as number | null,
});
