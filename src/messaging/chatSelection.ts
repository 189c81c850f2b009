import { isConferenceCall } from '../calls/callKinds';
import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isPhoneNumber } from '../foundation/addresses';
import { timestampedLog } from '../foundation/log';

/** Opening and closing the chat with a contact. */
export const chatSelection = operations({
  /** For an address as the user typed it. */
  async createChatContact(typed: string): Promise<void> {
    const address = typed.includes('@') || isPhoneNumber(typed) ? typed : `${typed}@${this.state.defaultDomain}`;
    // A new number begins in its one form, or the answers would stand in another chat.
    const contact = this.lookupContact(address) ?? this.lookupContact(this._abStoredUri(address), true, true);
    if (!contact) return;
    this.setState({ selectedContact: contact });
    if (this._lacksKey(contact)) this.lookupPublicKey(contact);
    presentRequestsOf(this, contact);
  },

  /** Opens the chat, or goes back to the running call with that contact; null closes the chat. */
  selectContact(contact: Contact | null): void {
    const { callContact, currentCall, selectedContact } = this.state;
    if (contact?.unread.length)
      timestampedLog('[unread] selectContact', contact.uri, `— unread ids (${contact.unread.length}):`, contact.unread);
    if (contact) void this._readHere(contact.uri).catch(() => undefined);
    if (contact && currentCall?.state === 'established' && callContact?.uri === contact.uri) {
      this.setState({ selectedContact: contact, callContact: contact });
      this.changeRoute(isConferenceCall(currentCall) ? '/conference' : '/call', 'select_active_call_contact');
      return;
    }
    if (contact !== selectedContact) this.setState({ pinned: false });
    this.setState({ selectedContact: contact });
    this.initialChatUri = null;
    if (!contact) return;
    if (this._lacksKey(contact)) this.lookupPublicKey(contact, { speculative: true });
    presentRequestsOf(this, contact);
  },

  /** For an address from outside, such as a notification's sender. */
  selectChatContact(address: string): void {
    const contact = this.lookupContact(address, true, true);
    if (!contact) return;
    this.selectContact(contact);
    this.initialChatUri = address;
  },

  /** For a chat that must not wait until everything is loaded. */
  _openChatAtOnce(address: string): void {
    this.selectChatContact(address);
    this._fastLoadInitialMessages(address).catch((error: Error) => console.warn('[chat-fast] threw:', error.message));
  },

  _lacksKey({ publicKey, uri }: Contact): boolean {
    return !publicKey && uri !== this.state.accountId;
  },
});

/** What the contact asked while its chat was closed; on the next turn, when the chat is open. */
function presentRequestsOf(root: Nuvra, { uri }: Contact): void {
  if (root._locationEngine.pendingMeetingRequests.has(uri))
    root.owned.after(0, () => root._presentMeetingRequestForUri(uri));
  if (root._locationEngine.pendingLocationRequests.has(uri))
    root.owned.after(0, () => root._presentLocationRequestModalForUri(uri));
}
