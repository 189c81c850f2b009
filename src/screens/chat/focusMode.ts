import { chatOperations } from './chatOperations';

/** Shown before and after a message that was jumped to. */
const AROUND = 10;

export const focusMode = chatOperations({
  /** To the message that another one answers. */
  goToMessage(id: string): void {
    const { renderMessages } = this;
    const place = renderMessages.findIndex(({ _id }) => _id === id);
    if (place < 0) return console.log('goToMessage: Message not found:', id);
    const loadedMinIndex = Math.max(0, place - AROUND);
    const loadedMaxIndex = Math.min(renderMessages.length - 1, place + AROUND);
    const focusedMessages = renderMessages.slice(loadedMinIndex, loadedMaxIndex + 1);
    this.setState({ focusedMessages, focusedMessageId: id, loadedMinIndex, loadedMaxIndex }, () =>
      this.scrollToMessage(id),
    );
  },

  exitFocusMode(): void {
    if (this.state.focusedMessages) this.setState({ focusedMessages: null, focusedMessageId: null });
  },
});
