import type { ChatMessage } from '../../foundation/chatMessage';
import { FILE, METADATA } from '../../foundation/contentTypes';
import { phone } from '../../platform/phone';
import { chatOperations } from './chatOperations';
import { nothingWritten } from './chatState';
import { type Note, noteMessage, textMessage } from './outgoingMessages';

export const sending = chatOperations({
  /** The send button, or Enter. Pictures that wait can go without a word. */
  _sendWritten(): void {
    const text = this.state.text.trim();
    if (text || this.state.sharingMessages.length > 0) this.onSendMessage([textMessage(text)]);
  },

  /** While pictures wait to be sent, the text is their caption. */
  onSendMessage(messages: ChatMessage[]): void {
    this.closeEmojiPicker();
    if (this.state.sharingMessages.length > 0) return void this.sharePendingFiles();
    this._sendTexts(messages, this.state.replyingTo);
    this._write(nothingWritten);
  },

  /** What is being written waits. */
  quickReact(message: ChatMessage, emoji: string): void {
    this._sendTexts([textMessage(emoji, { isReaction: true })], message);
  },

  /** The other side must know what is answered before it gets the answer. */
  _sendTexts(messages: ChatMessage[], answered: ChatMessage | null): void {
    const { selectedContact } = this.props;
    if (!selectedContact?.uri) return;
    const now = new Date();
    for (const message of messages) {
      if (answered) this._say({ messageId: message._id, action: 'reply', value: answered._id }, now);
      message.encrypted = selectedContact.publicKey ? 2 : 0;
      void this._sendText(message);
    }
    this.setState(({ justSent }) => ({ justSent: [...messages.toReversed(), ...justSent] }), this.scrollToBottom);
  },

  /** A text that the phone can't keep goes back to where it was written. */
  async _sendText(message: ChatMessage): Promise<void> {
    const isKept = await this.props.sendMessage(this.props.selectedContact!.uri, message);
    this.setState(({ justSent }) => ({ justSent: justSent.filter(({ _id }) => _id !== message._id) }));
    if (!isKept) this._write({ text: `${message.text}\n${this._draft.text}`.trim() });
  },

  _say(note: Note, time: Date, address?: string): void {
    const peer = address ?? this.props.selectedContact!.uri;
    void this.props.sendMessage(peer, noteMessage(note, peer, time), METADATA);
  },

  /** An edited text is a new message at the old one's time. Only once the phone has it does the old one go. */
  async sendEditedMessage(message: ChatMessage, text: string): Promise<void> {
    const { deleteMessage, pinMessage, selectedContact, sendMessage } = this.props;
    if (!selectedContact) return;
    if (message.contentType === FILE) return this._saveCaption(message, text);
    if (!text.trim()) return; // a message that says nothing could be neither read nor deleted
    // What somebody else wrote stays as it is.
    if (message.direction === 'incoming') return this._sendText(textMessage(text));
    const id = phone.crypto.uuid();
    const answered = this.replyMessages.get(message._id);
    if (answered) this._say({ messageId: id, action: 'reply', value: answered }, new Date());
    const edited: ChatMessage = { ...message, _id: id, key: id, text, html: null, user: {} };
    if (!(await sendMessage(selectedContact.uri, edited))) return;
    if (message.pinned) await pinMessage(id);
    await deleteMessage(message._id, selectedContact.uri, true, false, 'user:edit-resend');
  },

  /** Of a burst of pictures, those that are selected get it. */
  _saveCaption({ _id }: ChatMessage, caption: string): void {
    const ticked = this._tickedIn(this.bursts.imageGroups.get(_id) ?? []);
    const now = new Date();
    for (const messageId of ticked.length > 0 ? ticked : [_id])
      this._say({ messageId, action: 'label', value: caption }, now);
  },

  /** How a picture was left: the other side sees it the same way up. */
  saveRotation(id: string, degrees: number): void {
    const message = this.renderMessages.find(({ _id }) => _id === id);
    if (!message) return console.log('Message id not found', id);
    const { receiver, sender } = message.metadata;
    const address = (message.direction === 'outgoing' ? receiver : sender)?.uri;
    if (!address) return console.log('Message uri not found', id);
    if (this._rotationOf(message) !== degrees)
      this._say({ messageId: id, action: 'rotation', value: degrees }, new Date(), address);
  },
});
