import type { MessagesMetadata } from '../../contacts/contact';
import { operations } from '../../core/operations';
import type { ChatMessage } from '../../foundation/chatMessage';
import { recordsOf } from '../metadataRecords';
import { previewOf } from './messagePreview';
import { categoryOf, newestFirst, type StoredCategory, withMetadata } from './messageRules';

/** What others ask about messages that are shown. */
export const shownMessages = operations({
  _classifyMessageCategory(
    contentType: string | null,
    metadata?: string | Record<string, unknown> | null,
    action?: string | null,
    body?: string | null,
  ): StoredCategory | null {
    return categoryOf(contentType, metadata, action, body);
  },

  buildLastMessage(message: ChatMessage, text?: string | null): string | null {
    const records = recordsOf(this.state.messagesMetadata, message._id);
    const isReply = !!message.replyId || records.some(({ action }) => action === 'reply');
    return previewOf(message, { isReply, body: text ?? message.text });
  },

  _overlayMessage(message: ChatMessage, metadata: MessagesMetadata): ChatMessage {
    return withMetadata(message, metadata);
  },

  /** The list as it is drawn. */
  _buildContactMessages(list: ChatMessage[], metadata?: MessagesMetadata): ChatMessage[] {
    const notes = metadata ?? this.state.messagesMetadata;
    return list.map((message) => withMetadata(message, notes)).sort(newestFirst);
  },
});
