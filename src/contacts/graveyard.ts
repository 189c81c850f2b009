import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import type { Row, Value } from '../platform/database';
import type { Contact } from './contact';
import { atAddresses, withoutIds } from './contactLists';
import { isTombstone } from './contactRow';
import { isDeletedContact } from './deletionMarks';

/**
 * Contacts removed for good. Their rows stay as tombstones, so that no synchronisation brings the address back, until
 * they are ejected.
 */
export const graveyard = operations({
  async loadGraveyardContacts(): Promise<void> {
    const { accountId } = this.state;
    if (!accountId) return;
    try {
      const graveyardContacts = await this._tombstones('order by deleted_timestamp desc');
      if (this._isSignedIn(accountId)) this.setState({ graveyardContacts, graveyardCount: graveyardContacts.length });
    } catch (error) {
      timestampedLog('[trash] graveyard not loaded:', error);
    }
  },

  async refreshGraveyardCount(): Promise<void> {
    const { accountId } = this.state;
    if (!accountId) return;
    try {
      const query = 'select count(*) as count from contacts where account = ? and deleted = 1';
      const [row] = rowsOf(await this.ExecuteQuery(query, [accountId]));
      if (this._isSignedIn(accountId)) this.setState({ graveyardCount: Number(row?.['count']) || 0 });
    } catch (error) {
      timestampedLog('[trash] graveyard not counted:', error);
    }
  },

  /** `choice` ends the query: a constant text, with its values apart. */
  async _tombstones(choice: string, values: Value[] = []): Promise<Contact[]> {
    const query = `select * from contacts where account = ? and deleted = 1 and uri != '' ${choice}`;
    const rows = rowsOf(await this.ExecuteQuery(query, [this.state.accountId, ...values]));
    return rows.flatMap((row) => {
      const [uri, name] = [String(row['uri']), String(row['name'] ?? '')];
      return this.newContact(uri, name, { src: 'graveyard', sqlItem: row }) ?? [];
    });
  },

  /** A telephone number in any of its forms. */
  async _tombstoneAt(address: string): Promise<Contact | null> {
    const plain = address.trim().toLowerCase();
    const forms = [plain, ...this._phoneNumberVariants(plain)];
    const choice = 'and lower(uri) in (select value from json_each(?)) order by deleted_timestamp desc limit 1';
    const [contact] = await this._tombstones(choice, [JSON.stringify(forms)]);
    return contact ?? null;
  },

  async _addTombstoneToGraveyardState(contact: Contact, time?: string): Promise<void> {
    const deletedTimestamp = time || contact.deletedTimestamp || new Date().toISOString();
    this._reviveCheckedAt.clear(); // nobody was there under this address, and now somebody is
    this.setState(({ graveyardContacts }) => {
      const before = atAddresses(graveyardContacts, [contact.uri]).map(({ id }) => id);
      const others = withoutIds(graveyardContacts, contact.id, ...before);
      return { graveyardContacts: [{ ...contact, deleted: true, deletedTimestamp }, ...others] };
    });
    await this.refreshGraveyardCount();
  },

  /** Only for a contact whose messages were purged or hidden for good before; true when it became a tombstone. */
  async _finalizeContactTombstone(contact: Contact, reason = 'unknown'): Promise<boolean> {
    const { id, storagePurged, uri } = contact;
    if (!storagePurged) return false;
    const time = contact.deletedTimestamp || new Date().toISOString();
    try {
      await this._buryRows(this.state.accountId, 'contact_id = ?', id, time);
    } catch (error) {
      timestampedLog('[trash]', uri, 'not buried:', error);
      return false;
    }
    this._avatarExpunge('', id);
    this._leaveContactList(id);
    await this._addTombstoneToGraveyardState(contact, time);
    this._auditContactEvent('TOMBSTONE', contact, reason, `storage_purged=${storagePurged}`);
    this._noteContactDeletion(uri, reason);
    return true;
  },

  /** Answers how many rows became tombstones. */
  async _buryRows(
    account: string,
    which: 'contact_id = ?' | 'lower(uri) = ?',
    value: string,
    time: string,
  ): Promise<number> {
    const { rowsAffected } = await this.ExecuteQuery(
      `update contacts set deleted = 1, deleted_timestamp = ifnull(deleted_timestamp, ?) where account = ? and ${which}`,
      [time, account, value],
    );
    return rowsAffected;
  },

  _leaveContactList(...ids: string[]): void {
    this.setState(({ allContacts, selectedContact }) => ({
      allContacts: withoutIds(allContacts, ...ids),
      selectedContact: selectedContact && ids.includes(selectedContact.id) ? null : selectedContact,
    }));
    this.syncBypassDndToNative(this.state.allContacts);
  },

  async restoreGraveyardContacts(addresses: string[]): Promise<void> {
    if (addresses.length === 0) return;
    for (const contact of atAddresses(this.state.graveyardContacts, addresses)) await this._reviveContact(contact);
    this.exitContactSelectMode();
  },

  async ejectContacts(addresses: string[]): Promise<void> {
    if (addresses.length === 0) return;
    for (const contact of atAddresses(this.state.graveyardContacts, addresses)) await this.ejectContact(contact);
    this.exitContactSelectMode();
  },

  /** Removes the tombstone itself: from now on the address may come back. */
  async ejectContact(contact: Contact): Promise<void> {
    const { id, uri } = contact;
    try {
      // A contact that lives at the same address again is another one, and stays.
      const eject = 'delete from contacts where account = ? and deleted = 1 and';
      const { accountId } = this.state;
      const { rowsAffected } = await this.ExecuteQuery(`${eject} contact_id = ?`, [accountId, id]);
      if (rowsAffected === 0) await this.ExecuteQuery(`${eject} lower(uri) = ?`, [accountId, uri.toLowerCase()]);
    } catch (error) {
      timestampedLog('[trash]', uri, 'not ejected:', error);
      return;
    }
    this.setState(({ graveyardContacts }) => ({
      graveyardContacts: graveyardContacts.filter((other) => other.id !== id && other.uri !== uri),
    }));
    await this.refreshGraveyardCount();
    this._auditContactEvent('EJECT', contact, 'graveyard-eject', 'row physically deleted from SQL');
    this._noteContactDeletion(uri, 'graveyard-eject');
  },

  async _isTombstoneId(id: string): Promise<boolean> {
    if (!id) return false;
    try {
      const query = 'select 1 from contacts where account = ? and contact_id = ? and deleted = 1';
      const { rows } = await this.ExecuteQuery(query, [this.state.accountId, id]);
      return rows.length > 0;
    } catch (error) {
      timestampedLog('[trash] tombstone not looked up:', error);
      return false;
    }
  },

  /** The server gets nothing written about a deleted contact. */
  async _abIsDeletedContact(contact: Contact | null): Promise<boolean> {
    if (!contact) return false;
    const { deleted, id, uri } = contact;
    const isDeleted = deleted || isDeletedContact(contact) || (await this._isTombstoneId(id));
    if (isDeleted) timestampedLog('[trash]', uri, 'is deleted: not written to the server');
    return isDeleted;
  },

  async _dumpDeletedContacts(): Promise<void> {
    try {
      const query = `select * from contacts
        where account = ? and (deleted = 1 or deleted_timestamp is not null or storage_purged is not null)`;
      for (const row of rowsOf(await this.ExecuteQuery(query, [this.state.accountId])))
        timestampedLog('[trash]', deletionState(row), row['uri'], marks(row));
    } catch (error) {
      timestampedLog('[trash] deleted contacts not listed:', error);
    }
  },
});

function deletionState(row: Row): string {
  if (isTombstone(row)) return 'tombstone';
  return row['storage_purged'] ? 'Deleted folder' : 'deletion mark only';
}

const marks = ({ contact_id, deleted_timestamp, remote_id, storage_purged }: Row): object => ({
  contact_id,
  remote_id,
  deleted_timestamp,
  storage_purged,
});
