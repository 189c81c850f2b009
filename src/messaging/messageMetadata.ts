import type { MessageMetadata } from '../contacts/contact';
import { withChange } from '../contacts/contactLists';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import {
  isLocationAction,
  maySay,
  type MetadataRecord,
  parseMetadataRecord,
  recordsOf,
  withRecord,
} from './metadataRecords';

/** Applies what the user, here or on another device, and peers say about messages. */
export const messageMetadata = operations({
  /** Without a sender it is the user's own. */
  handleMessageMetadata(peer: string, body: string, remoteSender: string | null = null): void {
    const record = parseMetadataRecord(body);
    if (!record || isLocationAction(record.action)) return;
    const sender = remoteSender && !this._isOwnAddress(remoteSender) ? remoteSender : null;
    switch (record.action) {
      // The next two are for the user's own devices: a peer must not move recordings or switch anything off.
      case 'call_recording':
        if (!sender) void this.placeCallRecording(record);
        return;
      case 'autoanswer':
        if (!sender) leaveAutoAnswer(this, record);
        return;
      case 'conference_request':
        return noteConferenceRequest(this, record, peer, sender);
      case 'conference_request_reject':
        if (sender && !this._journalBulk) this._noteRejectedConferenceRequest(sender, record);
        return;
      default:
        noteAboutMessage(this, record, peer, sender);
    }
  },

  /** A caption comes long before its picture: if the chat was opened in between, only the disk has it. */
  async _addStoredRecords(peer: string, messageId: string): Promise<void> {
    if (!this._isOpenChat(peer) || recordsOf(this.state.messagesMetadata, messageId).length > 0) return;
    const conversation = { account: this.state.accountId, addresses: this._addressesOf(peer) };
    const records = await this._readRecords(conversation, [{ msg_id: messageId }]);
    if (this._isOpenChat(peer)) records.forEach(this._addToOpenChat);
  },

  _addToOpenChat(record: MessageMetadata): void {
    const { accountId, selectedContact: open } = this.state;
    this.setState(
      ({ allContacts, messagesMetadata: shown, selectedContact }) => {
        if (!selectedContact || selectedContact.id !== open?.id) return null;
        const messagesMetadata = withRecord({ ...selectedContact.messagesMetadata, ...shown }, record, accountId);
        return (
          messagesMetadata && {
            messagesMetadata,
            selectedContact: { ...selectedContact, messagesMetadata },
            allContacts: withChange(allContacts, selectedContact.id, { messagesMetadata }),
          }
        );
      },
      () => redrawWithMetadata(this, record.messageId),
    );
  },
});

/** Of all the user's devices, the one on which it was turned on last answers by itself. */
function leaveAutoAnswer(root: Nuvra, { device, uri, value }: MetadataRecord): void {
  if (value !== true || !device || device === root.deviceId) return;
  const contact = root.lookupContact(uri ?? '');
  if (contact?.localProperties?.autoanswer) root.toggleAutoAnswer(contact, false);
}

function noteConferenceRequest(root: Nuvra, record: MetadataRecord, peer: string, sender: string | null): void {
  if (root._journalBulk) return;
  if (!sender) root._noteOutgoingConferenceRequest(record.uri ?? peer, record);
  else if (record.in_reply_to) root._noteAcceptedConferenceRequest(sender, record);
  else root._noteIncomingConferenceRequest(sender, record);
}

/** For a chat that is closed, the stored record counts when it opens. */
function noteAboutMessage(root: Nuvra, record: MetadataRecord, peer: string, sender: string | null): void {
  const { accountId } = root.state;
  const { action, messageId, value } = record;
  if (!messageId) return;
  // What peers say of a file was applied when it was stored.
  if (!sender) void root.updateMetadataFromRemote(messageId, action, value, accountId);
  if (!root._isOpenChat(sender ? peer : (record.uri ?? peer))) return;
  const said = { metadataId: '', timestamp: Date.now(), ...record, messageId, author: sender ?? accountId };
  const message = root._shownMessage(messageId);
  if (!message || maySay(said, message, accountId)) root._addToOpenChat(said);
}

function redrawWithMetadata(root: Nuvra, messageId: string): void {
  const shown = root._shownMessage(messageId);
  const changed = shown && root._overlayMessage(shown, root.state.messagesMetadata);
  if (changed && changed !== shown) root._patchContactMessage(messageId, changed);
}
