import type { Contact } from '../../contacts/contact';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { NewMessageRow } from '../../messaging/messageRows';
import type { JournalPage } from '../../nuvrartc/types';
import { answers, resolves, standIns } from './standIn';

export interface LoadOptions {
  category?: string | null;
  pinned?: boolean;
  dateFrom?: Date | number | null;
  dateTo?: Date | number | null;
  origin?: string;
}

export const pendingSync = standIns({
  _requestRegisteredJournalSync: answers<() => void>(),
  requestSyncConversations:
    answers<(lastId?: string | null, options?: { since?: Date | string | null }, address?: string | null) => void>(),
  syncConversations: resolves<(page: JournalPage) => Promise<void>>(),
  refetchMessages: resolves<(days?: number, address?: string | null) => Promise<void>>(),
  addJournal: answers<(id: string, action: string, data?: Record<string, unknown>) => void>(),
  replayJournal: answers<() => void>(),
  getMessages: resolves<(contact: Contact | string, options?: LoadOptions) => Promise<ChatMessage[]>>([]),
  _fastLoadInitialMessages: resolves<(address: string, count?: number) => Promise<void>>(),
  getContactDateIndex: resolves<
    (
      contact: Contact | string,
      category?: string | null,
      options?: { pinned?: boolean },
    ) => Promise<{ day_id: string; count: number }[]>
  >([]),
  pinMessage: resolves<(id: string) => Promise<void>>(),
  unpinMessage: resolves<(id: string) => Promise<void>>(),
  _backfillMessageCategories: resolves<() => Promise<void>>(),
  _backfillHasLink: resolves<() => Promise<void>>(),
  /** For a row that is there already: fills what it lacks. */
  _backfillEmptyMessageContent: resolves<(row: NewMessageRow) => Promise<void>>(),
  healEmptyTextMessages: resolves<(account?: string) => Promise<Record<string, unknown>[]>>([]),
});
