import type { BookPage, WireGroup } from '../../src/nuvrartc/wire';
import type { ServerContact } from '../../src/nuvrartc/types';
import { Refused } from '../connections/requests';
import type { SeededBook } from '../controls/ServerControls';
import type { Stamps } from '../store/Stamps';
import type { Store } from '../store/Store';
import type { Pictures } from './Pictures';

type Kind = 'contact' | 'group';
interface Row {
  kind: Kind;
  id: string;
  /** Of the last change. */
  version: number;
  device: string;
  name: string;
  /** JSON; null once the object is removed. */
  body: string | null;
}
interface Change {
  account: string;
  /** The device that makes it. */
  device: string;
}

const PAGE_BYTES = 1024 * 1024;

/** Everybody's contacts and groups. Each change has a version, larger than all before it. */
export class AddressBooks {
  constructor(
    private readonly store: Store,
    private readonly stamps: Stamps,
    private readonly pictures: Pictures,
  ) {}

  /** What has changed since a version, or everything, as much as one frame takes. */
  fetch(account: string, since: number | null): BookPage {
    const [first, last] = this.versions(account);
    if (since !== null && (since < first || since > last)) throw new Refused('410 Unknown version');
    const page: BookPage = { contacts: [], groups: [], policies: [], removed: [], version: last, more: false };
    let bytes = 0;
    const rows = this.store.each<Omit<Row, 'version'> & { latest: number; isPictured: number }>(
      `select book.kind, book.id, book.name, book.body, max(book.version, coalesce(pictures.version, 0)) as latest,
          pictures.data is not null as isPictured
        from book left join pictures
          on book.kind = 'contact' and pictures.account = book.account and pictures.contact = book.id
        where book.account = ? and latest > ? and (body is not null or ?) order by latest`,
      account,
      since ?? 0,
      since === null ? 0 : 1,
    );
    for (const { body, id, isPictured, kind, latest, name } of rows) {
      if (bytes > PAGE_BYTES) return { ...page, more: true };
      bytes += (body ?? '').length;
      page.version = latest;
      if (body === null) page.removed.push({ type: kind, id, name });
      else if (kind === 'contact')
        page.contacts.push(isPictured ? this.pictured(account, body) : (JSON.parse(body) as ServerContact));
      else page.groups.push(JSON.parse(body) as WireGroup);
    }
    return { ...page, version: last };
  }

  write(change: Change, kind: Kind, object: ServerContact | WireGroup, since: number | null): void {
    this.refuseConflict(change, kind, object.id, since);
    this.put(change, kind, object.id, object.name, kind === 'group' ? this.known(change, object as WireGroup) : object);
  }

  update(change: Change, kind: Kind, object: ServerContact | WireGroup, since: number | null): void {
    this.refuseConflict(change, kind, object.id, since);
    if (!this.find(change.account, kind, object.id)?.body) throw new Refused('404 Not found');
    this.write(change, kind, object, null);
  }

  remove(change: Change, kind: Kind, id: string, since: number | null = null): void {
    this.refuseConflict(change, kind, id, since);
    const row = this.find(change.account, kind, id);
    if (!row?.body) return;
    this.put(change, kind, id, row.name, null);
    if (kind === 'group') return;
    this.pictures.forget(change.account, id);
    for (const { body } of this.groups(change.account)) {
      const group = JSON.parse(body!) as WireGroup;
      if (!group.contacts?.includes(id)) continue;
      const contacts = group.contacts.filter((member) => member !== id);
      this.put(change, 'group', group.id, group.name, { ...group, contacts });
    }
  }

  has(account: string, contact: string): boolean {
    return Boolean(this.find(account, 'contact', contact)?.body);
  }

  all(account: string): SeededBook {
    const objects = (kind: Kind): Row[] =>
      this.store.list<Row>(
        'select * from book where account = ? and kind = ? and body is not null order by version',
        account,
        kind,
      );
    return {
      contacts: objects('contact').map(({ body }) => this.pictured(account, body!)),
      groups: objects('group').map(({ body }) => JSON.parse(body!) as WireGroup),
    };
  }

  /** Whether somebody with this address, or this number, is in a group of those whom the account has blocked. */
  blocks(account: string, address: string): boolean {
    const [user = ''] = address.split('@');
    const forms = /^\+?\d+$/.test(user) ? [address, user] : [address];
    const hasForm = (contact: string): boolean => {
      const body = this.find(account, 'contact', contact)?.body;
      return !!body && (JSON.parse(body) as ServerContact).uris.some(({ uri }) => forms.includes(uri.toLowerCase()));
    };
    return this.groups(account)
      .filter(({ name }) => name.toLowerCase() === 'blocked')
      .some(({ body }) => (JSON.parse(body!) as WireGroup).contacts.some(hasForm));
  }

  seed(account: string, { contacts = [], groups = [], pictures = {} }: Partial<SeededBook>): void {
    const change = { account, device: 'another client' };
    for (const contact of contacts) this.put(change, 'contact', contact.id, contact.name ?? '', contact);
    for (const group of groups) this.put(change, 'group', group.id, group.name ?? '', group);
    for (const [contact, data] of Object.entries(pictures))
      this.pictures.write(account, contact, { data, device_id: change.device }, () => undefined);
  }

  /** The next one begins with a later version: nobody has seen any of it. */
  lose(account: string): void {
    for (const { id } of this.all(account).contacts) this.pictures.forget(account, id);
    for (const table of ['book', 'books']) this.store.run(`delete from ${table} where account = ?`, account);
  }

  private groups(account: string): Row[] {
    return this.store.list<Row>(
      `select * from book where account = ? and kind = 'group' and body is not null`,
      account,
    );
  }

  private pictured(account: string, body: string): ServerContact {
    const contact = JSON.parse(body) as ServerContact;
    const avatar = this.pictures.describe(account, contact.id);
    return avatar ? { ...contact, avatar } : contact;
  }

  /** A group holds no members that the book hasn't. */
  private known({ account }: Change, group: WireGroup): WireGroup {
    const contacts = group.contacts.filter((id) => this.find(account, 'contact', id)?.body);
    return { ...group, contacts };
  }

  private find(account: string, kind: Kind, id: string): Row | null {
    return this.store.find<Row>('select * from book where account = ? and kind = ? and id = ?', account, kind, id);
  }

  /** What its author hasn't seen is not overwritten. */
  private refuseConflict({ account, device }: Change, kind: Kind, id: string, since: number | null): void {
    const row = since === null ? null : this.find(account, kind, id);
    if (row && row.version > since! && row.device !== device) throw new Refused('409 Changed on another device');
  }

  private put({ account, device }: Change, kind: Kind, id: string, name: string, object: object | null): void {
    this.versions(account);
    this.store.run(
      'insert or replace into book (account, kind, id, version, device, name, body) values (?, ?, ?, ?, ?, ?, ?)',
      account,
      kind,
      id,
      this.stamps.next(),
      device,
      name ?? '',
      object && JSON.stringify({ ...object, avatar: undefined }), // the picture has its own row
    );
  }

  /** Of the empty book, and the latest one. */
  private versions(account: string): [first: number, last: number] {
    const book = this.store.find<{ first: number; last: number }>(
      `select first, max(
          (select coalesce(max(version), 0) from book where book.account = books.account),
          (select coalesce(max(version), 0) from pictures where pictures.account = books.account)
        ) as last from books where account = ?`,
      account,
    );
    if (book) return [book.first, Math.max(book.first, book.last)];
    const first = this.stamps.next();
    this.store.run('insert into books (account, first) values (?, ?)', account, first);
    return [first, first];
  }
}
