import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { rowsOf } from '../foundation/database';
import type { ServerContact } from '../nuvrartc/types';
import type { SharedFacts } from './sharedFacts';

/**
 * What the server said of each card when both were brought together last. What differs from it was changed since: here, if
 * the card differs, and by another device, if the server does. It is kept in the card's row.
 */
export class SeenContacts {
  /** By card: JSON of the server contact's id and what it said. */
  private readonly known = new Map<string, string>();
  private readonly news = new Set<string>();
  /** By card: both as they were when there was nothing to bring together. */
  private readonly alike = new Map<string, readonly unknown[]>();
  private opened: Promise<void> | null = null;

  constructor(
    private readonly root: Pick<Nuvra, 'ExecuteQuery'>,
    readonly account: string,
  ) {}

  open(): Promise<void> {
    this.opened ??= this.read().catch(() => undefined);
    return this.opened;
  }

  /** Null when the card was never together with this contact of the server. */
  of(card: string, serverId: string): SharedFacts | null {
    const text = this.known.get(card);
    if (!text) return null;
    const [id, facts] = JSON.parse(text) as [string, SharedFacts];
    return id === serverId ? facts : null;
  }

  /** Nothing has changed since `noteAlike`: in most runs that holds for nearly all, and a look at each takes long. */
  areAlike(card: Contact, contact: ServerContact): boolean {
    const before = this.alike.get(card.id);
    return before !== undefined && stateOf(card, contact).every((value, place) => value === before[place]);
  }

  noteAlike(card: Contact, contact: ServerContact): void {
    this.alike.set(card.id, stateOf(card, contact));
  }

  /** To be stored by the caller. */
  note(card: string, serverId: string, facts: SharedFacts): void {
    const text = JSON.stringify([serverId, facts]);
    if (this.known.get(card) === text) return;
    this.known.set(card, text);
    this.news.add(card);
  }

  /** In one statement, however many they are. */
  async store(): Promise<void> {
    if (this.news.size === 0) return;
    const rows = [...this.news].map((card) => [card, this.known.get(card)]);
    this.news.clear();
    await this.root.ExecuteQuery(
      // Read as a table first, each finds its row; else every row would look through them all.
      `with news (id, said) as materialized (select value ->> 0, value ->> 1 from json_each(?1))
        update contacts set remote_properties = said from news where account = ?2 and contact_id = id`,
      [JSON.stringify(rows), this.account],
    );
  }

  private async read(): Promise<void> {
    const query = `select contact_id, remote_properties from contacts where account = ? and remote_properties <> ''`;
    for (const row of rowsOf(await this.root.ExecuteQuery(query, [this.account])))
      this.known.set(String(row['contact_id']), String(row['remote_properties']));
  }
}

/** Their lists and the server's records are replaced when something in them changes. */
const stateOf = (card: Contact, contact: ServerContact): unknown[] => {
  const { email, localProperties, name, organization, remote_id, tags, uri, uris } = card;
  return [contact, remote_id, name, uri, uris, organization, email, tags, localProperties];
};
