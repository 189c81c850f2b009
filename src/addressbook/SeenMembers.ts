import { jsonStore } from '../foundation/jsonStore';
import { keepStored } from '../foundation/keepStored';

const keyOf = (account: string): string => `ab_seen_members.${account.toLowerCase()}`;

/**
 * Who was in which group on the server and had its tag here, by group key and server id. Whoever is missing there later was
 * taken out by another device, and whoever lacks the tag here by this one. Who was never seen has just joined.
 */
export class SeenMembers {
  private readonly groups = new Map<string, ReadonlySet<string>>();
  private opened: Promise<void> | null = null;
  readonly store: () => Promise<void>;

  constructor(readonly account: string) {
    this.store = keepStored(keyOf(account), () => [...this.groups].map(([group, ids]) => [group, [...ids]]));
  }

  open(): Promise<void> {
    this.opened ??= this.read();
    return this.opened;
  }

  has(group: string, id: string): boolean {
    return this.groups.get(group)?.has(id) ?? false;
  }

  groupsOf(id: string): string[] {
    return [...this.groups].flatMap(([group, ids]) => (ids.has(id) ? group : []));
  }

  keys(): string[] {
    return [...this.groups.keys()];
  }

  membersOf(group: string): ReadonlySet<string> {
    return this.groups.get(group) ?? new Set();
  }

  /** Answers whether that is news. */
  note(group: string, members: ReadonlySet<string>): boolean {
    const before = this.membersOf(group);
    if (members.size === before.size && [...members].every((id) => before.has(id))) return false;
    if (members.size > 0) this.groups.set(group, members);
    else this.groups.delete(group);
    return true;
  }

  change(group: string, joined: readonly string[], left: ReadonlySet<string>): void {
    this.note(group, new Set([...this.membersOf(group), ...joined].filter((id) => !left.has(id))));
  }

  private async read(): Promise<void> {
    try {
      const stored = (await jsonStore.get<[string, string[]][]>(keyOf(this.account))) ?? [];
      for (const [group, ids] of stored) this.groups.set(group, new Set(ids));
    } catch {}
  }
}
