import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { AppState } from '../core/state';
import { timestampedLog } from '../foundation/log';
import type { Contact } from './contact';
import { withChange } from './contactLists';
import { without, withTag } from './contactTags';
import { isSameAddress } from './conversationRows';
import { isDeletedContact } from './deletionMarks';
import type { Return } from './returning';

/** Deleting a contact so that everything can be undone. */
export const deletedFolder = operations({
  async softDeleteContacts(addresses: string[]): Promise<void> {
    if (addresses.length === 0) return;
    const time = new Date().toISOString();
    const deleted: string[] = [];
    const ids = new Set<string>();
    const session = this._session;
    for (const address of addresses) {
      const contact = this.lookupContact(address);
      if (isSameAddress(contact?.uri ?? address, this.state.accountId)) continue;
      try {
        await markAsDeleted(this, address, contact, time);
        deleted.push(address);
        if (contact) ids.add(contact.id);
        const conversation = contact ? this._addressesOfNobodyElse(contact) : [address];
        await Promise.all(conversation.map((one) => this._setMessagesDeletedForUri(one, 1)));
      } catch (error) {
        timestampedLog('[trash]', address, 'not deleted:', error);
      }
      if (!session.lasts) return; // whoever signs in next may know the same people
    }
    this.setState((state) => inDeletedFolder(state, ids, deleted, time));
    this.syncBypassDndToNative(this.state.allContacts);
    await deleteOnServer(
      this,
      this.state.allContacts.filter(({ id }) => ids.has(id)),
    );
  },

  /** Messages under the others are part of a conversation that stays. */
  _addressesOfNobodyElse(contact: Contact): string[] {
    const isShared = (address: string): boolean =>
      isSameAddress(address, this.state.accountId) ||
      this._holdersOf(address).some((other) => other.id !== contact.id && !isDeletedContact(other));
    return this.getAllContactUris(contact).filter((address) => !isShared(address));
  },

  async restoreContacts(addresses: string[]): Promise<void> {
    for (const address of addresses) {
      const contact = this.lookupContact(address);
      if (contact) await this._reviveContact(contact);
    }
    this.exitContactSelectMode();
  },

  /** Out of the Deleted folder or the graveyard, by the user's own wish. */
  async _reviveContact(contact: Contact, by: Return = 'restored'): Promise<void> {
    const [revived] = await this._bringBack([contact], by);
    await takeAddressBack(this, revived!);
    await this._tellServerOfRevival(revived!);
  },

  async _tellServerOfRevival(contact: Contact): Promise<void> {
    await this._abLeaveDeleted([contact], 'restore');
    await this._abReplicateToServer(contact); // which may have lost them
  },

  /** The contact comes back, blocked and without its conversation. */
  async blockDeletedContact(contact: Contact): Promise<void> {
    const { accountId } = this.state;
    const { id, uri } = contact;
    try {
      const isOwnConversation = this._addressesOfNobodyElse(contact).includes(uri);
      await this._purgeContactStorage(contact);
      if (accountId && isOwnConversation) this.addJournal(uri, 'removeConversation');
      contact.tags = withTag(without(contact.tags, 'missed'), 'blocked'); // first, or a call might come between
      await this._bringBack([contact], 'active');
      const emptied = { unread: [], lastMessage: null, lastMessageId: null };
      Object.assign(contact, emptied, { timestamp: new Date() });
      if (!(await this.saveNuvraContact(uri, contact, 'blockDeletedContact'))) return;
      this.setState(({ allContacts, blockedUris }) => ({
        allContacts: withChange(allContacts, id, emptied),
        blockedUris: blockedUris.includes(uri) ? blockedUris : [...blockedUris, uri],
        selectedContact: null,
      }));
      await this._abLeaveDeleted([contact], 'block');
      await this._abReplicateToServer(contact);
    } catch (error) {
      timestampedLog('[trash]', uri, 'not blocked:', error);
    }
  },

  editDeletedContact(contact: Contact): void {
    this.setState({ editContactRequest: { contact, at: Date.now() } });
  },
});

/** What the server does not take now stays marked, and goes there with the next synchronisation. */
async function deleteOnServer(root: Nuvra, contacts: Contact[]): Promise<void> {
  try {
    for (const contact of contacts) await root._abSetLocalFlag(contact, 'serverDeletePending', true);
    await root._abPushDeletes(contacts, 'delete');
  } catch (error) {
    timestampedLog('[trash] Deleted on the server not written:', error);
  }
}

type Deletion = Pick<
  AppState,
  'allContacts' | 'contactSelectMode' | 'selectedContacts' | 'selectedContact' | 'gotoDeletedSignal'
>;

function inDeletedFolder(state: AppState, ids: Set<string>, addresses: string[], time: string): Deletion {
  const { allContacts, gotoDeletedSignal, selectedContact } = state;
  const gone = new Set(addresses.map((address) => address.toLowerCase()));
  const isMoved = ({ id, uri }: Contact): boolean => ids.has(id) || gone.has(uri.toLowerCase());
  return {
    allContacts: allContacts.map((contact) =>
      isMoved(contact) ? { ...contact, deletedTimestamp: time, storagePurged: contact.storagePurged || time } : contact,
    ),
    contactSelectMode: false,
    selectedContacts: [],
    selectedContact: selectedContact && isMoved(selectedContact) ? null : selectedContact,
    gotoDeletedSignal: gotoDeletedSignal + 1,
  };
}

async function markAsDeleted(root: Nuvra, address: string, contact: Contact | null, time: string): Promise<void> {
  const { rowsAffected } = await root.ExecuteQuery(
    `update contacts set deleted_timestamp = ? where account = ? and ${contact ? 'contact_id = ?' : 'lower(uri) = ?'}`,
    [time, root.state.accountId, contact ? contact.id : address.toLowerCase()],
  );
  if (rowsAffected === 0) return;
  root._auditContactEvent('SOFT-DELETE', contact ?? { uri: address }, 'deleted-folder', `rows=${rowsAffected}`);
}

/** The main one: somebody may have got it meanwhile, as by a merge, and a conversation would stand in two places. */
async function takeAddressBack(root: Nuvra, contact: Contact): Promise<void> {
  const taken = [contact.uri];
  const heir = root._withCardsOfSameAddresses(contact, taken);
  const isStored = heir === contact || root.saveNuvraContact(heir.uri, heir, 'editContact');
  await root._abConsolidateExistingUris(heir, taken, Promise.resolve(isStored));
}
