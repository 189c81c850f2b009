import type { Contact } from './contact';

/** A record, and the keys under which it was entered: it may have changed since. */
type Entry = Pick<Contact, 'id' | 'uri' | 'uris'> & { contact: Contact };

/** Finds contacts by id and by every address they have, without looking at the others. */
export class ContactIndex {
  /** In the order of the list. */
  private entries: Entry[] = [];
  private readonly found = new Map<string, Contact[]>();
  /** New contacts on their way into the list, by address. */
  private readonly expected = new Map<string, Contact>();

  /** Whose main address or id it is; else, of those who list it, the last one. */
  get(key: string): Contact | undefined {
    const holders = this.found.get(key);
    return holders?.findLast(({ id, uri }) => id === key || uri === key) ?? holders?.at(-1) ?? this.expected.get(key);
  }

  getAll(key: string): readonly Contact[] {
    const expected = this.expected.get(key);
    return this.found.get(key) ?? (expected ? [expected] : []);
  }

  /** Brings the index in step with the list. Only what lies between the unchanged ends is entered anew. */
  follow(contacts: readonly Contact[]): void {
    const { entries } = this;
    const shared = Math.min(entries.length, contacts.length);
    let head = 0;
    while (head < shared && isUnchanged(entries[head]!, contacts[head]!)) head += 1;
    let tail = 0;
    while (tail < shared - head && isUnchanged(entries.at(-1 - tail)!, contacts.at(-1 - tail)!)) tail += 1;

    const added = contacts.slice(head, contacts.length - tail).map(entryOf);
    if (head + tail === 0) this.found.clear();
    else for (const entry of entries.slice(head, entries.length - tail)) this.leave(entry);
    for (const entry of added) this.enter(entry, tail > 0 ? contacts : null);
    this.entries = [...entries.slice(0, head), ...added, ...entries.slice(entries.length - tail)];
    for (const address of this.expected.keys()) if (this.found.has(address)) this.forget(address);
  }

  /** Lets a new contact be found while it is being stored. */
  expect(contact: Contact): void {
    this.expected.set(contact.uri, contact);
  }

  /** The contact will not come into the list. */
  forget(address: string): void {
    this.expected.delete(address);
  }

  clear(): void {
    this.follow([]);
    this.expected.clear();
  }

  /** `order` is given when others of the list may come after the new one. */
  private enter(entry: Entry, order: readonly Contact[] | null): void {
    for (const key of keysOf(entry)) {
      const holders = this.found.get(key);
      if (!holders) this.found.set(key, [entry.contact]);
      else if (!holders.includes(entry.contact)) {
        holders.push(entry.contact);
        if (order) holders.sort((one, other) => order.indexOf(one) - order.indexOf(other));
      }
    }
  }

  private leave(entry: Entry): void {
    for (const key of keysOf(entry)) {
      const left = (this.found.get(key) ?? []).filter((contact) => contact !== entry.contact);
      if (left.length > 0) this.found.set(key, left);
      else this.found.delete(key);
    }
  }
}

const entryOf = (contact: Contact): Entry => ({ contact, id: contact.id, uri: contact.uri, uris: contact.uris });

function isUnchanged({ contact, id, uri, uris }: Entry, present: Contact): boolean {
  return contact === present && id === present.id && uri === present.uri && uris === present.uris;
}

/** Further addresses are kept as they were given; they are found in lower case too. Some come twice. */
function keysOf({ id, uri, uris }: Entry): string[] {
  const keys = [id, uri];
  for (const address of uris) {
    const plain = address.toLowerCase();
    if (address) keys.push(address);
    if (plain !== address) keys.push(plain);
  }
  return keys;
}
