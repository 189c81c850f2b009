import type { JournalPage } from '../../nuvrartc/types';
import { answers, resolves, standIns } from './standIn';

export const pendingSync = standIns({
  _requestRegisteredJournalSync: answers<() => void>(),
  requestSyncConversations:
    answers<(lastId?: string | null, options?: { since?: Date | string | null }, address?: string | null) => void>(),
  syncConversations: resolves<(page: JournalPage) => Promise<void>>(),
  refetchMessages: resolves<(days?: number, address?: string | null) => Promise<void>>(),
  addJournal: answers<(id: string, action: string, data?: Record<string, unknown>) => void>(),
  replayJournal: answers<() => void>(),
});
