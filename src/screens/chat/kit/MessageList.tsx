import { Component, type ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import type { ChatMessage } from '../../../foundation/chatMessage';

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
}

/** A conversation with its newest message at the bottom. */
export class MessageList<Settings extends object> extends Component<MessageListProps<Settings>> {
  scrollToNewest(): void {}
  scrollToOldest(): void {}
  scrollToMessage(_id: string): void {}

  override render(): ReactNode {
    const { messages, settings, renderRow } = this.props;
    return (
      <ScrollView style={styles.list}>
        {messages
          .map((currentMessage, place) => (
            <View key={currentMessage._id}>
              {renderRow({
                ...settings,
                currentMessage,
                previousMessage: messages[place + 1] ?? null,
                nextMessage: messages[place - 1] ?? null,
                position: currentMessage.direction === 'incoming' ? 'left' : 'right',
              })}
            </View>
          ))
          .toReversed()}
      </ScrollView>
    );
  }
}

const styles = StyleSheet.create({ list: { flex: 1, flexDirection: 'column-reverse' } });
