import type { Contact } from '../contacts/contact';
import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { unreadCounterTypes } from '../foundation/constants';
import { METADATA } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { nuvra2ChatMessage } from '../foundation/messageConverters';
import { AHEAD_MS, type IncomingMessage } from './incomingMessages';
import { type NewMessageRow, rowTimes } from './messageRows';
import type { ReceiptProgress } from './receiptRules';

/** "known": it came before, perhaps by the journal. "refused": its sender is blocked, or the account has signed out. */
export type Outcome = 'stored' | 'known' | 'failed' | 'refused';

/** What a new message leaves behind on the phone. The journal's road uses the same rows and contact changes. */
export const storingIncoming = operations({
  async saveIncomingMessage(message: IncomingMessage): Promise<Outcome> {
    const { id, peer, record, timestamp } = message;
    const { accountId, showCallMeMaybeModal } = this.state;
    const session = this._session;
    if (showCallMeMaybeModal && !isSameAddress(peer, accountId)) this.setState({ showCallMeMaybeModal: false });
    this._forgetPushedMessage(peer);
    const row = this._incomingRow(message);
    if (await this._isStored(id)) return this._storeIncomingRow(message, row, true);
    // It comes after the deletion, even if its sender's clock is late: else it would lie where nobody looks.
    await this._reviveDeletedContactForActivity(peer, timestamp.getTime() + AHEAD_MS, 'message');
    if (!session.lasts || this.isBlockedUri(peer)) return 'refused';
    // Contacts first: if the app ends between the two, the journal brings the message again, and it counts once.
    const contacts = this._contactsOf(message);
    const isUnread = this._isUnread(message);
    for (const contact of contacts) {
      Object.assign(contact, this._changesByMessage(contact, message));
      if (isUnread) contact.unread = [...new Set([...contact.unread, id])];
    }
    if (!record) await Promise.all(contacts.map((one) => this.saveNuvraContact(one.uri, one, 'saveIncomingMessage')));
    const outcome = await this._storeIncomingRow(message, row, false);
    if (!session.lasts) return 'refused';
    if (outcome === 'stored') followStored(this, message);
    return outcome;
  },

  /** A row that is there already only takes a body that it lacks, unless the user wants it anew. */
  async _storeIncomingRow(
    { peer, record }: IncomingMessage,
    row: NewMessageRow,
    isStored: boolean,
    isRenewing = false,
  ): Promise<Outcome> {
    if (isStored) {
      await this._backfillEmptyMessageContent(row, isRenewing);
      return 'known';
    }
    if (record?.action === 'consumed') await forgetConsumption(this, record.messageId, peer);
    return this._insertMessageRow(row);
  },

  _incomingRow(message: IncomingMessage): NewMessageRow {
    const { accountId } = this.state;
    const { content, contentType, metadata, record } = message;
    const action = record?.action || null;
    return {
      account: accountId,
      msg_id: message.id,
      ...rowTimes(message.timestamp),
      encrypted: message.encrypted,
      content,
      content_encrypted: message.contentEncrypted,
      content_type: contentType,
      metadata,
      from_uri: message.peer,
      to_uri: accountId,
      direction: 'incoming',
      received: receivedAtFirst(message),
      related_action: action ?? this._gapsIn(message.id),
      related_msg_id: record?.messageId ?? null,
      disposition_notification: message.dispositionNotification.join(','),
      category: this._classifyMessageCategory(contentType, metadata, action, content),
      has_link: this._hasLinkInText(contentType, content),
    };
  },

  async _isStored(id: string): Promise<boolean> {
    const answer = this.ExecuteQuery('select 1 from messages where account = ? and msg_id = ?', [
      this.state.accountId,
      id,
    ]);
    // Storing it fails as well then, and says why.
    return answer.then(
      ({ rows }) => rows.length > 0,
      () => false,
    );
  },

  /** The sender's; whoever writes for the first time gets one, with the name that they gave. */
  _contactsOf({ peer, record, sender, timestamp }: IncomingMessage): Contact[] {
    const known = this.lookupContacts(peer);
    if (known.length > 0 || record) return known;
    const contact = this.newContact(peer, sender.displayName || null, { src: 'message' });
    if (!contact) return [];
    contact.timestamp = timestamp;
    this.contactIndex.expect(contact);
    return [contact];
  },

  /** What the message changes in a contact of its sender, beside what is unread. */
  _changesByMessage(contact: Contact, message: IncomingMessage): Partial<Contact> {
    const { isShown, timestamp } = message;
    return {
      name: contact.name || message.sender.displayName,
      timestamp: timestamp > contact.timestamp ? timestamp : contact.timestamp,
      direction: 'incoming',
      lastCallDuration: undefined,
      tags: contact.tags.includes('messages') ? contact.tags : [...contact.tags, 'messages'],
      ...(isShown && previewOf(this, message)),
    };
  },

  /** Unless the user has its chat before the eyes. */
  _isUnread({ contentType, isShown, peer }: IncomingMessage): boolean {
    const isSeen = this.state.appState === 'active' && this._isOpenChat(peer);
    return isShown && !isSeen && unreadCounterTypes.has(contentType);
  },

  /** The real message takes the place of what a push has shown. */
  _forgetPushedMessage(peer: string): void {
    this.setState(({ incomingMessage }) => {
      if (!Object.hasOwn(incomingMessage, peer)) return null;
      const { [peer]: _, ...others } = incomingMessage;
      return { incomingMessage: others };
    });
  },

  /** What was said about a file is noted with it, and a new one comes by itself. */
  _followContent({ file, peer, record }: IncomingMessage): void {
    if (record?.messageId) void this.updateMetadataFromRemote(record.messageId, record.action, record.value, peer);
    if (!file) return;
    this.autoDownloadFile(file);
    void this._applyPendingPeaks(file.transfer_id);
  },
});

/** Nobody hears of metadata. Of a message its sender hears once it is safe here, if they asked. */
function receivedAtFirst({ contentType, dispositionNotification }: IncomingMessage): ReceiptProgress {
  if (contentType === METADATA) return 2;
  return dispositionNotification.includes('positive-delivery') ? 0 : 1;
}

function previewOf(root: Nuvra, message: IncomingMessage): Pick<Contact, 'lastMessage' | 'lastMessageId'> | null {
  const { content, contentType, id } = message;
  if (!content || content.includes('-----BEGIN PGP MESSAGE-----')) return null;
  const preview = contentType.startsWith('text/') ? root.buildLastMessage(nuvra2ChatMessage(message)) : null;
  return { lastMessageId: id, ...(preview && { lastMessage: preview }) };
}

/** Only the newest counts. */
async function forgetConsumption(root: Nuvra, messageId: string | undefined, peer: string): Promise<void> {
  try {
    await root.ExecuteQuery(
      `delete from messages where account = ? and related_msg_id = ? and related_action = 'consumed' and from_uri = ?`,
      [root.state.accountId, messageId ?? null, root._chatAddress(peer)],
    );
  } catch (error) {
    timestampedLog('[message] older metadata was not removed:', (error as Error).message);
  }
}

function followStored(root: Nuvra, message: IncomingMessage): void {
  const { peer, record } = message;
  root._followContent(message);
  if (record) return;
  if (receivedAtFirst(message) === 0) void root.sendDispositionNotification(message, 'delivered', true);
  if (root._isOpenChat(peer)) void root.confirmRead(peer, 'incoming_message');
  void root.requestDndPermission();
}
