import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import type { UriRules } from '../foundation/uriRules';
import type { AddressBook, ServerContact } from '../nuvrartc/types';
import type { BookIndex } from './BookIndex';

/** The page gets its turn after so long. */
const HOLD_MS = 8;
const MOST_AT_ONCE = 20;

/** The account has signed out, and perhaps another one is here: the rest of the work would go to the wrong one. */
export class AccountChanged extends Error {}

/** One application of the server's address book to the contacts: what its steps share. */
export class Pass {
  /** The list of contacts has to be read anew at the end. */
  reload = false;
  private since = Date.now();

  constructor(
    readonly root: Nuvra,
    readonly book: AddressBook,
    readonly account: string,
    /** From the server itself, not from an earlier run of the app. */
    readonly isFetched: boolean,
    private readonly isStale: () => boolean,
  ) {}

  get rules(): UriRules {
    return this.root._abRules;
  }
  get index(): BookIndex {
    return this.root._abIndexOfServer();
  }
  get cards(): readonly Contact[] {
    return this.root.state.allContacts;
  }

  /** Before each contact and group: stops the work when the account has changed, and lets the page live on. */
  async next(what = 'pass aborted'): Promise<void> {
    if (Date.now() - this.since >= HOLD_MS) {
      await this.root._yieldToEventLoop();
      this.since = Date.now();
    }
    if (this.isStale()) throw new AccountChanged(`[ab] [get] ${what} — account changed mid-pass`);
  }

  /** Some at a time, since most of the work is waiting for the database or the server. */
  async together<Item>(items: Iterable<Item>, work: (item: Item) => Promise<unknown>, what?: string): Promise<void> {
    const running = new Set<Promise<unknown>>();
    for (const item of items) {
      await this.next(what);
      const one = work(item).finally(() => running.delete(one));
      running.add(one);
      if (running.size >= MOST_AT_ONCE) await Promise.race(running);
    }
    await Promise.all(running);
  }

  /** True once in a run of the app and account, and only when the server itself was read. */
  isFirst(step: string): boolean {
    const key = `${this.account} ${step}`;
    if (!this.isFetched || this.root._abDoneOnce.has(key)) return false;
    this.root._abDoneOnce.add(key);
    return true;
  }

  /** Changes of this contact are on their way to the server: what is there is older. */
  isUnderway({ uri }: Pick<Contact, 'uri'>): boolean {
    return this.root._abQueue.has(this.rules.normalizeUri(uri));
  }

  /** A contact that is left alone now gets its turn once its changes have arrived. */
  noteUnderway(card: Pick<Contact, 'uri'>): void {
    if (this.isUnderway(card)) this.root._abLeftAlone.add(this.rules.normalizeUri(card.uri));
  }

  /** By the server's id. Several may be linked to one, until the next load makes one of them. */
  cardsByServerId(): Map<string, Contact[]> {
    const cards = new Map<string, Contact[]>();
    for (const card of this.cards) {
      if (!card.remote_id) continue;
      const others = cards.get(card.remote_id);
      if (others) others.push(card);
      else cards.set(card.remote_id, [card]);
    }
    return cards;
  }

  isOnServer({ remote_id, uri, uris }: Pick<Contact, 'remote_id' | 'uri' | 'uris'>): boolean {
    if (remote_id && this.book.getContact(remote_id)) return true;
    return [uri, ...uris].some((address) => this.index.has(this.rules.normServerUri(address)));
  }

  /** Cards here that stand for this contact: those linked to it, else those at its addresses that are linked to nobody. */
  cardsFor(contact: ServerContact, linked: ReadonlyMap<string, Contact[]>): readonly Contact[] {
    const own = linked.get(contact.id);
    if (own) return own;
    const found = this.index.addressesOf(contact).flatMap((address) => this.root._holdersOf(address));
    const isFree = ({ remote_id }: Contact): boolean => !remote_id || !this.book.getContact(remote_id);
    return [...new Set(found)].filter(isFree);
  }
}
