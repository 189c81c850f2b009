import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isSupportReport } from '../diagnostics/supportFile';
import { isConferenceUri } from '../foundation/addresses';
import type { ChatMessage } from '../foundation/chatMessage';
import { contentBumpsRecency, FILE, isControlType, LOCATION, METADATA, PRIVATE_KEY } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { nuvra2ChatMessage } from '../foundation/messageConverters';
import { oldLocation } from '../location/locationEnvelope';
import type { JournalEntry, Message } from '../nuvrartc/types';
import { writtenAt } from './incomingMessages';
import { ownDeviceTypes } from './messageHandlers';
import { isLocationAction, parseMetadataRecord } from './metadataRecords';
import { readOwnCopy } from './ownCopies';

/** The road of what the user sends from other devices: this one follows, as if it had been sent here. */
export const ownDeviceMessages = operations({
  async outgoingMessage(message: Message): Promise<void> {
    const taken = followOtherDevice(this, message);
    this._ownCopiesUnderway.add(taken);
    await taken;
    this._ownCopiesUnderway.delete(taken);
  },

  async _takeOwnCopy(sent: Message, text: string | null): Promise<void> {
    const id = this._isOwnAddress(sent.receiver) ? sent.id : await this._idHere(sent.id, sent.receiver);
    const message = { ...sent, id, timestamp: writtenAt(sent) } as Message;
    const peer = this._rerouteCallRecording(message, text) ?? message.receiver;
    if (message.contentType === METADATA) return takeOwnRecord(this, message, text, peer);
    const copy = readOwnCopy(message, text, this.state.accountId);
    if (!copy) return timestampedLog('[message]', message.id, 'sent from another device can not be read');
    const encrypted = text === null ? 0 : 2;
    const shown = { ...nuvra2ChatMessage(copy.message, copy.content, copy.direction), encrypted };
    const contacts = isSupportReport(peer, shown) ? [] : await contactsOfReceiver(this, peer, message.timestamp);
    if ((await this._storeOwnCopy(copy, encrypted)) !== 'stored') return;
    for (const contact of contacts) {
      Object.assign(contact, this._changesByOwnMessage(contact, message, shown));
      void this.saveNuvraContact(contact.uri, contact, 'outgoingMessage');
    }
    this._appendContactMessage(peer, shown);
  },

  /** Whoever the user has written to from another device for the first time gets a contact here too. */
  _contactsWrittenTo(peer: string, timestamp: Date): Contact[] {
    const known = this.lookupContacts(peer);
    if (known.length > 0 || this._isOwnAddress(peer)) return known;
    const contact = this.newContact(peer, null, { src: 'message' });
    if (!contact) return [];
    Object.assign(contact, { name: '', timestamp });
    this.contactIndex.expect(contact);
    return [contact];
  },

  /** What a message of the user's changes in a contact who got it. */
  _changesByOwnMessage(contact: Contact, message: Message | JournalEntry, shown: ChatMessage): Partial<Contact> {
    const { contentType, id, receiver, timestamp } = message;
    const isQuiet =
      contentType === FILE && this._isOwnAddress(receiver) && this._looksLikeCallRecording(shown.metadata);
    const moves = !isQuiet && contentBumpsRecency(contentType) && timestamp > contact.timestamp;
    const preview = contentType.startsWith('text/') ? this.buildLastMessage(shown) : null;
    return {
      direction: 'outgoing',
      ...(moves && { timestamp }),
      lastMessageId: id,
      ...(preview && { lastMessage: preview }),
    };
  },
});

async function followOtherDevice(root: Nuvra, message: Message): Promise<void> {
  const opening = root._openBody(message);
  await root._inTurn(message.receiver, async (session) => {
    const { content, contentType, id, sender, state } = message;
    const handle = ownDeviceTypes.get(contentType);
    if (isControlType(contentType)) return root._handleAccountStorageMessage(message, 'carbon');
    if (handle) return void (await handle(root, message, content));
    if (content.startsWith('?OTR') || isConferenceUri(sender.uri, root.state.defaultConferenceDomain)) return;
    if (contentType === PRIVATE_KEY && root._isOwnAddress(sender.uri)) return root.handleRemotePrivateKey(content);
    if (contentType === LOCATION) return void (await root._renderOwnLocationCarbon(message));
    if (contentType === FILE && state) void root.outgoingMessageStateChanged(id, state);
    const opened = await opening;
    if (!session.lasts) return;
    // The journal brings it again once there is a key for it.
    if (opened.why) return timestampedLog('[message]', id, 'sent from another device:', opened.why);
    await root._joined(message, opened.text, root._takeOwnCopy);
  });
}

/** A new one is stored before its message: the journal makes none for what is here already. */
async function contactsOfReceiver(root: Nuvra, peer: string, timestamp: Date): Promise<Contact[]> {
  const isNew = root.lookupContacts(peer).length === 0;
  const contacts = root._contactsWrittenTo(peer, timestamp);
  if (isNew) for (const one of contacts) await root.saveNuvraContact(one.uri, one, 'outgoingMessage:autoCreate');
  return contacts;
}

async function takeOwnRecord(root: Nuvra, message: Message, text: string | null, peer: string): Promise<void> {
  const body = text ?? message.content;
  const record = parseMetadataRecord(body);
  if (!record) return;
  const { action } = record;
  const { accountId } = root.state;
  const place = isLocationAction(action) ? oldLocation(record) : null;
  if (place && text !== null && action === 'location') root._mirrorStampFromSelfEcho(peer, place);
  if (text !== null && (action === 'meeting_end' || (action === 'location' && record['isUpdate']))) return;
  if (place) root._followOwnPosition(place.uri ?? peer, place);
  else root.handleMessageMetadata(accountId, body);
  await root.saveOutgoingMessageSql(message, text, text !== null);
}
