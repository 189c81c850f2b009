import { Component, createRef, type ReactNode } from 'react';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { EarlierMessages } from './EarlierMessages';
import { InvertedList } from './InvertedList';
import { MessageCell } from './MessageCell';
import { sameValues } from './sameValues';
import { TypingIndicator } from './TypingIndicator';

/** One message and its neighbours, as whoever draws the row gets them. */
export interface MessageRow {
  currentMessage: ChatMessage;
  /** The older one, above. */
  previousMessage: ChatMessage | null;
  /** The newer one, below. */
  nextMessage: ChatMessage | null;
  position: 'left' | 'right';
}

export interface MessageListProps<Settings extends object> {
  /** Newest first. */
  messages: readonly ChatMessage[];
  /** Whatever else the rows are drawn from. Handed to each row; when one value changes, the rows are asked again. */
  settings: Settings;
  renderRow(row: MessageRow & Settings): ReactNode;
  /** The line above the first message of a day. */
  renderDay(row: MessageRow & Settings): ReactNode;
  /** Whether a row whose message and neighbours stayed the same must be drawn again. */
  shouldUpdateRow(before: MessageRow & Settings, now: MessageRow & Settings): boolean;

  /** There are older messages, and a page of them is on its way. */
  canLoadEarlier?: boolean;
  isLoadingEarlier?: boolean;
  onLoadEarlier?: () => void;
  isTyping?: boolean;

  /** How far the list is scrolled away from its newest message. */
  onScroll?: (distance: number) => void;
  onDrag?: () => void;
  /** Each time that others come into view, newest first. */
  onView?: (messages: readonly ChatMessage[]) => void;
}

/**
 * A conversation with its newest message at the bottom, however long it is. It is drawn again only when something changes
 * that it shows, so whoever owns it may be drawn with every letter typed.
 */
export class MessageList<Settings extends object> extends Component<MessageListProps<Settings>> {
  private readonly list = createRef<InvertedList<ChatMessage>>();

  scrollToNewest(): void {
    this.list.current?.scrollToBottom();
  }

  scrollToOldest(): void {
    this.list.current?.scrollToTop();
  }

  scrollToMessage(id: string): void {
    this.list.current?.scrollToItem(id);
  }

  override shouldComponentUpdate({ settings, ...others }: MessageListProps<Settings>): boolean {
    const { settings: drawnSettings, ...drawnOthers } = this.props;
    return !sameValues(drawnSettings, settings) || !sameValues(drawnOthers, others);
  }

  override render(): ReactNode {
    const { canLoadEarlier = false, isLoadingEarlier = false, isTyping = false, onLoadEarlier } = this.props;
    return (
      <InvertedList
        ref={this.list}
        items={this.props.messages}
        keyOf={({ _id }) => _id}
        renderItem={this.renderCell}
        top={canLoadEarlier ? <EarlierMessages isLoading={isLoadingEarlier} onPress={onLoadEarlier} /> : null}
        bottom={isTyping ? <TypingIndicator /> : null}
        onScroll={this.props.onScroll}
        onDrag={this.props.onDrag}
        onView={this.props.onView}
      />
    );
  }

  private readonly renderCell = (currentMessage: ChatMessage, place: number): ReactNode => {
    const { messages, renderDay, renderRow, settings, shouldUpdateRow } = this.props;
    const row = {
      ...settings,
      currentMessage,
      previousMessage: messages[place + 1] ?? null,
      nextMessage: messages[place - 1] ?? null,
      position: currentMessage.direction === 'incoming' ? ('left' as const) : ('right' as const),
    };
    return <MessageCell row={row} renderDay={renderDay} renderRow={renderRow} shouldUpdateRow={shouldUpdateRow} />;
  };
}
