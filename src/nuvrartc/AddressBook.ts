import { phone } from '../platform/phone';
import { BookCopy, type BookWrite } from './BookCopy';
import { BookFile } from './BookFile';
import { type BookPage, bookContact, bookGroup, type WireGroup } from './bookWire';
import { Emitter } from './Emitter';
import { isFinal, NoAnswer, type Server } from './Link';
import type { Results } from './wire';
import type {
  AddressBookEvents,
  AddressBook as AddressBookType,
  Done,
  ServerContact,
  ServerGroup,
  KnownPictures,
  PictureChange,
  WriteError,
  WrittenContact,
  WrittenGroup,
} from './types';

const FETCH_AGAIN_AFTER_MS = 2000;
const LONGEST_WAIT_MS = 60_000;
/** Refused for as long, the book may never come. Whoever goes on without it hears whom it blocks. */
const REFUSED_FOR_GOOD_MS = 16_000;
/** So many fit into a frame, however large they are. */
const PICTURES_AT_ONCE = 50;

/** The book of one account on this phone, from its sign-in to its sign-out. */
interface Shelf {
  readonly account: string;
  readonly copy: BookCopy;
  readonly file: BookFile;
  /** Read from the phone, or found missing. */
  opened: Promise<void> | null;
  /** Fetched on the present registration. */
  isFetched: boolean;
}

export class AddressBook extends Emitter<AddressBookEvents> implements AddressBookType {
  readonly #server: Server;
  #shelf: Shelf | null = null;
  #isRegistered = false;
  /** The fetch that runs, and the one that follows it for whoever asked meanwhile. */
  #fetching: Promise<Error | null> | null = null;
  #next: Promise<Error | null> | null = null;
  #retry: number | null = null;
  #retryMs = FETCH_AGAIN_AFTER_MS;
  #knownPictures: KnownPictures | null = null;
  /** One round after the other: the next one knows what the last one has brought. */
  #pictures: Promise<void> = Promise.resolve();

  constructor(server: Server) {
    super();
    this.#server = server;
  }

  get contacts(): readonly ServerContact[] {
    return this.#shelf?.copy.contacts ?? [];
  }
  get groups(): readonly ServerGroup[] {
    return this.#shelf?.copy.groups ?? [];
  }
  get policies(): readonly unknown[] {
    return this.#shelf?.copy.policies ?? [];
  }

  getContact(id: string): ServerContact | undefined {
    return this.#shelf?.copy.findContact(id);
  }
  getContactOnServer(id: string): ServerContact | undefined {
    return this.#shelf?.copy.findOnServer(id);
  }
  getGroup(id: string): ServerGroup | undefined {
    return this.groups.find((group) => group.id === id);
  }

  isMember(group: string, contact: string): boolean {
    return this.#shelf?.copy.isMember(group, contact) ?? false;
  }

