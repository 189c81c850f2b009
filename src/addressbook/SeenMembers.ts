import { jsonStore } from '../foundation/jsonStore';

const keyOf = (account: string): string => `ab_seen_members.${account.toLowerCase()}`;

/**
 * Who was in which group on the server and had its tag here, by group key and server id. Who is missing there later was taken
 * out by another device, and whoever was never seen was not taken out by this one.
 */
export class SeenMembers {
  private readonly groups = new Map<string, ReadonlySet<string>>();
  private opened: Promise<void> | null = null;
  private turn: Promise<void> = Promise.resolve();

  constructor(readonly account: string) {}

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

  /** Whoever has left the group on the server is forgotten. Answers whether that is news. */
  note(group: string, members: readonly string[], isTagged: (id: string) => boolean): boolean {
    const before = this.groups.get(group);
    const seen = new Set(members.filter((id) => before?.has(id) || isTagged(id)));
    const isSame = seen.size === (before?.size ?? 0) && [...seen].every((id) => before?.has(id));
    if (isSame) return false;
    if (seen.size > 0) this.groups.set(group, seen);
    else this.groups.delete(group);
    return true;
  }

  /** By an own write. Who else has come or gone is seen by the next run. */
  change(group: string, joined: readonly string[], left: ReadonlySet<string>): Promise<void> {
    const seen = new Set([...(this.groups.get(group) ?? []), ...joined].filter((id) => !left.has(id)));
    this.groups.set(group, seen);
    return this.store();
  }

  /** Groups that the server has no more. */
  keepOnly(groups: ReadonlySet<string>): boolean {
    const gone = [...this.groups.keys()].filter((group) => !groups.has(group));
    for (const group of gone) this.groups.delete(group);
    return gone.length > 0;
  }

  store(): Promise<void> {
    const groups = [...this.groups].map(([group, ids]) => [group, [...ids]] as const);
    this.turn = this.turn.then(() => jsonStore.set(keyOf(this.account), groups)).catch(() => undefined);
    return this.turn;
  }

  private async read(): Promise<void> {
    try {
      const stored = (await jsonStore.get<[string, string[]][]>(keyOf(this.account))) ?? [];
      for (const [group, ids] of stored) this.groups.set(group, new Set(ids));
    } catch {}
  }
}
