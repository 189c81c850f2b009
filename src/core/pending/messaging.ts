import type { Contact } from '../../contacts/contact';
import type { Disposition, Message } from '../../nuvrartc/types';
import { answers, resolves, standIns } from './standIn';

export const pendingMessaging = standIns({
  sendDispositionNotification:
    resolves<
      (
        receipt: { id: string; timestamp: Date; sender: { uri: string }; contentType?: string },
        state?: Disposition,
        record?: boolean,
      ) => Promise<boolean>
    >(false),
  confirmRead: resolves<(address: string, reason: string) => Promise<void>>(),
  readConversation: answers<(address: string) => void>(),
  resetUnreadCount: resolves<(address: string) => Promise<void>>(),
  incomingMessageFromWebSocket: resolves<(message: Message) => Promise<void>>(),
  saveOutgoingMessageSql: resolves<(message: Message, body?: string | null, encrypted?: boolean) => Promise<void>>(),
  handleMessageMetadata: answers<(peer: string, body: string, remoteSender?: string | null) => void>(),
  outgoingMessage: resolves<(message: Message) => Promise<void>>(),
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
  updateTotalUnread: answers<() => void>(),
});
