import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { isIpDomain, type UriRules } from '../foundation/uriRules';
import type { AddressBook, ServerContact } from '../nuvrartc/types';
import type { BookIndex } from './BookIndex';
import { areTwo, findMatches } from './contactIdentity';

/** The page gets its turn after so long. */
const HOLD_MS = 5;
const MOST_AT_ONCE = 20;

/** The account has signed out, and perhaps another one is here: the rest of the work would go to the wrong one. */
export class AccountChanged extends Error {}

/** One application of the server's address book to the contacts: what its steps share. */
export class Pass {
  /** The list of contacts has to be read anew at the end. */
  reload = false;
  /** Whoever is missing in the server's book was removed by nobody. */
  isBookLost = false;
  private since = Date.now();
  /** Good for as long as the list of contacts is the same. */
  private linked: { of: readonly Contact[]; cards: ReadonlyMap<string, readonly Contact[]> } | null = null;
  private usable: { of: readonly Contact[]; cards: readonly Contact[] } | null = null;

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
  cardsByServerId(): ReadonlyMap<string, readonly Contact[]> {
    if (this.linked?.of !== this.cards) this.linked = { of: this.cards, cards: groupedByServerId(this.cards) };
    return this.linked.cards;
  }

  /** Those that a server could reach. */
  async usableCards(): Promise<readonly Contact[]> {
    if (this.usable?.of === this.cards) return this.usable.cards;
    const of = this.cards;
    const cards: Contact[] = [];
    for (const card of of) {
      await this.next();
      if (card.uri && !isIpDomain(card.uri)) cards.push(card);
    }
    this.usable = { of, cards };
    return cards;
  }

  isOnServer(card: Pick<Contact, 'remote_id' | 'uri' | 'uris'>): boolean {
    if (card.remote_id && this.book.getContact(card.remote_id)) return true;
    return findMatches(this.rules, this.index, card).length > 0;
  }

  /**
   * Cards here that stand for this contact: those linked to it, else those that are linked to nobody and fit nobody better. Of
   * several who only list its address, the first one does.
   */
  cardsFor(contact: ServerContact, linked: ReadonlyMap<string, readonly Contact[]>): readonly Contact[] {
    const own = linked.get(contact.id);
    if (own) return own;
    const isFree = ({ remote_id }: Contact): boolean => !remote_id || !this.book.getContact(remote_id);
    const isOther = (card: Contact, one: ServerContact): boolean =>
      linked.has(one.id) || (this.isUnderway(card) && areTwo(this.rules, this.index, card, one));
    const isFitting = (card: Contact): boolean =>
      findMatches(this.rules, this.index, card).find((one) => !isOther(card, one))?.id === contact.id;
    const holders = this.index.addressesOf(contact).flatMap((address) => this.root._holdersOf(address));
    const fitting = [...new Set(holders)].filter((card) => isFree(card) && isFitting(card));
    const same = fitting.filter((card) => this.hasSameMain(card, contact));
    return same.length > 0 ? same : fitting.slice(0, 1);
  }

  hasSameMain({ uri }: Pick<Contact, 'uri'>, contact: ServerContact): boolean {
    return this.rules.normServerUri(uri) === this.index.addressesOf(contact)[0];
  }
}

function groupedByServerId(cards: readonly Contact[]): Map<string, Contact[]> {
  const grouped = new Map<string, Contact[]>();
  for (const card of cards) {
    if (!card.remote_id) continue;
    const others = grouped.get(card.remote_id);
    if (others) others.push(card);
    else grouped.set(card.remote_id, [card]);
  }
  return grouped;
}
