import type { Contact } from '../contacts/contact';
import { hasTag, without } from '../contacts/contactTags';
import { operations } from '../core/operations';
import { isConferenceUri } from '../foundation/addresses';
import { timestampedLog } from '../foundation/log';

/** What happens when the user has a conversation before the eyes, here or on another device. */
export const readingConversations = operations({
  async confirmRead(address: string, reason: string): Promise<void> {
    const { appState, decryptingMessages, defaultConferenceDomain } = this.state;
    if (appState === 'background') return;
    const isRoom = isConferenceUri(address, defaultConferenceDomain);
    // Whoever decrypts them calls again at the end.
    if (!isRoom && decryptingMessages[address]?.length) return;
    timestampedLog('[message] read', address, reason);
    if (isRoom) this._nativeResetUnread(address);
    const confirmed = !isRoom && (await this._confirmMessages(address));
    const cleared = await this.resetUnreadCount(address);
    // What comes into the open chat is no news here, and still is on the other devices.
    if (confirmed || cleared || reason === 'incoming_message') this.addJournal(address, 'readConversation');
  },

  /** The user has read it on another device, which told the sender. */
  readConversation(address: string): void {
    this._noteReadMeanwhile(address);
    // The newest message may still be on its way into the conversation.
    void this._inTurn(address, () => this.resetUnreadCount(address));
  },

  /** Of what the user has before the eyes the other devices hear as well. A chat may also open while nobody looks. */
  async _readHere(address: string): Promise<void> {
    if (this.state.appState === 'background') return;
    if (await this.resetUnreadCount(address)) this.addJournal(address, 'readConversation');
  },

  /** Answers whether anything was unread. */
  async resetUnreadCount(address: string): Promise<boolean> {
    this.outgoingNotifications.delete(address);
    const contacts = this.lookupContacts(address);
    const marked = contacts.filter((contact) => contact.unread.length > 0 || hasTag(contact, 'missed'));
    const seen = new Set(contacts.flatMap(({ lastCallId, unread }) => [lastCallId, ...unread]));
    const ids = new Set(contacts.map(({ id }) => id));
    const saved = Promise.all(marked.map(this._saveAsRead));
    this.setState(
      ({ allContacts, missedCalls }) => ({
        allContacts: withoutUnread(allContacts, ids),
        missedCalls: missedCalls.some((id) => seen.has(id)) ? missedCalls.filter((id) => !seen.has(id)) : missedCalls,
      }),
      this.updateTotalUnread,
    );
    await saved;
    return marked.length > 0;
  },

  async _saveAsRead(contact: Contact): Promise<void> {
    const wasMissed = hasTag(contact, 'missed');
    contact.unread = [];
    contact.tags = without(contact.tags, 'missed');
    await this.saveNuvraContact(contact.uri, contact, 'resetUnreadCount');
    if (wasMissed && contact.remote_id) void this.replicateGroup(contact, { only: ['missed'] });
  },
});

/** The list itself when nothing in it changes. */
function withoutUnread(contacts: Contact[], ids: ReadonlySet<string>): Contact[] {
  const isMarked = ({ id, unread }: Contact): boolean => unread.length > 0 && ids.has(id);
  if (!contacts.some(isMarked)) return contacts;
  return contacts.map((contact) => (isMarked(contact) ? { ...contact, unread: [] } : contact));
}
