import type { ChatMessage } from '../../foundation/chatMessage';
import { chatOperations } from './chatOperations';

export const viewChanges = chatOperations({
  chatInputChanged(text: string): void {
    this._write({ text });
  },

  openReactionPicker(message: ChatMessage): void {
    this._pendingReactionTarget = message;
    this.setState({ emojiPickerVisible: true });
  },

  closeEmojiPicker(): void {
    this._pendingReactionTarget = null;
    if (this.state.emojiPickerVisible) this.setState({ emojiPickerVisible: false });
  },

  closeMessageMenu(): void {
    this.setState({ messageMenu: null });
  },

  onMessageMenuSelect(option: number): void {
    const { messageMenu } = this.state;
    this.closeMessageMenu();
    messageMenu?.callback(option);
  },

  closeEditMessageModal(): void {
    if (this.state.message) this.props.drafts.delete(this.state.message._id);
    this.setState({ message: null });
  },

  closeDeleteMessageModal(): void {
    this.setState({ deletion: null });
  },

  replyMessage(message: ChatMessage): void {
    this._write({ replyingTo: message });
    if (this.props.searchMessages) this.props.toggleSearchMessages(); // there is no place to write in it
    // The keyboard must not come up while the menu still fades out.
    this.owned.after(100, () => this.textInputRef.current?.focus());
  },

  resendFailedMessage(message: ChatMessage): void {
    void this.props.reSendMessage(message, this._peerAddress());
  },

  /** The page is here, or nobody waits for it any more. */
  _endLoadingEarlier(): void {
    this._loadEarlierTimer?.();
    if (this.state.isLoadingEarlier) this.setState({ isLoadingEarlier: false });
  },

  onScroll(offset: number): void {
    this._movedAt = Date.now();
    const showScrollSideButtons = offset > 300;
    if (showScrollSideButtons !== this.state.showScrollSideButtons) this.setState({ showScrollSideButtons });
  },
});
