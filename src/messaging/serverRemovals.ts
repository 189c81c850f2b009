import type { Contact } from '../contacts/contact';
import { exchangedWith } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { deletedConversations, removedConversations } from '../sync/removalNotes';
import { rowDate } from './messageRows';
import { canonicalPeerUri } from './peerAddresses';

export interface RemovedMessage {
  id: string;
  sender: { uri: string };
  receiver: string;
}

/** What was removed elsewhere: by a peer, or on another device of the user. */
export const serverRemovals = operations({
  async removeMessage(message: RemovedMessage, address: string | null = null): Promise<void> {
    const { id, receiver, sender } = message;
    if (this._isBlockedRemover(sender.uri)) return;
    this._journalSync?.removed.push(message); // it may be among what was fetched and is not yet stored
    const peer = address ?? (this._isOwnAddress(sender.uri) ? receiver : sender.uri);
    // The message itself may still be on its way into the conversation.
    await this._inTurn(peer, async () => {
      this._forgetPieces(id, sender.uri);
      const here = await this._noteTakenBack(id, sender.uri, peer);
      if (!(await this._allowRemoval(sender.uri, here))) return;
      this._locationEngine.stopSharesRepliesTo(here);
      await this.deleteMessage(here, peer, false, false, 'peer:removeMessage');
    });
  },

  /** Whoever was blocked for what they wrote can't take it away. */
  _isBlockedRemover(remover: string): boolean {
    return !this._isOwnAddress(remover) && this.isBlockedUri(remover);
  },

  /** No backup brings back what its writer took back. Answers the message's id on this phone, which may never have had it. */
  async _noteTakenBack(id: string, remover: string, peer: string): Promise<string> {
    if (!this._isOwnAddress(remover))
      await this._noteRemoved(this.state.accountId, 'taken back', [[id, remover]]).catch((error: Error) =>
        timestampedLog('[message]', id, 'is not remembered as taken back:', error.message),
      ); // on a full phone it must go all the same
    return this._idHere(id, peer);
  },

  /**
   * Peers take back only what they wrote, and no note of a call. Perhaps it was edited: then the new text will stand in its
   * place.
   */
  async _allowRemoval(remover: string, id: string): Promise<boolean> {
    if (this._isOwnAddress(remover)) return true;
    const result = await this.ExecuteQuery(
      `select timestamp, unix_timestamp from messages
       where account = ? and msg_id = ? and from_uri = ? collate nocase and system is not 1`,
      [this.state.accountId, id, this._chatAddress(remover)],
    );
    const [row] = rowsOf(result);
    if (row) this._freedPlaces.add(rowDate(row).getTime());
    return row !== undefined;
  },

  /** The time is that of the removal; whatever came later stays. */
  async removeConversation(address: string, actionTime: Date | number | string | null = null): Promise<void> {
    const { accountId: account } = this.state;
    const key = address?.toLowerCase();
    if (!key || this._removingConversations.has(key)) return;
    this._removingConversations.add(key);
    const time = actionTime === null || actionTime === '' ? Number.NaN : new Date(actionTime).getTime();
    const until = Number.isNaN(time) ? undefined : time;
    await this._inTurn(address, async () => {
      await removedConversations.note(account, [key], until ?? Date.now());
      const contacts = this.lookupContacts(address);
      for (const contact of contacts) await removeConversationOf(this, contact, address, until);
      if (contacts.length === 0) await removeStrangersMessages(this, account, address, until);
    });
    this._removingConversations.delete(key);
  },

  /** Removals from before the account's first day on this phone must not be repeated here. */
  async _initConversationRemoveFloor(): Promise<void> {
    const { accountId } = this.state;
    const session = this._session;
    if (!accountId) return;
    const key = `conversationRemoveFloor.${accountId}`;
    const now = Date.now();
    try {
      const stored = Number.parseInt((await phone.keyValue.get(key)) ?? '', 10);
      if (session.lasts) this._conversationRemoveFloor = Number.isNaN(stored) ? now : stored;
      if (!Number.isNaN(stored)) return;
      await phone.keyValue.set(key, String(now));
      timestampedLog('[trash] conversation-remove floor initialised to', new Date(now).toISOString());
    } catch (error) {
      this._conversationRemoveFloor = now;
      timestampedLog('[trash] conversation-remove floor unknown:', (error as Error).message);
    }
  },
});

async function removeConversationOf(root: Nuvra, contact: Contact, address: string, until?: number): Promise<void> {
  // Whose conversation went on after the removal stays a contact, and so does the user. In the Deleted folder all is hidden.
  const newest = Math.max(contact.timestamp.getTime(), await root._newestMessageMsForUri(contact.uri));
  const wentOn = until !== undefined && newest > until;
  // Until the server's book has come, only the card knows whether it is there.
  const isOnServer = Boolean(contact.remote_id) || root._abIsOnServer(address);
  const stays = isOnServer || wentOn || root._isOwnAddress(contact.uri);
  if (!stays && contact.deletedTimestamp) {
    await root._purgeContactStorage(contact);
    await root._finalizeContactTombstone(contact, 'conversation-remove');
    return;
  }
  const forms = [address, ...root._phoneNumberVariants(address)].map(canonicalPeerUri);
  for (const one of new Set(forms)) await root._setMessagesDeletedForUri(one, 2, until);
  // Only the server's book can tell that the contact is gone too.
  if (!stays && root._abServerUriSet.size > 0) await markStoragePurged(root, contact);
  await forgetHidden(root, contact);
}

async function markStoragePurged(root: Nuvra, contact: Contact): Promise<void> {
  contact.storagePurged ||= new Date().toISOString();
  await root.ExecuteQuery(
    'update contacts set storage_purged = ifnull(storage_purged, ?) where account = ? and contact_id = ?',
    [contact.storagePurged, root.state.accountId, contact.id],
  );
  root.updateContactInState(contact);
}

/** Hidden messages are neither unread nor the last ones, and leave the open chat. */
async function forgetHidden(root: Nuvra, contact: Contact): Promise<void> {
  const ids = JSON.stringify([...contact.unread, contact.lastMessageId]);
  const result = await root.ExecuteQuery(
    `select msg_id from messages where account = ? and deleted > 0 and msg_id in (select value from json_each(?))`,
    [root.state.accountId, ids],
  );
  await root._forgetInContacts([contact.uri], new Set(rowsOf(result).map(({ msg_id }) => String(msg_id))));
  root._endAnswersTo((_, address) => address === contact.uri.toLowerCase());
  const { selectedContact } = root.state;
  if (selectedContact && root._isOpenChat(contact.uri))
    void root.getMessages(selectedContact, { origin: 'conversation-remove' });
}

async function removeStrangersMessages(root: Nuvra, account: string, address: string, until?: number): Promise<void> {
  const exchanged = exchangedWith(account, [canonicalPeerUri(address)], { ignoringCase: true });
  await deletedConversations.note(account, [address.toLowerCase()], until); // the next sync brings them once more
  await root.ExecuteQuery(`delete from messages where ${exchanged.text} and ifnull(unix_timestamp, 0) <= ?`, [
    ...exchanged.values,
    until === undefined ? Number.MAX_SAFE_INTEGER : Math.floor(until / 1000),
  ]);
  await root._removeContactFiles(account, address);
}
