import type { ReactNode } from 'react';
import { Text } from 'react-native-paper';
import type { ChatMessage } from '../../foundation/chatMessage';
import { chatOperations } from './chatOperations';
import type { MessageRow } from './kit/MessageList';

/** What rows are drawn from besides their messages. */
export interface RowSettings {
  renderedMessageIds: ReadonlySet<string>;
}

export type ChatRow = MessageRow & RowSettings;

export const messageRows = chatOperations({
  _rowSettings(): RowSettings {
    const { renderedMessageIds } = this.state;
    return { renderedMessageIds };
  },

  /** Folds the pictures of a burst into its first one. */
  _visibleRows(messages: readonly ChatMessage[]): readonly ChatMessage[] {
    return messages;
  },

  renderMessage(row: ChatRow): ReactNode {
    return this.renderMessageText(row);
  },

  renderDay(_row: ChatRow): ReactNode {
    return null;
  },

  shouldUpdateMessage(_before: ChatRow, _now: ChatRow): boolean {
    return false;
  },

  /** The button that brings the newest message back. */
  scrollToBottomComponent(): ReactNode {
    return <Text>∨</Text>;
  },

  renderScrollingControls(): ReactNode {
    return null;
  },

  renderFocusedMessagesControls(): ReactNode {
    return null;
  },

  loadEarlierMessages(): void {
    const { messagesCategoryFilter: category, pinned } = this.props;
    void this.props.loadEarlierMessages({ category, pinned });
  },

  loadPrevious(_count = 10): void {},

  scrollToMessage(id: string): void {
    this.chatListRef.current?.scrollToMessage(id);
  },

  scrollToBottom(): void {
    this.exitFocusMode();
    this.chatListRef.current?.scrollToNewest();
  },

  scrollToTop(): void {
    this.chatListRef.current?.scrollToOldest();
  },
});
