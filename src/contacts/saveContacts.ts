import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import type { Row, Transaction, Value } from '../platform/database';
import { phone } from '../platform/phone';
import type { Contact } from './contact';
import { withChange } from './contactLists';
import { contactValues, INSERT_CONTACT, isTombstone, storedFields, UPDATE_CONTACT } from './contactRow';
import { storedTags, withoutRights, withoutStar } from './contactTags';
import { isSameAddress } from './conversationRows';
import { nameByUser } from './phoneBookPictures';
import { latestRecord, merged, noteChanged, noteStored } from './recordVersions';
import { isReplicated, isSynchronisation, type SaveReason } from './saveReasons';
import { ownName, takeOver, withAddress, withSaved } from './saveRules';
import { asAcquaintance, isForAll } from './strangers';

export const savingContacts = operations({
  /**
   * The one way for a change to last. The reason is logged, and decides who else hears of the change. Completes when the
   * contact is stored and shown, and never fails towards its caller: the answer tells whether it is.
   */
  async saveNuvraContact(address: string, contact: Contact | null, origin: SaveReason): Promise<boolean> {
    const before = contact?.uri;
    // At once: a run of the address book may be looking, and would take the change back before it is stored.
    if (contact && isReplicated(origin)) void this._abExpectChange(contact);
    await this.waitForContactsLoaded();
    const { accountId: account } = this.state;
    const { nuvra: present } = this.app; // of the same account, when the user has signed out and in again
    if (present !== this && present._isSignedIn(account)) return present.saveNuvraContact(address, contact, origin);
    // Somebody may have moved the contact to another address just now: it stays there.
    const place = contact && contact.uri !== before && address === before ? contact.uri : address;
    if (!account) {
      this.contactIndex.forget(contact?.uri ?? address); // who asks again finds nobody, and adds the contact then
      return notSaved('the account has left:', address, origin);
    }
    const usable = contact ? this.sanitizeContact(place, contact) : this.newContact(address);
    if (!usable) return notSaved('the address is unusable:', address, origin);
    timestampedLog('[contacts] save', usable.uri, origin);
    try {
      const id = (this.contactIndex.get(usable.id) ?? this.contactIndex.get(usable.uri) ?? usable).id;
      const stored = await this._contactTurns.take(id, () =>
        // Two saves at a time that both find no row would each add one.
        this._contactTurns.take(`at ${usable.uri}`, () => storeContact(this, usable, account, origin)),
      );
      if (!stored) this.contactIndex.forget(usable.uri);
      return stored;
    } catch (error) {
      timestampedLog('[contacts] save failed:', usable.uri, origin, (error as Error).message);
      return false;
    }
  },

  /** Changes the row of a contact that is stored already. False when there is none, or the database refuses. */
  async updateNuvraContact(contact: Contact, origin: SaveReason): Promise<boolean> {
    const { accountId } = this.state;
    try {
      const { rowsAffected } = await this.ExecuteQuery(UPDATE_CONTACT, valuesToStore(this, contact, accountId));
      if (rowsAffected > 0) contactStored(this, contact, false);
      return rowsAffected > 0;
    } catch (error) {
      timestampedLog('[contacts] update failed:', contact.uri, origin, (error as Error).message);
      return false;
    }
  },

  /** What the state derives from single contacts. */
  _deriveFromContact(contact: Contact): void {
    if (contact.uri === this.state.accountId) return followOwnContact(this, contact);
    this.updateFavorite(contact.uri, contact.tags.includes('favorite'));
    this.updateBlocked(contact.uri, contact.tags.includes('blocked'));
  },

  _leaveFormerAddress(former: string, address: string): void {
    if (former === address) return;
    this.updateFavorite(former, false);
    this.updateBlocked(former, false);
    const draft = this._drafts.get(former.toLowerCase());
    if (!draft) return;
    this._drafts.delete(former.toLowerCase());
    this._drafts.set(address.toLowerCase(), draft);
  },

  /** In the background the push service keeps the count. */
  _tellNativeUnread({ unread, uri }: Contact, origin: SaveReason): void {
    if (phone.device.os !== 'android' || this._abBulkMode || this.state.appState !== 'active') return;
    if (unread.length > 0 || !isSynchronisation(origin)) this._nativeSetUnread(uri, unread.length);
  },

  /** All or none; contacts that are stored already stay as they are. Whoever calls loads the contacts afterwards. */
  async _bulkInsertContacts(items: { uri: string; contact: Contact }[], account: string | null = null): Promise<true> {
    if (items.length === 0) return true;
    const rows = items.map(({ uri, contact }) =>
      valuesToStore(this, { ...contact, uri }, account ?? this.state.accountId),
    );
    return new Promise((done, fail) => {
      const insertAll = (tx: Transaction): void => rows.forEach((values) => tx.executeSql(INSERT_CONTACT, values));
      this.db!.transaction(insertAll, fail, () => done(true));
    });
  },

  /** Whether they are: false when it takes too long, or the account has left before. */
  async waitForContactsLoaded(timeoutMs = 30_000): Promise<boolean> {
    if (this.state.contactsLoaded) return true;
    const isLoaded = await this._waitUntil(() => this.state.contactsLoaded, timeoutMs);
    if (!isLoaded) timestampedLog('[contacts] still not loaded after', timeoutMs, 'ms');
    return isLoaded;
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

/** False when somebody else has just inserted it. */
async function insertContact(root: Nuvra, contact: Contact, account: string): Promise<boolean> {
  const { rowsAffected } = await root.ExecuteQuery(INSERT_CONTACT, valuesToStore(root, contact, account));
  return rowsAffected > 0;
}

function followOwnContact(root: Nuvra, contact: Contact): void {
  const displayName = ownName(contact);
  if (displayName) root.setState({ displayName });
  if (contact.email) root.setState({ email: contact.email });
}

function notSaved(reason: string, address: string, origin: SaveReason): false {
  timestampedLog('[contacts] not saved,', reason, address, origin);
  return false;
}

async function storeContact(root: Nuvra, given: Contact, account: string, origin: SaveReason): Promise<boolean> {
  const contact = latestRecord(given, root.contactIndex.get(given.id));
  root.updateDisplayNameInNativeMap(contact.uri, contact.name);
  const row = await matchStoredContact(root, contact, account, origin);
  if (row && isTombstone(row)) return notSaved('removed for good:', contact.uri, origin);
  if (!row) contact.photo ||= root._abPhotoForContact(contact.uri, nameByUser(root, contact));
  contact.tags = storedTags(contact.tags);
  if (row) Object.assign(contact, withoutStar(storedFields(row).tags ?? [], contact));
  const acquaintance = asAcquaintance(contact, origin);
  Object.assign(contact, acquaintance);
  const isShared = isForAll(contact, origin, acquaintance !== null);
  if (isShared) await root._abExpectChange(contact);
  root.updateBypassDndInNativeMap(contact.uri, contact.tags);
  root.setState(({ selectedContact }) => (selectedContact?.id === contact.id ? { selectedContact: contact } : null));
  root._tellNativeUnread(contact, origin);
  noteStored(contact);
  const tried = { ...contact };
  try {
    const isNew = row === null && (await insertContact(root, contact, account));
    if (isNew) contactStored(root, contact, true);
    else if (!(await root.updateNuvraContact(contact, origin))) throw new Error('its row was not changed');
  } catch (error) {
    showAsStored(root, contact, tried, row);
    throw error;
  }
  if (isShared) void root._abReplicateToServer(contact);
  if (row) root._leaveFormerAddress(String(row['uri']).toLowerCase(), contact.uri);
  return true;
}

/** Nothing was stored. What has changed since it was tried is on its way to the database itself, and stays. */
function showAsStored(root: Nuvra, contact: Contact, tried: Contact, row: Row | null): void {
  if (!row) {
    root.contactIndex.forget(contact.uri);
    root.updateFavorite(contact.uri, false);
    return root.updateBlocked(contact.uri, false);
  }
  const stored = { ...storedFields(row), uri: String(row['uri']), name: String(row['name'] ?? '') };
  Object.assign(contact, merged(tried, { ...tried, ...stored }, contact));
  noteChanged(contact, stored);
  root.updateDisplayNameInNativeMap(contact.uri, contact.name);
  root.updateBypassDndInNativeMap(contact.uri, contact.tags);
  root._deriveFromContact(contact);
  root.setState(({ allContacts, selectedContact }) => ({
    allContacts: withChange(allContacts, contact.id, contact),
    selectedContact: selectedContact?.id === contact.id ? contact : selectedContact,
  }));
}

/**
 * A record that isn't stored yet becomes the one that is, under the same address, and doesn't lose what it didn't know
 * of it. Answers the contact's row; null when it has none.
 */
async function matchStoredContact(
  root: Nuvra,
  contact: Contact,
  account: string,
  origin: SaveReason,
): Promise<Row | null> {
  const [row] = rowsOf(
    await root.ExecuteQuery(
      `select * from contacts where rowid in (
          select rowid from contacts where account = ?1 and contact_id = ?2
          union all select rowid from contacts where account = ?1 and uri = ?3 collate nocase
        ) order by contact_id = ?2 desc, ifnull(deleted, 0) limit 1`,
      [account, contact.id, contact.uri],
    ),
  );
  if (row && row['contact_id'] !== contact.id && origin !== 'addressbook-migrate') {
    const known = storedFields(row);
    const name = String(row['name'] ?? '');
    const isNamed = known.localProperties?.named === true || !root._abNameIsEcho(name, contact.uri);
    const isSameName =
      root._abNameIsEcho(contact.name, contact.uri) || name.trim().toLowerCase() === contact.name.trim().toLowerCase();
    // Whom the user adds by another name may do what the form says: the number may have been another person's.
    const isOther = origin === 'addContact' && isNamed && !isSameName;
    const stored = isOther ? { ...known, ...withoutRights({ tags: [], ...known }) } : known;
    const { isStranger: _, ...own } = contact.localProperties ?? {}; // the stored one knows better
    contact.localProperties = { ...stored.localProperties, ...own };
    takeOver(contact, { ...stored, id: String(row['contact_id']), name });
  }
  const known = root.contactIndex.get(contact.uri);
  const key = known?.uri === contact.uri ? known.publicKey?.trim() && known.publicKey : null;
  const hasMoved = row !== undefined && !isSameAddress(String(row['uri']), contact.uri);
  if (origin === 'deletePublicKey') contact.publicKey = '';
  // A key belongs to the main address.
  else if (hasMoved && contact.publicKey === row['public_key'])
    root._forgetKeyOfFormerAddress(contact, known?.id === contact.id ? '' : (key ?? ''));
  else if (!contact.publicKey?.trim()) contact.publicKey = key || (hasMoved ? '' : String(row?.['public_key'] ?? ''));
  return row?.['contact_id'] === contact.id ? row : null;
}

function contactStored(root: Nuvra, contact: Contact, isNew: boolean): void {
  if (root._abBulkMode) return;
  root._deriveFromContact(contact);
  root.setState(({ allContacts }) => ({ allContacts: withSaved(allContacts, contact, isNew) }));
}

function valuesToStore(root: Nuvra, contact: Contact, account: string): Value[] {
  return contactValues({ ...contact, photo: root._abPersistablePhoto(contact.photo) }, account);
}
