import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { domainOf } from '../foundation/addressParts';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import type { Contact } from './contact';
import { isTombstone } from './contactRow';
import { hasTag, withTag } from './contactTags';
import {
  collapseByAddress,
  collapseByServerId,
  type Linked,
  listsOf,
  type PhoneBook,
  phoneBookByAddress,
} from './loadRules';
import { mayBeNamed, nameByUser } from './phoneBookPictures';
import { lookupKey } from './pictureLocations';
import { ownName } from './saveRules';

/** The list is drawn before anything opens on top of it. */
const OPEN_WAITING_AFTER_MS = 100;
const SWEEP_AFTER_MS = 400;

export const loadingContacts = operations({
  /** Reads all contacts of the account. Completes when they are shown, or when they could not be read. */
  async loadNuvraContacts(origin: string, force = false): Promise<void> {
    const account = this.state.accountId;
    const session = this._session;
    if (this.state.contactsLoaded && !force) return;
    if (!account) return timestampedLog('[contacts] nobody is signed in to load contacts for:', origin);
    timestampedLog('[contacts] load', origin);
    try {
      if (!this.state.contactsLoaded) await moveOldRooms(this);
      if (!session.lasts) return;
      this.setState({ defaultDomain: domainOf(account) });
      const rows = rowsOf(
        // The list turns them round: a new phone, whose contacts all have the same date, shows them from A to Z.
        await this.ExecuteQuery(
          `select * from contacts where account = ?
            order by timestamp desc, ifnull(nullif(name, ''), uri) collate nocase desc`,
          [account],
        ),
      );
      if (!session.lasts) return;
      if (rows.length > 0) showContacts(this, rows);
      this._contactsAccountId = account;
      this.setState({ contactsLoaded: true });
      followLoad(this);
    } catch (error) {
      timestampedLog('[contacts] load failed:', origin, (error as Error).message);
    }
  },

  _takeFromPhoneBook(contact: Contact, phoneBook: PhoneBook): void {
    if (!this._abPhonebookRead) return;
    const addresses = [contact.uri, ...this._phoneNumberVariants(contact.uri)];
    const entries = addresses.flatMap((address) => phoneBook.get(address) ?? []);
    if (entries[0] && mayBeNamed(this, contact)) contact.name = entries[0].name;
    const pictured = entries.find(({ photo }) => photo && this._abPhotoUsable(photo));
    contact.photo = pictured?.photo || contact.photo || this._abPhotoForContact(contact.uri, nameByUser(this, contact));
    const { avatarEmails } = this.state;
    contact.email ||= avatarEmails.get(contact.uri) || avatarEmails.get(lookupKey(nameByUser(this, contact))) || '';
  },

  /** What was shared with the app, and the chat that it was opened for. */
  _openWaiting(): void {
    void (phone.device.os === 'ios' ? this.fetchSharedItemsiOS() : this.fetchSharedItemsAndroidAtStart());
    const address = this.initialChatUri;
    this.initialChatUri = null;
    const contact = address ? this.lookupContact(address, true, true) : null;
    if (contact) this.selectContact(contact);
  },
});

async function moveOldRooms(root: Nuvra): Promise<void> {
  try {
    await root._migrateVideoconferenceRooms();
  } catch (error) {
    timestampedLog('[contacts] rooms keep their old addresses:', (error as Error).message);
  }
}

function tagConversation(root: Nuvra, contact: Contact): boolean {
  const talked = Boolean(contact.lastMessageId || contact.publicKey);
  if (!talked || hasTag(contact, 'messages') || root._abRules.isConferenceUri(contact.uri)) return false;
  contact.tags = withTag(contact.tags, 'messages');
  return true;
}

/** A missed call counts until it was seen, and a message from a push before the real one is here. */
function countUnread(root: Nuvra, contact: Contact): void {
  const { lastCallId, unread } = contact;
  if (lastCallId && !hasTag(contact, 'missed')) contact.unread = unread.filter((id) => id !== lastCallId);
  const pushed = root.state.incomingMessage[contact.uri];
  if (!pushed || contact.unread.includes(pushed._id)) return;
  contact.unread = [...contact.unread, pushed._id];
  contact.lastMessageId = pushed._id;
  contact.timestamp = pushed.createdAt;
}

/** The addresses are safe with who stays before the rows that they come from go. */
async function storeLinked(root: Nuvra, { keepers, repeated }: Linked): Promise<void> {
  const saves = keepers.map((keeper) => root.saveNuvraContact(keeper.uri, keeper, 'dedup-remote-id'));
  if ((await Promise.all(saves)).includes(false)) return; // the next load tries again
  root.deleteDuplicateContacts(repeated);
  for (const keeper of keepers) root._abReplicateGained(keeper);
}

/** What the user has said about themselves, and their key, which the row may not have yet. */
function followOwnRow(root: Nuvra, self: Contact): void {
  self.publicKey = root.state.keys?.public.trim() || self.publicKey;
  root.setState({ displayName: ownName(self), organization: self.organization, email: self.email });
}

function showContacts(root: Nuvra, rows: Row[]): void {
  const phoneBook = phoneBookByAddress(root.state.contacts);
  const changed = new Set<Contact>();
  const loaded: Contact[] = [];
  for (const row of rows) {
    const { name, uri } = row;
    const contact =
      uri && !isTombstone(row) ? root.newContact(String(uri), String(name ?? ''), { sqlItem: row }) : null;
    if (!contact) continue;
    if (completeLoaded(root, contact, row, phoneBook)) changed.add(contact);
    loaded.push(contact);
  }
  const allContacts = collapseRepeated(root, loaded);
  const self = allContacts.find(({ uri }) => uri === root.state.accountId);
  if (self) followOwnRow(root, self);
  root.setState({ allContacts, ...listsOf(allContacts) });
  root.syncDisplayNamesToNative(allContacts);
  root.syncBypassDndToNative(allContacts);
  for (const contact of allContacts)
    if (changed.has(contact)) void root.saveNuvraContact(contact.uri, contact, 'Local AddressBook');
}

/** Adds what other places know of the contact. Answers whether that is worth storing. */
function completeLoaded(root: Nuvra, contact: Contact, row: Row, phoneBook: PhoneBook): boolean {
  const { email, name } = contact;
  const tagged = tagConversation(root, contact);
  root._takeFromPhoneBook(contact, phoneBook);
  countUnread(root, contact);
  const photo = root._abPersistablePhoto(contact.photo);
  return tagged || contact.name !== name || contact.email !== email || photo !== String(row['photo'] ?? '');
}

function collapseRepeated(root: Nuvra, loaded: Contact[]): Contact[] {
  const once = collapseByAddress(loaded);
  const rules = root._abRules;
  const server = new Map(root.state.connection?.addressbook.contacts.map((contact) => [contact.id, contact]));
  const defaultAddress = (serverId: string): string | null => {
    const address = server.has(serverId) ? rules.chosenDefaultUri(server.get(serverId)!) : null;
    return address && rules.normServerUri(address);
  };
  const wasThisOne = ({ id, remote_id }: Contact): boolean => root._abSeenContacts.of(id, remote_id ?? '') !== null;
  const linked = collapseByServerId(once.contacts, defaultAddress, wasThisOne);
  root.deleteDuplicateContacts(once.repeated);
  void storeLinked(root, linked);
  return linked.contacts;
}

function followLoad(root: Nuvra): void {
  root._scheduleStorageRecompute();
  root._onContactsReady();
  root.owned.after(OPEN_WAITING_AFTER_MS, root._openWaiting);
  root.owned.after(SWEEP_AFTER_MS, () => void root.dedupeContactsByUri());
}
