import type { Contact } from '../../contacts/contact';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import type { Disposition, Message, MessageState, StateReport } from '../../nuvrartc/types';
import { answers, resolves, standIns } from './standIn';

export const pendingMessaging = standIns({
  canSend: answers<() => boolean>(false),
  sendMessage: resolves<(address: string, message: ChatMessage, contentType?: string) => Promise<void>>(),
  _sendMessage:
    answers<
      (
        address: string,
        body: string,
        id: string,
        contentType: string,
        timestamp: Date,
        skipJournal?: boolean,
        skipDisposition?: boolean,
        metadata?: Record<string, unknown> | null,
      ) => void
    >(),
  _wireUri: answers<(address: string) => string>(''),
  updateMessageState:
    resolves<
      (
        id: string,
        state: MessageState,
        metadata: FileTransferMetadata | null,
        origin: string,
      ) => Promise<boolean | 'stale'>
    >(false),
  messageStateChanged: answers<(id: string, state: MessageState, data: StateReport) => void>(),
  outgoingMessageStateChanged: answers<(id: string, state: MessageState) => void>(),
  updateRenderMessageState:
    resolves<(id: string, state: MessageState | 'pinned' | 'unpinned', fileUrl?: string) => Promise<void>>(),
  sendPendingMessages: resolves<() => Promise<void>>(),
  reSendMessage: resolves<(message: ChatMessage, address: string) => Promise<void>>(),
  sendDispositionNotification:
    resolves<
      (
        receipt: { id: string; timestamp: Date; sender: { uri: string } },
        state?: Disposition,
        record?: boolean,
      ) => Promise<boolean>
    >(false),
  confirmRead: resolves<(address: string, reason: string) => Promise<void>>(),
  readConversation: answers<(address: string) => void>(),
  resetUnreadCount: resolves<(address: string) => Promise<void>>(),
  _messagesFor: answers<(address: string) => ChatMessage[]>([]),
  _patchContactMessage: answers<(id: string, message: ChatMessage) => boolean>(false),
  _appendContactMessage: answers<(address: string, message: ChatMessage) => boolean>(false),
  _removeContactMessage: answers<(id: string) => boolean>(false),
  playMessageSound: answers<(direction?: 'incoming' | 'outgoing') => void>(),
  playBundledSound: answers<(name: string) => void>(),
  incomingMessageFromWebSocket: resolves<(message: Message) => Promise<void>>(),
  saveOutgoingMessageSql: resolves<(message: Message, body?: string | null, encrypted?: boolean) => Promise<void>>(),
  handleMessageMetadata: answers<(peer: string, body: string, remoteSender?: string | null) => void>(),
  outgoingMessage: resolves<(message: Message) => Promise<void>>(),
  renderSystemMessage:
    resolves<
      (
        address: string,
        text: string,
        direction?: 'incoming' | 'outgoing',
        createdAt?: Date,
        system?: boolean,
        metadata?: Record<string, unknown> | null,
        callId?: string | null,
        id?: string | null,
        relatedMsgId?: string | null,
      ) => Promise<void>
    >(),
  saveSystemMessage:
    resolves<
      (
        address: string,
        text: string,
        direction: 'incoming' | 'outgoing',
        missed?: boolean,
        system?: number,
        metadata?: Record<string, unknown> | null,
        callId?: string | null,
        date?: Date | number | string | null,
        relatedMsgId?: string | null,
      ) => Promise<void>
    >(),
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
  saveLastSyncId:
    resolves<
      (
        id: string | null,
        persist?: boolean,
        timestamp?: Date | string | null,
        reset?: boolean,
        skipState?: boolean,
      ) => Promise<void>
    >(),
  afterFirstSync: resolves<() => Promise<void>>(),
  loadEarlierMessages: resolves<(filter?: { category?: string | null; pinned?: boolean }) => Promise<void>>(),
  _canonicalPeerUri: answers<(address: string) => string>(''),
  _normalizeInsertUris: answers<<Values extends unknown[]>(values: Values, from: number, to: number) => Values>(),
});
