import type { Contact } from '../contacts/contact';
import { hasTag, without } from '../contacts/contactTags';
import { operations } from '../core/operations';
import { isConferenceUri } from '../foundation/addresses';
import { rowsOf } from '../foundation/database';
import { isAudio } from '../foundation/fileKinds';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import type { Row } from '../platform/database';
import { FILE, LOCATION } from './contentTypes';
import { rowDate } from './messageRows';
import { canonicalPeerUri } from './peerAddresses';

const FAILED_TO_DECRYPT = 3;

/** Files that still have to be decrypted were not seen yet. */
const UNCONFIRMED = `
  select msg_id, from_uri, content_type, metadata, encrypted, disposition_notification, timestamp, unix_timestamp
  from messages
  where account = ? and from_uri in (select value from json_each(?)) and to_uri = ?
    and received < 2 and direction = 'incoming' and system is null and ifnull(deleted, 0) = 0
    and ifnull(related_action, '') not in ('location_update', 'meeting_update')
    and (encrypted <> 1 or (content_type = '${LOCATION}' and related_action is not null))`;

/** What happens when the user has a conversation before the eyes, here or on another device. */
export const readingConversations = operations({
  async confirmRead(address: string, reason: string): Promise<void> {
    const { appState, decryptingMessages, defaultConferenceDomain } = this.state;
    if (appState === 'background' || !address.includes('@')) return;
    const isRoom = isConferenceUri(address, defaultConferenceDomain);
    // Whoever decrypts them calls again at the end.
    if (!isRoom && decryptingMessages[address]?.length) return;
    timestampedLog('[message] read', address, reason);
    if (isRoom) this._nativeResetUnread(address);
    const confirmed = !isRoom && (await this._confirmMessages(address));
    const cleared = await this._clearUnread(address);
    if (confirmed || cleared) this.addJournal(address, 'readConversation');
  },

  /** Answers whether there was anything to confirm. What can't go out now waits for the next time. */
  async _confirmMessages(address: string): Promise<boolean> {
    const { accountId, selectedContact } = this.state;
    const addresses =
      selectedContact && this._isOpenChat(address) ? this.getAllContactUris(selectedContact) : [address];
    const senders = JSON.stringify([...new Set(addresses.map(canonicalPeerUri))]);
    try {
      const result = await this.ExecuteQuery(UNCONFIRMED, [accountId, senders, canonicalPeerUri(accountId)]);
      return rowsOf(result).filter(this._confirmMessage).length > 0;
    } catch (error) {
      timestampedLog('[message] unread messages could not be read:', (error as Error).message);
      return false;
    }
  },

  _confirmMessage(row: Row): boolean {
    const id = String(row['msg_id']);
    const asked = String(row['disposition_notification'] ?? '');
    const saveOnly = asked !== '' && !asked.split(',').includes('display');
    if (this.messagesConfirmedRead.has(id) || isSound(row) || !(saveOnly || this.canSend())) return false;
    const receipt = {
      id,
      sender: { uri: String(row['from_uri']) },
      timestamp: rowDate(row),
      contentType: String(row['content_type']),
      metadata: row['metadata'],
      saveOnly,
    };
    const state = row['encrypted'] === FAILED_TO_DECRYPT ? 'error' : 'displayed';
    void this._tellOnce(receipt, state);
    return true;
  },

  /** The user has read it on another device, which told the sender. */
  readConversation(address: string): void {
    void this.resetUnreadCount(address);
  },

  async resetUnreadCount(address: string): Promise<void> {
    await this._clearUnread(address);
  },

  /** Answers whether anything was unread. */
  async _clearUnread(address: string): Promise<boolean> {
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

/** A voice message counts as seen once it was played. */
function isSound({ content_type, metadata }: Row): boolean {
  if (content_type !== FILE) return false;
  try {
    const file = JSON.parse(String(metadata)) as Partial<FileTransferMetadata>;
    return isAudio(file.filename, file.filetype);
  } catch {
    return false;
  }
}

/** The list itself when nothing in it changes. */
function withoutUnread(contacts: Contact[], ids: ReadonlySet<string>): Contact[] {
  const isMarked = ({ id, unread }: Contact): boolean => unread.length > 0 && ids.has(id);
  if (!contacts.some(isMarked)) return contacts;
  return contacts.map((contact) => (isMarked(contact) ? { ...contact, unread: [] } : contact));
}
