import type { ChatMessage } from '../../foundation/chatMessage';
import { timestampedLog } from '../../foundation/log';
import type { KeyboardFrame } from '../../platform/app';
import { phone } from '../../platform/phone';
import { chatOperations } from './chatOperations';

export const lifecycle = chatOperations({
  _begin(): void {
    const { contactMessages, selectedContact } = this.props;
    const received = `received ${contactMessages.length} messages for ${selectedContact?.uri}`;
    timestampedLog(`[contactMessages] ChatBox mount — ${received} — by contentType: ${countedTypes(contactMessages)}`);
    this._resumeDraft();
    this.owned.add(phone.app.onBack(this.backPressed));
    this.owned.add(phone.keyboard.onShow(this._keyboardDidShow));
    this.owned.add(phone.keyboard.onHide(this._keyboardDidHide));
    if (selectedContact && contactMessages.length > 0) this._firstMessagesCame();
  },

  /** What has made room for the chat comes back, and the keyboard goes with its field. */
  _end(): void {
    phone.keyboard.dismiss();
    const { contactStopShare, setFullScreen, stopAudioPlayerFunc } = this.props;
    const { fullScreenHtml, fullScreenLocation, sharingMessages, viewer } = this.state;
    if (fullScreenHtml ?? fullScreenLocation ?? viewer) setFullScreen(false);
    if (this._pick || sharingMessages.length > 0) contactStopShare();
    this._pick = null;
    this._leaveDraft();
    stopAudioPlayerFunc();
    this.owned.release();
  },

  /** True when the press was dealt with here. */
  backPressed(): boolean {
    const { emojiPickerVisible } = this.state;
    if (emojiPickerVisible) this.closeEmojiPicker();
    return emojiPickerVisible;
  },

  _keyboardDidShow({ height, top }: KeyboardFrame): void {
    const covered = Math.round(phone.window.size().height - top);
    this.setState({ keyboardOverlap: Math.min(Math.max(0, covered), Math.round(height)) });
  },

  _keyboardDidHide(): void {
    this.setState({ keyboardOverlap: 0 });
    this.textInputRef.current?.blur();
  },
});

/** "text/html=1, text/plain=3" */
function countedTypes(messages: readonly ChatMessage[]): string {
  const counts = new Map<string, number>();
  for (const { contentType } of messages) counts.set(contentType, (counts.get(contentType) ?? 0) + 1);
  const types = [...counts].map(([type, count]) => `${type}=${count}`);
  return types.toSorted().join(', ') || '(none)';
}
