import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { Contact } from './contact';
import { hasTag } from './contactTags';
import { isSameAddress } from './conversationRows';

export interface DeletionOptions {
  reason?: string;
  /** Changes nothing: callers may say that they mean it. */
  force?: boolean;
}

/** Deleting for good: only a tombstone stays, in the graveyard. */
export const contactDeletion = operations({
  /** A block needs a contact that all devices know: whoever is blocked loses the conversation alone. */
  async hardDeleteContacts(addresses: string[]): Promise<void> {
    if (addresses.length === 0) return;
    const session = this._session;
    const stillBlocked: string[] = [];
    for (const address of addresses) {
      if (!session.lasts) return; // whoever signs in next may know the same people
      const contact = this.lookupContact(address);
      if (!contact || isSameAddress(contact.uri, this.state.accountId)) continue;
      const isBlocked = hasTag(contact, 'blocked');
      if (isBlocked) stillBlocked.push(contact.name || contact.uri);
      try {
        await (isBlocked ? this.blockDeletedContact(contact) : deleteForGood(this, contact));
      } catch (error) {
        timestampedLog('[trash]', address, 'not deleted for good:', error);
      }
    }
    this.exitContactSelectMode();
    if (stillBlocked.length > 0) this.postSystemNotification(`Still blocked: ${stillBlocked.join(', ')}`);
  },

  /** One contact at a time is deleted once, however many ask for it. Its messages are left to the caller. */
  async deleteNuvraContact(contact: Contact, options: DeletionOptions = {}): Promise<void> {
    const key = contact.id || contact.uri || '';
    if (key && this._deletingContacts.has(key))
      return timestampedLog('[trash]', contact.uri, 'is being deleted already:', options.reason);
    if (key) this._deletingContacts.add(key);
    try {
      await this._deleteNuvraContactImpl(contact, options);
    } finally {
      this._deletingContacts.delete(key);
    }
  },

  async _deleteNuvraContactImpl(contact: Contact, { reason = 'unknown' }: DeletionOptions = {}): Promise<void> {
    const { id, uri, storagePurged } = contact;
    const { accountId } = this.state;
    const session = this._session;
    if (isSameAddress(uri, accountId)) return timestampedLog('[trash] the own contact stays:', reason);
    const onServer = await this._deleteServerCopy(contact);
    const time = contact.deletedTimestamp || new Date().toISOString();
    const outcome = `server_delete=${onServer}`;
    const matchedBy = await buryContact(this, accountId, contact, time);
    if (!session.lasts) return;
    if (!matchedBy)
      return this._auditContactEvent('TOMBSTONE-NOOP', contact, reason, `${outcome} (no SQL row matched)`);
    this._avatarExpunge('', id);
    const gone = this.state.allContacts.filter((other) => (matchedBy === 'uri' ? other.uri === uri : other.id === id));
    this._leaveContactList(id, ...gone.map((other) => other.id));
    await this._addTombstoneToGraveyardState(contact, time);
    const detail = `${outcome} matched_by=${matchedBy} storage_purged=${storagePurged || 'null'}`;
    this._auditContactEvent('TOMBSTONE', contact, reason, detail);
    this._noteContactDeletion(uri, reason);
  },

  /** Rows that repeat a contact which stays. Nobody waits for it: what fails is found again at the next load. */
  deleteDuplicateContacts(ids: Iterable<string>): void {
    const { accountId } = this.state;
    for (const id of ids)
      this.ExecuteQuery('delete from contacts where account = ? and contact_id = ?', [accountId, id]).then(
        ({ rowsAffected }) => rowsAffected > 0 && timestampedLog('[contacts] duplicate removed:', id),
        (error) => timestampedLog('[contacts] duplicate not removed:', id, error),
      );
  },
});

async function deleteForGood(root: Nuvra, contact: Contact): Promise<void> {
  const { _session: session, state } = root;
  const isOwnConversation = root._addressesOfNobodyElse(contact).includes(contact.uri);
  if (state.accountId && isOwnConversation) root.addJournal(contact.uri, 'removeConversation');
  await root._purgeContactStorage(contact);
  if (!session.lasts) return;
  await root.deleteNuvraContact(contact, { reason: 'hard-delete', force: true });
  root._leaveContactList(contact.id);
}

/** By id, and by address when the id has changed meanwhile. */
async function buryContact(
  root: Nuvra,
  account: string,
  { id, uri }: Contact,
  time: string,
): Promise<'contact_id' | 'uri' | null> {
  const bury = async (...row: Parameters<typeof root._buryRows>): Promise<number> => {
    try {
      return await root._buryRows(...row);
    } catch (error) {
      timestampedLog('[trash]', uri, 'not buried:', error);
      return 0;
    }
  };
  if (await bury(account, 'contact_id = ?', id, time)) return 'contact_id';
  return uri && (await bury(account, 'lower(uri) = ?', uri.toLowerCase(), time)) ? 'uri' : null;
}
