import { operations } from '../core/operations';

/** What the user turns on and off in the open chat. */
export const chatSwitches = operations({
  /** Only the pinned messages of the open chat, or all. Without a chat, the next one opens with all of them. */
  togglePinned(): void {
    this.setState(({ pinned, selectedContact }) => ({ pinned: selectedContact !== null && !pinned }));
  },

  toggleSearchMessages(): void {
    this.setState(({ searchMessages }) => ({ searchMessages: !searchMessages }));
  },

  /** While the user picks something to send, the home screen's buttons make room. */
  contactStartShare(): void {
    this.setState({ contactIsSharing: true });
  },

  contactStopShare(): void {
    this.setState({ contactIsSharing: false });
  },
});
