import type { Contact } from '../contacts/contact';
import { tellActiveChat } from '../core/nativeModules';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { AppState } from '../core/state';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';

/** The chat's screen opens first, and its messages come into it. */
const LOAD_AFTER_MS = 100;

const isSaved = (contact: Contact, contacts: readonly Contact[]): boolean => {
  const address = contact.uri.toLowerCase();
  return contacts.some(
    ({ id, uri, uris }) => id === contact.id || [uri, ...uris].some((one) => one.toLowerCase() === address),
  );
};

export const chatOpened = operations({
  /** Another object for the same address is the same chat: it is only drawn anew. */
  _chatOpened(before: AppState): void {
    const contact = this.state.selectedContact;
    if (!contact) return;
    if (this.state.searchContacts) this.setState({ searchContacts: false });
    if (before.selectedContact?.uri === contact.uri) return;
    // What the chat before it showed must not be read under this name.
    this.setState({ contactMessages: [], locationData: {}, messageZoomFactor: 1, totalMessageExceeded: false });
    const since = this.state;
    this.owned.after(LOAD_AFTER_MS, () => {
      const { selectedContact } = this.state;
      if (selectedContact?.uri !== contact.uri) return; // closed again, or another one has followed
      this._tellOpenChat();
      this._nativeResetUnread(contact.uri);
      this.messagesConfirmedRead.clear();
      void this.getMessages(selectedContact, { origin: 'selectedContact changed', since });
    });
    logOpenedChat(this, contact);
  },

  /** Else the phone would announce what the user is reading, or keep quiet about what nobody sees. */
  _tellOpenChat(): void {
    const isSeen = phone.app.state() === 'active';
    tellActiveChat((isSeen && this.state.selectedContact?.uri) || null);
  },
});

function logOpenedChat(root: Nuvra, contact: Contact): void {
  const { id, lastMessageId, publicKey, remote_id, timestamp, uri } = contact;
  const inPhoneBook = (): boolean => root.lookupABContacts(uri).length > 0;
  const facts = {
    source: isSaved(contact, root.state.allContacts) ? 'saved' : inPhoneBook() ? 'address-book' : 'ad-hoc',
    contact_id: id,
    remote_id,
    lastTs: timestamp,
    lastMessageId,
    hasPublicKey: Boolean(publicKey),
  };
  const words = Object.entries(facts).flatMap(([name, value]) => [`${name}=`, value]);
  timestampedLog('selected [contact] changed', uri, ...words);
}
