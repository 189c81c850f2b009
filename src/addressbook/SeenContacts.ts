import { rowsOf } from '../foundation/database';
import type { Nuvra } from '../core/Nuvra';
import type { SharedFacts } from './sharedFacts';

/** What the server had of each card when both were last brought together. In the card's row, beside what it says now. */
export class SeenContacts {
  private readonly known = new Map<string, string>();
  private readonly news = new Set<string>();
  private opened: Promise<void> | null = null;

  constructor(
    private readonly root: Pick<Nuvra, 'ExecuteQuery'>,
    readonly account: string,
  ) {}

  open(): Promise<void> {
    this.opened ??= this.read().catch(() => undefined);
    return this.opened;
  }

  /** Null when the card has never met this contact of the server. */
  of(card: string, serverId: string): SharedFacts | null {
    const text = this.known.get(card);
    const [id, facts] = text ? (JSON.parse(text) as [string, SharedFacts]) : [];
    return id === serverId ? (facts ?? null) : null;
  }

  note(card: string, serverId: string, facts: SharedFacts): void {
    const text = JSON.stringify([serverId, facts]);
    if (this.known.get(card) === text) return;
    this.known.set(card, text);
    this.news.add(card);
  }

  async store(): Promise<void> {
    if (this.news.size === 0) return;
    const rows = [...this.news].map((card) => [card, this.known.get(card)]);
    this.news.clear();
    await this.root.ExecuteQuery(
      `update contacts set remote_properties = news.value ->> 1 from json_each(?1) as news
        where account = ?2 and contact_id = news.value ->> 0`,
      [JSON.stringify(rows), this.account],
    );
  }

  private async read(): Promise<void> {
    const query = `select contact_id, remote_properties from contacts where account = ? and remote_properties <> ''`;
    for (const row of rowsOf(await this.root.ExecuteQuery(query, [this.account])))
      this.known.set(String(row['contact_id']), String(row['remote_properties']));
  }
}
