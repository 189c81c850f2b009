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
    const focusedMessages = this._withWholeBursts(Math.max(0, place - AROUND), place + AROUND + 1);
    // A burst of pictures stands where its first one does.
    const focusedMessageId = this.bursts.groupOfImage.get(id) ?? id;
    this.setState({ focusedMessages, focusedMessageId }, () => this.scrollToMessage(focusedMessageId));
  },

  /** Those messages, and what belongs to the bursts at both ends. */
  _withWholeBursts(first: number, end: number): readonly ChatMessage[] {
    const { bursts, renderMessages } = this;
    const burstAt = (place: number): string | undefined => bursts.groupOfImage.get(renderMessages[place]?._id ?? '');
    let [from, to] = [first, Math.min(end, renderMessages.length)];
    while (from > 0 && burstAt(from) && burstAt(from) === burstAt(from - 1)) from--;
    while (to < renderMessages.length && burstAt(to) && burstAt(to) === burstAt(to - 1)) to++;
    return renderMessages.slice(from, to);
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
