import type { Contact, LocalProperties } from './contact';
import { nameFromAddress } from './contactAddress';
import { withChange } from './contactLists';
import { isSameAddress } from './conversationRows';
import { noteStored } from './recordVersions';

/**
 * The list with a contact as it was saved. What a save doesn't write stays here too: the record may be older than that.
 * A contact that has left the list meanwhile doesn't come back.
 */
export function withSaved(contacts: Contact[], saved: Contact, isNew: boolean): Contact[] {
  const known = contacts.find(({ id }) => id === saved.id);
  if (!known) return isNew ? [...contacts, saved] : contacts;
  const { deleted, deletedTimestamp, storagePurged } = known;
  noteStored(saved); // what has changed while it was being written is in the new record too
  return withChange(contacts, saved.id, {
    ...saved,
    deleted,
    deletedTimestamp,
    storagePurged,
    remote_id: saved.remote_id || known.remote_id,
    lastCallTimestamp: saved.lastCallTimestamp ?? known.lastCallTimestamp,
  });
}

/**
 * Makes a new record of an address the stored contact that has this address already. What the record says wins, and
 * what it left open comes from there.
 */
export function takeOver(contact: Contact, stored: Partial<Contact> & Pick<Contact, 'id' | 'name'>): void {
  const open = Object.entries(stored).filter(([field]) => isOpen(contact[field as keyof Contact]));
  Object.assign(contact, Object.fromEntries(open), { id: stored.id });
  if (stored.name && [contact.uri, nameFromAddress(contact.uri)].includes(contact.name)) contact.name = stored.name;
  for (const list of ['uris', 'tags', 'unread'] as const)
    contact[list] = [...new Set([...contact[list], ...(stored[list] ?? [])])];
}

/**
 * A contact with what another one had that loses all its addresses to it: groups, unread marks, a block, and the key if
 * that belongs to its main address now.
 */
export function withInheritance(heir: Contact, other: Contact): Contact {
  const { participants, photo, properties } = other;
  const localProperties = withoutServerMarks(other.localProperties);
  const latest = other.timestamp > heir.timestamp ? other : heir;
  const { direction, lastCallDuration, lastMessage, lastMessageId, timestamp } = latest;
  const contact = {
    ...heir,
    direction,
    lastCallDuration,
    lastMessage,
    lastMessageId,
    timestamp,
    publicKey: isSameAddress(heir.uri, other.uri) ? other.publicKey || heir.publicKey : heir.publicKey,
  };
  // The user has seen the heir's in the form. But "Bob" may only be guessed from an address, and the other one typed.
  const isGuessed = other.localProperties?.named && !heir.localProperties?.named;
  const name = (!isGuessed && heir.name) || other.name;
  takeOver(contact, { id: heir.id, name, localProperties, participants, photo, properties });
  for (const list of ['tags', 'unread'] as const) contact[list] = [...new Set([...heir[list], ...other[list]])];
  return contact;
}

/** Whether the other one is deleted on the server says nothing about the heir. */
function withoutServerMarks(properties: LocalProperties = {}): LocalProperties {
  const { serverDeleted: _, serverDeletePending: _1, serverRestorePending: _2, ...own } = properties;
  return own;
}

const isOpen = (value: unknown): boolean =>
  !value || (typeof value === 'object' && !(value instanceof Date) && Object.keys(value).length === 0);

/** The list itself when the address is, or isn't, in it already. */
export function withAddress(addresses: string[], address: string, listed: boolean): string[] {
  if (addresses.includes(address) === listed) return addresses;
  return listed ? [...addresses, address] : addresses.filter((one) => one !== address);
}

/** What the user calls themselves: empty when the name is only the address, or what the app wrote for want of one. */
export function ownName({ name, uri }: Pick<Contact, 'name' | 'uri'>): string {
  const given = name.trim();
  return given === 'Myself' || given.toLowerCase() === uri ? '' : given;
}
