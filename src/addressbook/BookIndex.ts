import type { UriRules } from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';

/** Finds people in the server's address book by address, without looking at the others. */
export class BookIndex {
  private contacts: readonly ServerContact[] = [];
  private readonly atAddress = new Map<string, ServerContact[]>();
  /** The addresses of a record never change: a write puts another record there. */
  private readonly addresses = new WeakMap<ServerContact, readonly string[]>();

  constructor(private readonly rules: Pick<UriRules, 'serverUris'>) {}

  /** In the form that the server keeps, the default one first. */
  addressesOf(contact: ServerContact): readonly string[] {
    const known = this.addresses.get(contact) ?? this.rules.serverUris(contact);
    this.addresses.set(contact, known);
    return known;
  }

  /** Reads the addresses of a whole book a few at a time: `next` lets the page live on. */
  async prepare(contacts: readonly ServerContact[], next: () => Promise<void>): Promise<void> {
    for (const contact of contacts) {
      await next();
      this.addressesOf(contact);
    }
  }

  /** In the order of the book. */
  find(address: string): readonly ServerContact[] {
    const found = this.atAddress.get(address) ?? [];
    if (found.length < 2) return found;
    return found.toSorted((one, other) => this.contacts.indexOf(one) - this.contacts.indexOf(other));
  }

  has(address: string): boolean {
    return this.atAddress.has(address);
  }

  /** Brings the index in step with the book. Only what lies between the unchanged ends is entered anew. */
  follow(contacts: readonly ServerContact[]): this {
    const before = this.contacts;
    if (contacts === before) return this;
    const shared = Math.min(before.length, contacts.length);
    let head = 0;
    while (head < shared && before[head] === contacts[head]) head += 1;
    let tail = 0;
    while (tail < shared - head && before.at(-1 - tail) === contacts.at(-1 - tail)) tail += 1;
    for (const contact of before.slice(head, before.length - tail)) this.leave(contact);
    for (const contact of contacts.slice(head, contacts.length - tail)) this.enter(contact);
    this.contacts = contacts;
    return this;
  }

  private enter(contact: ServerContact): void {
    for (const address of this.addressesOf(contact)) {
      const others = this.atAddress.get(address);
      if (others) others.push(contact);
      else this.atAddress.set(address, [contact]);
    }
  }

  private leave(contact: ServerContact): void {
    for (const address of this.addressesOf(contact)) {
      const left = (this.atAddress.get(address) ?? []).filter((other) => other !== contact);
      if (left.length > 0) this.atAddress.set(address, left);
      else this.atAddress.delete(address);
    }
  }
}
