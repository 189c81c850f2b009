import { operations } from '../core/operations';
import { domainOf, userPart } from '../foundation/addressParts';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { titleCase } from '../foundation/texts';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import { completedRow } from './addressForms';
import type { Contact } from './contact';
import { withChange } from './contactLists';

/** The log is read by people: what happens at the start should stand there first. */
const DUMP_AFTER_MS = 2000;

/** Repairs what older versions have stored, once in each run and account. */
export const contactHealing = operations({
  /** When the server's address book is settled, so that both don't change the same contacts. */
  async healContactStore(edge = 'startup'): Promise<void> {
    const { accountId, addressBookServer } = this.state;
    if (!accountId) return;
    if (this._abHealedAccounts.has(accountId))
      return timestampedLog('[ab] [lifecycle] healed already in this run:', edge);
    if (addressBookServer && !this._abServerFetched)
      return timestampedLog('[ab] [lifecycle] heal deferred, the server addressbook is not here yet:', edge);
    this._abHealedAccounts.add(accountId);
    const start = Date.now();
    const steps: (() => Promise<void>)[] = [
      this._abMigrateStoreToCanonical,
      this._repairMovedFilePaths,
      this._completeAddresses,
      this._abRepairAddressNames,
      this._abAdoptPhonebookNames,
    ];
    for (const step of steps) {
      if (this.unmounted || this.state.accountId !== accountId) return;
      await step().catch((error) => timestampedLog('[ab] [lifecycle] a step of the heal failed:', error));
    }
    timestampedLog('[ab] [lifecycle] heal finished in', Date.now() - start, 'ms', edge);
    this._abPhonebookChecked = true;
    this._avatarPhonebookChanged();
    this.owned.after(DUMP_AFTER_MS, () => void this._abDumpContactStore('post-heal'));
  },

  /** User names without a domain, and telephone numbers in other forms than the stored one. */
  async _completeAddresses(): Promise<void> {
    const { accountId, defaultDomain } = this.state;
    const query = `select contact_id, uri, name from contacts
      where account = ? and uri != '' and (instr(uri, '@') = 0 or substr(uri, 1, 1) in ('0', '+'))`;
    for (const row of rowsOf(await this.ExecuteQuery(query, [accountId]))) {
      const completed = completedRow(row, this._abStoredUri, defaultDomain || domainOf(accountId));
      if (completed) await this._changeRow(row, completed);
    }
  },

  /** A name that is a whole address becomes its user part. */
  async _abRepairAddressNames(): Promise<void> {
    const query = `select contact_id, uri, name from contacts
      where account = ? and instr(name, '@') > 0 and instr(uri, '@') > 0`;
    for (const row of rowsOf(await this.ExecuteQuery(query, [this.state.accountId]))) {
      const [uri, name] = [String(row['uri']), String(row['name'])];
      const repaired = titleCase(userPart(uri));
      const repeatsAddress = this._abRules.normalizeUri(name) === this._abRules.normalizeUri(uri);
      if (repeatsAddress && repaired && repaired !== name) await this._changeRow(row, { uri, name: repaired });
    }
  },

  /** On disk, then in memory. Another contact at the address stays, and so does this one. */
  async _changeRow(row: Row, { name, uri }: Pick<Contact, 'name' | 'uri'>): Promise<void> {
    const id = String(row['contact_id']);
    try {
      const { rowsAffected } = await this.ExecuteQuery(
        `update contacts set uri = ?1, name = ?2 where account = ?3 and contact_id = ?4 and (uri = ?1 or not exists (
          select 1 from contacts where account = ?3 and contact_id != ?4 and uri = ?1))`,
        [uri, name, this.state.accountId, id],
      );
      if (rowsAffected > 0)
        await this._changeState(({ allContacts }) => ({ allContacts: withChange(allContacts, id, { name, uri }) }));
      else timestampedLog('[ab]', row['uri'], 'stays: another contact is at', uri, '— to be merged by hand');
    } catch (error) {
      timestampedLog('[ab]', row['uri'], 'not repaired:', error);
    }
  },

  /** Never asks for the permission: the user's first search does. */
  async _abAdoptPhonebookNames(): Promise<void> {
    if (this.state.abPermissionDenied) return timestampedLog('[ab] no names from the phone book: refused');
    if (!this._abPhonebookRead) {
      if ((await phone.phoneBook.permission()) !== 'authorized')
        return timestampedLog('[ab] no names from the phone book: not allowed yet');
      await this.getABContacts();
    }
    await this._abApplyPhotosToContacts();
  },
});
