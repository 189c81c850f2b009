import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { ListButton } from './bubbles/ListButton';
import { chatOperations } from './chatOperations';

/** An earlier page that takes longer may still come, but the user can ask again. */
const PAGE_WAIT_MS = 8000;

/** How the user gets about in the conversation. */
export const scrolling = chatOperations({
  loadEarlierMessages(): void {
    if (this.state.isLoadingEarlier) return;
    const { messagesCategoryFilter: category, pinned } = this.props;
    this.setState({ isLoadingEarlier: true });
    this._loadEarlierTimer = this.owned.after(PAGE_WAIT_MS, () => {
      console.log('Load earlier messages: no new page arrived, releasing spinner');
      this._endLoadingEarlier();
    });
    void this.props.loadEarlierMessages({ category, pinned });
  },

  scrollToMessage(id: string): void {
    this.chatListRef.current?.scrollToMessage(id);
  },

  scrollToBottom(): void {
    // The newest message is there once the whole list is back.
    this.setState({ focusedMessages: null, focusedMessageId: null }, () => this.chatListRef.current?.scrollToNewest());
  },

  scrollToTop(): void {
    this.chatListRef.current?.scrollToOldest();
  },

  renderScrollingControls(): ReactNode {
    return (
      <View style={[styles.controls, styles.lower]}>
        <ListButton icon="format-vertical-align-top" label="Oldest message" onPress={this.scrollToTop} />
        <ListButton icon="format-vertical-align-bottom" label="Newest message" onPress={this.scrollToBottom} />
      </View>
    );
  },

  /** Around a message that was jumped to, only its neighbours are listed. */
  renderFocusedMessagesControls(): ReactNode {
    return (
      <View style={[styles.controls, styles.upper]}>
        <ListButton icon="arrow-up" label="Show earlier messages" onPress={() => this.loadPrevious()} />
        <ListButton icon="arrow-down" label="Show later messages" onPress={() => this._loadNext()} />
      </View>
    );
  },

  loadPrevious(count = 10): void {
    this._widenFocus(0, count);
  },

  _loadNext(count = 10): void {
    this._widenFocus(count, 0);
  },

  /** The conversation may have gone on since: the window is found by its messages, not by their places. */
  _widenFocus(later: number, earlier: number): void {
    const messages = this.renderMessages;
    const listed = this._asTheyAre(this.state.focusedMessages ?? [], messages);
    if (listed.length === 0) return;
    const [first, last] = [messages.indexOf(listed[0]!), messages.indexOf(listed.at(-1)!)];
    this.setState({ focusedMessages: this._withWholeBursts(Math.max(0, first - later), last + 1 + earlier) });
  },
});

const styles = StyleSheet.create({
  controls: { position: 'absolute', right: 8, gap: 10 },
  lower: { bottom: 80 },
  upper: { bottom: 160 },
});
