import { chatOperations } from './chatOperations';

/** Shown before and after a message that was jumped to. */
const AROUND = 10;

export const focusMode = chatOperations({
  /** To the message that another one answers. */
  goToMessage(id: string): void {
    const { renderMessages } = this;
    const place = renderMessages.findIndex(({ _id }) => _id === id);
    if (place < 0) return console.log('goToMessage: Message not found:', id);
    const focusedMessages = renderMessages.slice(Math.max(0, place - AROUND), place + AROUND + 1);
    this.setState({ focusedMessages, focusedMessageId: id }, () => this.scrollToMessage(id));
  },

  exitFocusMode(): void {
    if (this.state.focusedMessages) this.setState({ focusedMessages: null, focusedMessageId: null });
  },
});
