import type { Contact } from '../../contacts/contact';
import { resolves, standIns } from './standIn';

export const pendingMessaging = standIns({
  deleteMessage:
    resolves<
      (
        id: string,
        address: string,
        remote?: boolean,
        alsoLaterThatDay?: boolean,
        reason?: string | null,
      ) => Promise<void>
    >(),
  /** One row, by its number in the table. */
  deleteRawMessage: resolves<(rowid: number) => Promise<void>>(),
  deleteMessages: resolves<(address: string, remote?: boolean, filter?: Record<string, unknown>) => Promise<void>>(),
  deleteMessageSync: resolves<(id: string, address: string) => Promise<void>>(),
  deleteFiles:
    resolves<(address: string, ids?: string[], remote?: boolean, options?: Record<string, unknown>) => Promise<void>>(),
  applyMessagesBulkDelete: resolves<
    (body: unknown, source: string, messageId?: string | null) => Promise<{ ids: string[] }>
  >({ ids: [] }),
  _lastTextMessageFor: resolves<
    (contact: Contact) => Promise<{ lastMessage: string | null; lastMessageId: string | null }>
  >({
    lastMessage: null,
    lastMessageId: null,
  }),
  removeMessage:
    resolves<
      (message: { id: string; sender: { uri: string }; receiver: string }, address?: string | null) => Promise<void>
    >(),
  removeConversation: resolves<(address: string, actionTime?: Date | number | string | null) => Promise<void>>(),
  _initConversationRemoveFloor: resolves<() => Promise<void>>(),
});
