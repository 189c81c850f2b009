import type { Contact } from './contact';
import { hasTag } from './contactTags';
import { isDeletedContact } from './deletionMarks';
import type { PhoneBookEntry } from './state';

/** What the rest of the app keeps beside the list. */
export interface ContactLists {
  favoriteUris: string[];
  blockedUris: string[];
  missedCalls: string[];
  /** Room → whom the user invited there. */
  myInvitedParties: Record<string, string[]>;
}

export function listsOf(contacts: readonly Contact[]): ContactLists {
  const tagged = (tag: string): Contact[] => contacts.filter((contact) => hasTag(contact, tag));
  const addresses = (tag: string): string[] => tagged(tag).map(({ uri }) => uri);
  const myInvitedParties: Record<string, string[]> = Object.create(null); // a room may be called "constructor"
  for (const { participants, uri } of contacts) {
    if (participants.length > 0) myInvitedParties[uri.split('@', 1)[0]!] = [...participants];
  }
  return {
    favoriteUris: addresses('favorite'),
    blockedUris: addresses('blocked'),
    missedCalls: tagged('missed').flatMap(({ lastCallId }) => lastCallId || []),
    myInvitedParties,
  };
}

/** By address in lower case. */
export type PhoneBook = ReadonlyMap<string, readonly PhoneBookEntry[]>;

export function phoneBookByAddress(entries: readonly PhoneBookEntry[]): PhoneBook {
  return grouped(entries, ({ uri }) => uri.toLowerCase());
}

/** The contacts that stay, and the ids of those that only repeat one of them. */
export interface Collapsed {
  contacts: Contact[];
  repeated: string[];
}

export interface Linked extends Collapsed {
  /** Those that have gained addresses. */
  keepers: Contact[];
}

/** Of several contacts with the same address the latest stays, but one in the Deleted folder only when all are there. */
export function collapseByAddress(contacts: readonly Contact[]): Collapsed {
  const keepers = new Map<string, Contact>();
  for (const contact of contacts) {
    const keeper = keepers.get(contact.uri);
    if (!keeper || (isDeletedContact(keeper) && !isDeletedContact(contact))) keepers.set(contact.uri, contact);
  }
  return without(contacts, new Set(contacts.filter((contact) => keepers.get(contact.uri) !== contact)));
}

/**
 * Contacts that the server knows as one become one, under all their addresses. Who was this one before stays, for the user may
 * just have changed them; else the server's default address decides, or the smaller id.
 */
export function collapseByServerId(
  contacts: readonly Contact[],
  defaultAddress: (serverId: string) => string | null,
  wasThisOne: (contact: Contact) => boolean,
): Linked {
  const linked = grouped(contacts, ({ remote_id }) => remote_id || '');
  linked.delete('');
  const repeated = new Set<Contact>();
  const keepers: Contact[] = [];
  for (const [serverId, group] of linked) {
    if (group.length < 2) continue;
    const address = defaultAddress(serverId);
    group.sort((one, other) => (one.id < other.id ? -1 : 1));
    const present = group.filter((contact) => !isDeletedContact(contact));
    const able = present.length > 0 ? present : group;
    const keeper = able.find(wasThisOne) ?? able.find(({ uri }) => uri === address) ?? able[0]!;
    const others = group.filter((contact) => contact !== keeper);
    const addresses = new Set([...keeper.uris, ...others.flatMap(({ uri, uris }) => [uri, ...uris])]);
    keeper.uris = [...addresses].filter((one) => one && one.trim().toLowerCase() !== keeper.uri);
    keeper.unread = [...new Set(able.flatMap(({ unread }) => unread))];
    keepers.push(keeper);
    for (const contact of others) repeated.add(contact);
  }
  return { ...without(contacts, repeated), keepers };
}

function without(contacts: readonly Contact[], repeated: ReadonlySet<Contact>): Collapsed {
  return {
    contacts: contacts.filter((contact) => !repeated.has(contact)),
    repeated: [...repeated].map(({ id }) => id),
  };
}

function grouped<Item>(items: readonly Item[], keyOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return groups;
}
