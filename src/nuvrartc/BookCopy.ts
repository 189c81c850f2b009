import { type BookPage, bookContact, type WireGroup } from './bookWire';
import type { ServerAvatar, ServerContact, ServerGroup } from './types';

/** A write that is on its way. Null deletes. */
export type BookWrite =
  | { kind: 'contact'; id: string; object: ServerContact | null }
  | { kind: 'group'; id: string; object: WireGroup | null };

interface Books {
  contact: Map<string, ServerContact>;
  group: Map<string, WireGroup>;
}

/** The address book as the server has it, and beside it as it will be once the own writes have arrived. */
export class BookCopy {
  /** What was fetched last. */
  version: number | null = null;
  policies: readonly unknown[] = [];
  readonly #server: Books = { contact: new Map(), group: new Map() };
  /** Own changes of pictures: a page that was on its way already doesn't know of them. */
  readonly #pictures = new Map<string, { avatar: ServerAvatar | undefined; version: number }>();
  #shown: Books = { contact: new Map(), group: new Map() };
  readonly #underway = new Set<BookWrite>();
  #contacts: ServerContact[] | null = null;
  #groups: ServerGroup[] | null = null;

  get contacts(): readonly ServerContact[] {
    this.#contacts ??= [...this.#shown.contact.values()];
    return this.#contacts;
  }

  get groups(): readonly ServerGroup[] {
    this.#groups ??= [...this.#shown.group.values()].map((group) => this.#withMembers(group));
    return this.#groups;
  }

  isMember(group: string, contact: string): boolean {
    return this.#shown.group.get(group)?.contacts.includes(contact) ?? false;
  }

  findContact(id: string): ServerContact | undefined {
    return this.#shown.contact.get(id);
  }

  /** Without own writes that are still on their way. */
  findOnServer(id: string): ServerContact | undefined {
    return this.#server.contact.get(id);
  }

  /**
   * Takes over what was fetched. Answers whether anything is different, and what was here and is gone. Whoever is only
   * missing where everything was asked for is not reported: the server may have lost its book.
   */
  take(pages: readonly BookPage[], everything: boolean): { differs: boolean; removed: BookPage['removed'] } {
    const before: Books = { contact: new Map(this.#server.contact), group: new Map(this.#server.group) };
    if (everything) {
      this.#server.contact.clear();
      this.#server.group.clear();
    }
    let differs = false;
    const removed: BookPage['removed'] = [];
    for (const page of pages) {
      for (const one of page.contacts)
        differs = put(this.#server.contact, this.#pictured(one, page.version), before.contact) || differs;
      for (const one of page.groups) differs = put(this.#server.group, one, before.group) || differs;
      for (const one of page.removed) if (this.#server[one.type].delete(one.id)) removed.push(one);
      this.version = page.version;
      this.policies = page.policies;
    }
    this.#shown = { contact: new Map(this.#server.contact), group: new Map(this.#server.group) };
    for (const write of this.#underway) apply(write, this.#shown);
    this.#forgetLists();
    const { contact, group } = this.#server;
    const isSmaller = contact.size < before.contact.size || group.size < before.group.size;
    return { differs: differs || isSmaller, removed: everything ? [] : removed };
  }

  /** Without a write: all that the server has. */
  asPage(write?: BookWrite): BookPage {
    const { contact, group } = this.#server;
    const page = { policies: [...this.policies], removed: [], version: this.version ?? 0, more: false };
    if (!write) return { ...page, contacts: [...contact.values()], groups: [...group.values()] };
    const { kind, id, object } = write;
    if (!object) return { ...page, contacts: [], groups: [], removed: [{ type: kind, id, name: '' }] };
    return {
      ...page,
      contacts: kind === 'contact' ? [contact.get(id) ?? object] : [],
      groups: kind === 'group' ? [object] : [],
    };
  }

  /** What is known of a contact's picture from now on, as a page to keep; null when nobody is there. */
  picture(id: string, avatar: ServerAvatar | undefined, version: number): BookPage | null {
    this.#pictures.set(id, { avatar, version });
    for (const { contact } of [this.#server, this.#shown]) {
      const held = contact.get(id);
      if (held) contact.set(id, bookContact({ ...held, avatar }, 'contact'));
    }
    this.#forgetLists();
    const object = this.#server.contact.get(id);
    return object ? this.asPage({ kind: 'contact', id, object }) : null;
  }

  /** Shows the write at once. To be told how it went. */
  write(write: BookWrite): { arrived(): void; failed(): void } {
    this.#underway.add(write);
    this.#show(write);
    return {
      arrived: () => {
        this.#underway.delete(write);
        apply(write, this.#server);
      },
      failed: () => {
        this.#underway.delete(write);
        this.#show(this.#latest(write));
      },
    };
  }

  #pictured(contact: ServerContact, version: number): ServerContact {
    const own = this.#pictures.get(contact.id);
    if (own && own.version > version) return bookContact({ ...contact, avatar: own.avatar }, 'contact');
    this.#pictures.delete(contact.id);
    return contact;
  }

  /** Members are looked up when somebody asks for them: most of the time, nobody does. */
  #withMembers(group: WireGroup): ServerGroup {
    let members: readonly ServerContact[] | null = null;
    const { contact } = this.#shown;
    return {
      ...group,
      get contacts() {
        members ??= group.contacts.flatMap((id) => contact.get(id) ?? []);
        return members;
      },
    };
  }

  #latest({ kind, id }: BookWrite): BookWrite {
    const later = [...this.#underway].findLast((other) => other.kind === kind && other.id === id);
    return later ?? ({ kind, id, object: this.#server[kind].get(id) ?? null } as BookWrite);
  }

  #show(write: BookWrite): void {
    apply(write, this.#shown);
    this.#forgetLists();
  }

  #forgetLists(): void {
    this.#contacts = null;
    this.#groups = null;
  }
}

function apply(write: BookWrite, { contact, group }: Books): void {
  if (!write.object) (write.kind === 'contact' ? contact : group).delete(write.id);
  else if (write.kind === 'contact') contact.set(write.id, { ...write.object, avatar: contact.get(write.id)?.avatar });
  else group.set(write.id, write.object);
}

/** Whether it is news. */
function put<T extends { id: string }>(held: Map<string, T>, one: T, before: Map<string, T>): boolean {
  const known = before.get(one.id);
  const isNews = !known || JSON.stringify(known) !== JSON.stringify(one);
  held.set(one.id, isNews ? one : known); // the same record as before, for whoever compares
  return isNews;
}