  addContact(contact: ServerContact, done: Done): void {
    this.#write('addressbook-add-contact', { kind: 'contact', id: contact.id, object: asRead(contact) }, done);
  }
  updateContact(contact: WrittenContact, done: Done): void {
    const { avatar } = contact;
    if (avatar && ('data' in avatar || 'remove' in avatar)) return this.#writePicture(contact.id, avatar, done);
    this.#write(
      'addressbook-update-contact',
      { kind: 'contact', id: contact.id, object: asRead({ ...contact, avatar }) },
      done,
    );
  }
  deleteContact(id: string, done: Done): void {
    this.#write('addressbook-delete-contact', { kind: 'contact', id, object: null }, done);
  }
  addGroup(group: WrittenGroup, done: Done): void {
    this.#write('addressbook-add-group', { kind: 'group', id: group.id, object: onWire(group) }, done);
  }
  updateGroup(group: WrittenGroup, done: Done): void {
    this.#write('addressbook-update-group', { kind: 'group', id: group.id, object: onWire(group) }, done);
  }
  deleteGroup(id: string, done: Done): void {
    this.#write('addressbook-delete-group', { kind: 'group', id, object: null }, done);
  }

  refresh(done: Done): void {
    this.#fetch().then(
      (error) => done(error),
      (error: Error) => done(error),
    );
  }

  setAvatarCache(known: KnownPictures): void {
    this.#knownPictures = known;
  }

  /** An account comes to the connection, perhaps the one that was here before. */
  _expect(account: string): void {
    if (this.#shelf && this.#shelf.account !== account) this._empty();
  }

  /** Reads what the phone has, for whoever listens by now. */
  _open(account: string): void {
    if (!this.#isHeard()) return;
    this.#shelf ??= { account, copy: new BookCopy(), file: new BookFile(account), opened: null, isFetched: false };
    const shelf = this.#shelf;
    shelf.opened ??= shelf.file.read().then((pages) => {
      if (!pages || shelf !== this.#shelf) return;
      shelf.copy.take(pages, true);
      this.emit('dataCacheLoaded');
    });
  }

  _registered(account: string): void {
    this._open(account);
    if (!this.#shelf) return;
    this.#isRegistered = true;
    this.#shelf.isFetched = false;
    this.#retryMs = FETCH_AGAIN_AFTER_MS;
    void this.#fetch();
  }

  _disconnected(): void {
    this.#isRegistered = false;
    phone.timers.cancel(this.#retry);
    this.#retry = null;
  }

  /** The account signs out: nothing of it stays in memory. */
  _empty(): void {
    this._disconnected();
    this.#shelf = null;
  }

  #isHeard(): boolean {
    return this.listens('dataLoaded');
  }

  /** Whoever asks while a fetch runs gets the next one: the running one may have missed what they ask for. */
  #fetch(): Promise<Error | null> {
    if (!this.#fetching) {
      this.#fetching = this.#fetchNow().finally(() => {
        this.#fetching = null;
      });
      return this.#fetching;
    }
    this.#next ??= this.#fetching.then(() => {
      this.#next = null;
      return this.#fetch();
    });
    return this.#next;
  }

  async #fetchNow(): Promise<Error | null> {
    const shelf = this.#shelf;
    if (!shelf || !this.#isRegistered) return new NoAnswer('Not registered');
    await shelf.opened;
    try {
      const { pages, everything } = await this.#ask(shelf);
      if (shelf !== this.#shelf) return new NoAnswer('Signed out');
      await this.#take(shelf, pages, everything);
      this.#pictures = this.#pictures.then(() => this.#fetchPictures(shelf)).catch(() => undefined); // the next fetch tries again
      return null;
    } catch (error) {
      // Until it has succeeded once, much waits for it.
      if (shelf === this.#shelf && this.#isRegistered && !shelf.isFetched) {
        if (isFinal(error as Error) && this.#retryMs >= REFUSED_FOR_GOOD_MS) this.emit('dataRefused');
        this.#fetchLater();
      }
      return error as Error;
    }
  }

  /** Whoever else asks in vain meanwhile puts it off no further. */
  #fetchLater(): void {
    if (this.#retry !== null) return;
    this.#retry = phone.timers.after(this.#retryMs, () => {
      this.#retry = null;
      void this.#fetch();
    });
    this.#retryMs = Math.min(this.#retryMs * 2, LONGEST_WAIT_MS);
  }

  async #ask({ account, copy }: Shelf): Promise<{ pages: BookPage[]; everything: boolean }> {
    const pages: BookPage[] = [];
    let everything = copy.version === null;
    for (let since = copy.version; ; since = pages.at(-1)!.version) {
      try {
        pages.push(await this.#askPage(account, since));
      } catch (error) {
        if (!isUnknownVersion(error) || everything) throw error;
        // The server has another book than the one that we know.
        everything = true;
        pages.splice(0, pages.length, await this.#askPage(account, null));
      }
      if (!pages.at(-1)!.more) return { pages, everything };
    }
  }

  #askPage(account: string, since: number | null): Promise<BookPage> {
    return new Promise((answered, failed) =>
      this.#server._ask('addressbook-fetch', { account, since }, answered, failed),
    );
  }

  async #take(shelf: Shelf, pages: BookPage[], everything: boolean): Promise<void> {
    const { copy, file } = shelf;
    const isFirst = !shelf.isFetched;
    const version = copy.version;
    const { differs, removed } = copy.take(pages, everything);
    shelf.isFetched = true;
    for (const { type, id, name } of removed) this.emit('dataDeleted', { type, data: { id, name } });
    if (isFirst) this.emit('dataLoaded');
    else if (differs) this.emit('dataUpdated');
    if (everything) await file.replace(pages);
    else if (file.hasManyChanges) await file.replace([copy.asPage()]);
    else if (version !== copy.version) await file.add(...pages);
  }

  async #fetchPictures(shelf: Shelf): Promise<void> {
    const { account, copy } = shelf;
    const isOver = (): boolean => shelf !== this.#shelf || !this.#isRegistered;
    if (!this.#knownPictures || isOver() || !copy.contacts.some(({ avatar }) => avatar?.etag)) return;
    const known = new Map((await this.#knownPictures()).map(({ etag, id }) => [id, etag]));
    const wanted = copy.contacts.filter(({ avatar, id }) => avatar?.etag && avatar.etag !== known.get(id));
    for (let from = 0; from < wanted.length && !isOver(); from += PICTURES_AT_ONCE) {
      const ids = wanted.slice(from, from + PICTURES_AT_ONCE).map(({ id }) => id);
      const { pictures } = await new Promise<Results['addressbook-fetch-pictures']>((answered, failed) =>
        this.#server._ask('addressbook-fetch-pictures', { account, ids }, answered, failed),
      );
      if (!isOver() && pictures.length > 0) this.emit('avatars', pictures);
    }
  }

  /** Without the rest of the contact: that may be older here than on the server. */
  #writePicture(id: string, change: PictureChange, done: Done): void {
    const shelf = this.#shelf;
    if (!shelf) return queueMicrotask(() => done(new NoAnswer('There is no address book')));
    const device = { device_id: change.deviceId ?? undefined, device_name: change.deviceName };
    const content_type = 'data' in change ? change.contentType : undefined;
    const avatar = { ...('data' in change ? { data: change.data, content_type } : { remove: true }), ...device };
    this.#server._ask(
      'addressbook-update-contact',
      { account: shelf.account, id, since: null, avatar },
      ({ avatar: outcome = {} }) => {
        if (shelf !== this.#shelf) return done(null);
        const { code, error, version = 0, ...stored } = outcome;
        const described = { ...stored, device_id: device.device_id, content_type };
        const isRemoved = 'remove' in change && (code === 204 || code === 404);
        const page = isRemoved || !code ? shelf.copy.picture(id, isRemoved ? undefined : described, version) : null;
        if (page) void shelf.file.add(page);
        if (code) this.emit('avatars', [{ id, avatar: { code, error } }]);
        else if ('data' in change) this.emit('avatars', [{ id, avatar: described, data: change.data }]);
        done(null);
      },
      done,
    );
  }

  #write(kind: WriteKind, write: BookWrite, done: Done): void {
    const shelf = this.#shelf;
    if (!shelf) return queueMicrotask(() => done(new NoAnswer('There is no address book')));
    const { account, copy, file } = shelf;
    const { id, object } = write;
    const outcome = copy.write(write);
    const values = { account, id, since: copy.version, [write.kind]: object ?? undefined };
    const arrived = (): void => {
      outcome.arrived();
      // Whoever is told finds it on the phone too, whatever happens to the app next.
      void file.add(copy.asPage(write)).then(() => done(null));
    };
    const failed = (error: WriteError): void => {
      outcome.failed();
      error.retryable = !isFinal(error);
      error.isOutdated = error.message.startsWith('409');
      done(error);
      if (error instanceof NoAnswer || shelf !== this.#shelf) return;
      if (kind.startsWith('addressbook-update'))
        this.emit('dataUpdateFailed', { type: write.kind, id, retryable: error.retryable, error: error.message });
      if (error.isOutdated) void this.#fetch();
    };
    this.#server._ask(kind, values as never, arrived, failed);
  }
}

type WriteKind =
  | 'addressbook-add-contact'
  | 'addressbook-update-contact'
  | 'addressbook-delete-contact'
  | 'addressbook-add-group'
  | 'addressbook-update-group'
  | 'addressbook-delete-group';

const isUnknownVersion = (error: unknown): boolean => error instanceof Error && error.message.startsWith('410');

/** As it comes back from the server, so that an own write is no news then. */
const asRead = (contact: ServerContact): ServerContact => bookContact(JSON.parse(JSON.stringify(contact)), 'contact');

const onWire = ({ id, name, attributes, contacts }: WrittenGroup): WireGroup =>
  bookGroup(JSON.parse(JSON.stringify({ id, name, attributes, contacts: contacts.map((one) => one.id) })), 'group');
