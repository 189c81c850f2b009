import { operations } from '../../core/operations';
import type { ChatMessage } from '../../foundation/chatMessage';
import { newestFirst } from './messageRules';

/** The messages of the chat that is open. */
export const shownList = operations({
  /** Runs whenever the list is replaced. */
  _indexShownMessages(): void {
    this.contactMessageIndex = Object.fromEntries(this.state.contactMessages.map((message) => [message._id, message]));
  },

  /** Empty unless the address belongs to the contact whose chat is open. */
  _messagesFor(address: string): ChatMessage[] {
    return this._isOpenChat(address) ? this.state.contactMessages : [];
  },

  /** A copy, under the open contact's address. */
  _messagesMap(): Record<string, ChatMessage[]> {
    const { selectedContact, contactMessages } = this.state;
    return selectedContact ? { [selectedContact.uri]: [...contactMessages] } : {};
  },

  _isOpenChat(address: string): boolean {
    const { selectedContact } = this.state;
    if (!selectedContact) return false;
    const addresses = this.getAllContactUris(selectedContact);
    return addresses.includes(address) || addresses.includes(this._chatAddress(address));
  },

  _isShown(id: string): boolean {
    return !!id && Object.hasOwn(this.contactMessageIndex, id);
  },

  _shownMessage(id: string): ChatMessage | null {
    return this._isShown(id) ? this.contactMessageIndex[id]! : null;
  },

  /** A push can't tell when a text was written: with its time, it finds its place. */
  _patchContactMessage(id: string, message: ChatMessage): boolean {
    if (!message || !this._isShown(id)) return false;
    const isMoved = this.contactMessageIndex[id]!.createdAt.getTime() !== message.createdAt.getTime();
    this.setState(({ contactMessages }) => {
      const patched = contactMessages.map((shown) => (shown._id === id ? message : shown));
      return { contactMessages: isMoved ? patched.sort(newestFirst) : patched };
    });
    return true;
  },

  /** False for another chat, and for what is shown already. */
  _appendContactMessage(address: string, message: ChatMessage): boolean {
    if (!message._id || !this._isOpenChat(address) || this._isShown(message._id)) return false;
    this.setState(({ contactMessages }) => ({
      contactMessages: this._buildContactMessages([...contactMessages, message]),
    }));
    return true;
  },

  _removeContactMessage(id: string): boolean {
    return this._removeContactMessages([id]);
  },

  _removeContactMessages(ids: string[]): boolean {
    for (const id of ids) this._removedWhileReading.add(id);
    this._forgetPushedMessages(ids);
    this._endAnswersTo(({ _id }) => ids.includes(_id));
    const shown = new Set(ids.filter(this._isShown));
    if (shown.size === 0) return false;
    this.setState(({ contactMessages }) => ({ contactMessages: contactMessages.filter(({ _id }) => !shown.has(_id)) }));
    return true;
  },

  /** What was taken back can't be answered any more, nor read where the answer is being written. */
  _endAnswersTo(isGone: (message: ChatMessage, address: string) => boolean): void {
    for (const [address, draft] of this._drafts)
      if (draft.replyingTo && isGone(draft.replyingTo, address))
        this._drafts.set(address, { ...draft, replyingTo: null });
  },

  /** Sorts the list anew and lays the metadata over it. */
  _syncContactMessagesToLegacy(): void {
    this.setState(({ selectedContact, contactMessages }) => ({
      contactMessages: selectedContact ? this._buildContactMessages(contactMessages) : [],
    }));
  },
});
