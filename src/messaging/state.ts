import type { MessagesMetadata } from '../contacts/contact';
import type { ChatMessage } from '../foundation/chatMessage';

/** The open conversation. All of it is the account's. */
export interface MessagingState {
  /** Newest first. Every load makes a new list, also an empty one. */
  contactMessages: ChatMessage[];
  messagesMetadata: MessagesMetadata;
  chatOpenUri: string | null;
  chatOpenLoading: boolean;
  messageLimit: number;
  totalMessageExceeded: boolean;
  /** The user has never written in it: it loads nothing from elsewhere by itself. */
  isStrangersChat: boolean;
  /** The filter lets more through than can be shown. */
  isFilterCut: boolean;
  /** What shown messages answer, and that is not among them. */
  quotedMessages: ChatMessage[];
  filteredMessageIds: string[];
  contentTypes: Record<string, boolean>;
  /** Peer address → ids of the rows being decrypted. */
  decryptingMessages: Record<string, string[]>;
  refetchMessagesForUri: string | null;
  /** Sender → a message shown from a push before the real one came. */
  incomingMessage: Record<string, ChatMessage>;
}

export const messagingStateOfAccount = (): MessagingState => ({
  contactMessages: [],
  messagesMetadata: {},
  chatOpenUri: null,
  chatOpenLoading: false,
  messageLimit: 100,
  totalMessageExceeded: false,
  isStrangersChat: true,
  isFilterCut: false,
  quotedMessages: [],
  filteredMessageIds: [],
  contentTypes: {},
  decryptingMessages: {},
  refetchMessagesForUri: null,
  incomingMessage: {},
});
