import type { ChatMessage } from '../../foundation/chatMessage';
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

  /** What comes in among its messages is listed with them; at an end of the conversation, also what comes beyond. */
  _followFocus(before: readonly ChatMessage[]): void {
    const { focusedMessages } = this.state;
    if (!focusedMessages) return;
    const hadNewest = focusedMessages[0]?._id === before[0]?._id;
    const hadOldest = focusedMessages.at(-1)?._id === before.at(-1)?._id;
    this._widenFocus(hadNewest ? Infinity : 0, hadOldest ? Infinity : 0);
  },

  exitFocusMode(): void {
    if (this.state.focusedMessages) this.setState({ focusedMessages: null, focusedMessageId: null });
  },
});
