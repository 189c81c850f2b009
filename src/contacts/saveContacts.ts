import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { Transaction, Value } from '../platform/database';
import { phone } from '../platform/phone';
import type { Contact } from './contact';
import { contactValues, INSERT_CONTACT, storedFields, UPDATE_CONTACT } from './contactRow';
import { storedTags } from './contactTags';
import { isReplicated, isSynchronisation, ownName, takeOver, withAddress, withSaved } from './saveRules';

const LOOK_AGAIN_MS = 50;

export const savingContacts = operations({
  /**
   * The one way for a change to last. The reason is logged, and decides who else hears of the change. Completes when the
   * contact is stored and shown, and never fails towards its caller.
   */
  async saveNuvraContact(address: string, contact: Contact | null = null, origin: string | null = null): Promise<void> {
    const account = this.state.accountId;
    await this.waitForContactsLoaded();
    if (!account || account !== this.state.accountId)
      return timestampedLog('[contacts] not saved, the account has changed:', address, origin);
    const usable = contact ? this.sanitizeContact(address, contact) : this.newContact(address);
    if (!usable) return timestampedLog('[contacts] not saved, the address is unusable:', address, origin);
    timestampedLog('[contacts] save', usable.uri, origin);
    try {
      // Two saves at a time that both find no row would each add one.
      const stored = await this._contactTurns.take(usable.uri, () => this._storeContact(usable, account, origin));
      if (!stored) this.contactIndex.forget(usable.uri);
    } catch (error) {
      timestampedLog('[contacts] save failed:', usable.uri, origin, (error as Error).message);
    }
  },

  async _storeContact(given: Contact, account: string, origin: string | null): Promise<boolean> {
    const contact = this._recordVersions.latest(given, this.contactIndex.get(given.id));
    this.updateDisplayNameInNativeMap(contact.uri, contact.name);
    await this._matchStoredContact(contact, account, origin);
    contact.tags = storedTags(contact.tags);
    this.updateBypassDndInNativeMap(contact.uri, contact.tags);
    this.setState(({ selectedContact }) => (selectedContact?.id === contact.id ? { selectedContact: contact } : null));
    this._tellNativeUnread(contact, origin);
    const { rowsAffected } = await this.ExecuteQuery(INSERT_CONTACT, this._contactValues(contact, account));
    if (account !== this.state.accountId) return false;
    if (rowsAffected > 0) {
      await this._contactStored(contact, origin, true);
    } else if (await this._isTombstoneId(contact.id)) {
      timestampedLog('[contacts] not saved, removed for good:', contact.uri, origin);
      return false;
    } else {
      await this.updateNuvraContact(contact, origin);
    }
    return true;
  },

  /**
   * A record that isn't stored yet becomes the one that is, under the same address, and doesn't lose what it didn't know
   * of it.
   */
  async _matchStoredContact(contact: Contact, account: string, origin: string | null): Promise<void> {
    const { rows } = await this.ExecuteQuery(
      `select * from contacts where rowid in (
          select rowid from contacts where account = ?1 and contact_id = ?2
          union all select rowid from contacts where account = ?1 and uri = ?3 collate nocase
        ) order by contact_id = ?2 desc, ifnull(deleted, 0) limit 1`,
      [account, contact.id, contact.uri],
    );
    const row = rows.length > 0 ? rows.item(0) : {};
    const id = row['contact_id'];
    if (id && id !== contact.id && origin !== 'addressbook-migrate') {
      takeOver(contact, { ...storedFields(row), id: String(id), name: String(row['name'] ?? '') });
    }
    if (origin === 'deletePublicKey') contact.publicKey = '';
    else if (!contact.publicKey?.trim()) {
      const known = this.contactIndex.get(contact.uri)?.publicKey;
      contact.publicKey = known?.trim() ? known : String(row['public_key'] ?? '');
    }
  },

  /** Changes the row of a contact that is stored already. */
  async updateNuvraContact(contact: Contact, origin: string | null = null): Promise<void> {
    try {
      const { rowsAffected } = await this.ExecuteQuery(
        UPDATE_CONTACT,
        this._contactValues(contact, this.state.accountId),
      );
      if (rowsAffected > 0) await this._contactStored(contact, origin, false);
    } catch (error) {
      timestampedLog('[contacts] update failed:', contact.uri, origin, (error as Error).message);
    }
  },

  async _contactStored(contact: Contact, origin: string | null, isNew: boolean): Promise<void> {
    if (isReplicated(origin)) void this._abReplicateToServer(contact);
    if (this._abBulkMode) return;
    if (contact.uri === this.state.accountId) this._followOwnContact(contact);
    else {
      this.updateFavorite(contact.uri, contact.tags.includes('favorite'));
      this.updateBlocked(contact.uri, contact.tags.includes('blocked'));
    }
    await this._changeState(({ allContacts }) => ({ allContacts: withSaved(allContacts, contact, isNew) }));
    this._recordVersions.note(contact);
  },

  _followOwnContact(contact: Contact): void {
    const displayName = ownName(contact);
    if (displayName) this.setState({ displayName });
    if (contact.email) this.setState({ email: contact.email });
  },

  /** In the background the push service keeps the count. */
  _tellNativeUnread({ unread, uri }: Contact, origin: string | null): void {
    if (phone.device.os !== 'android' || this._abBulkMode || this.state.appState !== 'active') return;
    if (unread.length > 0 || !isSynchronisation(origin)) this._nativeSetUnread(uri, unread.length);
  },

  _contactValues(contact: Contact, account: string): Value[] {
    return contactValues({ ...contact, photo: this._abPersistablePhoto(contact.photo) }, account);
  },

  /** All or none; contacts that are stored already stay as they are. Whoever calls loads the contacts afterwards. */
  async _bulkInsertContacts(items: { uri: string; contact: Contact }[], account: string | null = null): Promise<true> {
    if (items.length === 0) return true;
    const rows = items.map(({ uri, contact }) =>
      this._contactValues({ ...contact, uri }, account ?? this.state.accountId),
    );
    return new Promise((done, fail) => {
      const insertAll = (tx: Transaction): void => rows.forEach((values) => tx.executeSql(INSERT_CONTACT, values));
      this.db!.transaction(insertAll, fail, () => done(true));
    });
  },

  /** Whether they are: false when it takes too long. */
  waitForContactsLoaded(timeoutMs = 30_000): Promise<boolean> {
    if (this.state.contactsLoaded) return Promise.resolve(true);
    const since = Date.now();
    return new Promise((answer) => {
      const look = (): void => {
        const late = Date.now() - since >= timeoutMs;
        if (!this.state.contactsLoaded && !late) return void this.owned.after(LOOK_AGAIN_MS, look);
        if (!this.state.contactsLoaded) timestampedLog('[contacts] still not loaded after', timeoutMs, 'ms');
        answer(this.state.contactsLoaded);
      };
      look();
    });
  },

  updateFavorite(address: string, flag: boolean | null): void {
    if (flag === null) return;
    this.setState(({ favoriteUris, refreshFavorites }) => {
      const changed = withAddress(favoriteUris, address, flag);
      return changed === favoriteUris ? null : { favoriteUris: changed, refreshFavorites: !refreshFavorites };
    });
  },

  updateBlocked(address: string, flag: boolean | null): void {
    if (flag === null) return;
    this.setState(({ blockedUris }) => {
      const changed = withAddress(blockedUris, address, flag);
      return changed === blockedUris ? null : { blockedUris: changed };
    });
  },
});
