import type { Contact } from './contact';

/** A selected address, and whom it belongs to. */
export interface Selected {
  address: string;
  contact: Contact | null;
}

export interface Counted {
  contact: Contact;
  /** Chat messages. */
  messages: number;
}

/** What the phone book calls its entries: no property of the person. */
const phoneBookTags = new Set(['contact', 'phone', 'email']);

/** All addresses of the selected, in their order; the first way of writing one stays. */
export function mergedAddresses(selection: readonly Selected[]): string[] {
  const all = selection.flatMap(({ address, contact }) => [address, contact?.uri ?? '', ...(contact?.uris ?? [])]);
  const byPlainForm = new Map<string, string>();
  for (const address of all.map((one) => one.trim()).filter(Boolean)) {
    const plain = address.toLowerCase();
    if (!byPlainForm.has(plain)) byPlainForm.set(plain, address);
  }
  return [...byPlainForm.values()];
}

/** Whom the user has written with most stays; then whom the server knows, so that all devices choose alike. */
export function keeperFirst(one: Counted, other: Counted): number {
  if (one.messages !== other.messages) return other.messages - one.messages;
  const [mine, theirs] = [one.contact.remote_id || '', other.contact.remote_id || ''];
  if (!mine !== !theirs) return mine ? -1 : 1;
  return mine.localeCompare(theirs) || one.contact.id.localeCompare(other.contact.id);
}

/** The keeper with all addresses, tags and unread marks, with the latest message, and a proper name when anybody had one. */
export function merged(
  keeper: Contact,
  selection: readonly Selected[],
  isEcho: (name: string, addresses: string[]) => boolean,
): Partial<Contact> {
  const addresses = mergedAddresses(selection);
  const contacts = selection.flatMap(({ contact }) => contact ?? []);
  const names = [keeper, ...contacts].map(({ name }) => name);
  const tags = contacts.flatMap((contact) => contact.tags).filter((tag) => !phoneBookTags.has(tag.toLowerCase()));
  const latest = [keeper, ...contacts].reduce((one, next) => (next.timestamp > one.timestamp ? next : one));
  const { direction, lastCallDuration, lastMessage, lastMessageId, timestamp } = latest;
  return {
    direction,
    lastCallDuration,
    lastMessage,
    lastMessageId,
    timestamp,
    unread: [...new Set([keeper, ...contacts].flatMap(({ unread }) => unread))],
    name: names.find((name) => !isEcho(name, [keeper.uri, ...addresses])) ?? keeper.name,
    uris: addresses.filter((address) => address.toLowerCase() !== keeper.uri.toLowerCase()),
    tags: [...new Set([...keeper.tags, ...tags])],
  };
}
