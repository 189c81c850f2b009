import { phoneBookByAddress } from '../contacts/loadRules';
import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { LOCATION_MESSAGE_EXPIRY_SECONDS } from '../foundation/constants';
import { LOCATION, METADATA } from '../foundation/contentTypes';
import { textOf } from '../foundation/outsideInput';
import { locationRelatedAction, locationStoredMetadata } from '../location/locationRecords';
import { rowTimes } from './messageRows';

const ARMOUR = '-----BEGIN PGP MESSAGE-----';
/** The app sends them by itself, or the user wants nothing to do with somebody. */
const quietLocations = new Set<unknown>(['location_stop', 'meeting_end', 'meeting_reject']);

/** `_carbon`: a location message that another device of the user has sent. */
export type OutgoingMessage = ChatMessage & { _carbon?: boolean };

/** What the user's own messages leave behind on the phone. */
export const outgoingRows = operations({
  /** The row waits to be sent, unless it is there already. Answers whether it is there. */
  async saveOutgoingMessage(
    address: string,
    message: OutgoingMessage,
    encrypted = 0,
    contentType = 'text/plain',
    writtenBy?: string,
  ): Promise<boolean> {
    const author = writtenBy ?? this.state.accountId;
    const isLocation = contentType === LOCATION;
    const metadata = isLocation ? locationStoredMetadata(message.metadata) : message.metadata;
    const metadataText = metadata && Object.keys(metadata).length > 0 ? JSON.stringify(metadata) : null;
    const action = isLocation
      ? locationRelatedAction(message.metadata)
      : contentType === METADATA
        ? textOf(message.metadata['action'])
        : null;
    const expires = isLocation || message.metadata['locationAnnouncement'] === true;
    const content = message.html ?? message.text ?? null; // beside HTML, the text is only how it reads
    if (contentType !== METADATA && author === this.state.accountId) void this.saveOutgoingChatUri(address, message);
    const outcome = await this._insertMessageRow({
      account: author,
      msg_id: message._id,
      ...rowTimes(message.createdAt),
      content,
      content_type: contentType,
      metadata: metadataText,
      from_uri: author,
      to_uri: address,
      direction: 'outgoing',
      pending: message._carbon ? 0 : 1,
      encrypted,
      related_msg_id: action === null ? null : textOf(message.metadata.messageId),
      related_action: action,
      expire: expires ? Math.floor(Date.now() / 1000) + LOCATION_MESSAGE_EXPIRY_SECONDS : 0,
      category: this._classifyMessageCategory(contentType, metadataText, action, content),
    });
    return outcome === 'stored' || outcome === 'known';
  },

  /** The newest message moves the peer's contact up in the list. Whoever sends has not read anything by it. */
  async saveOutgoingChatUri(address: string, message: ChatMessage): Promise<void> {
    const { createdAt: timestamp, metadata } = message;
    if (metadata.call_recording || metadata.silent_support) return;
    const isLocation = message.contentType === LOCATION;
    if (isLocation && (metadata['isUpdate'] || quietLocations.has(metadata['action']))) return;
    // Before they are loaded, every contact would look like a new one.
    await this.waitForContactsLoaded();
    if (!isLocation) await this._reviveAddressee(address);
    const known = this.lookupContact(address);
    const contact = known ?? this.lookupContact(address, true);
    if (!contact) return;
    // The chat was opened under that name.
    if (!known) this._takeFromPhoneBook(contact, phoneBookByAddress(this.state.contacts));
    if (!isLocation && contact.uri !== this.state.accountId) this.lookupPublicKey(contact);
    const preview = message.text?.includes(ARMOUR) ? null : this.buildLastMessage(message);
    if (preview) Object.assign(contact, { lastMessage: preview, lastMessageId: message._id });
    if (!contact.tags.includes('messages')) contact.tags = [...contact.tags, 'messages'];
    if (!known || timestamp > contact.timestamp)
      Object.assign(contact, { timestamp, direction: 'outgoing', lastCallDuration: undefined });
    await this.saveNuvraContact(contact.uri, contact, 'saveOutgoingChat'); // `address` may be a further one of theirs
  },
});
