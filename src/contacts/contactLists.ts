import type { Contact } from './contact';

/** The list with a changed copy of one contact: whoever draws it sees which one is new. */
export function withChange(contacts: readonly Contact[], id: string, change: Partial<Contact>): Contact[] {
  return withChanges(contacts, new Map([[id, change]]));
}

/** By id, all in one go. */
export function withChanges(contacts: readonly Contact[], changes: ReadonlyMap<string, Partial<Contact>>): Contact[] {
  return contacts.map((contact) => (changes.has(contact.id) ? { ...contact, ...changes.get(contact.id) } : contact));
}

export function withoutIds(contacts: readonly Contact[], ...ids: string[]): Contact[] {
  const gone = new Set(ids);
  return contacts.filter(({ id }) => !gone.has(id));
}

/** Those at one of these addresses. */
export function atAddresses(contacts: readonly Contact[], addresses: readonly string[]): Contact[] {
  const wanted = new Set(addresses.map((address) => address.toLowerCase()));
  return contacts.filter(({ uri }) => wanted.has(uri.toLowerCase()));
}
