import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import type { LocationHost } from './LocationSharingManager';

const NAMESPACE = 'location';

/** Names in the account's small record, each with what it holds. */
const storedSets = {
  handled: 'handledMeetingRequestIds',
  locationHandled: 'handledLocationRequestIds',
  mine: 'myOutgoingMeetingRequestIds',
  acceptancesHandled: 'handledAcceptanceIds',
  accepted: 'acceptedMeetingRequestIds',
  ended: 'endedMeetingSessionIds',
  metPeers: 'metPeerUris',
} as const;

/** The others must outlast the messages: what is over, or was asked, must not begin again. */
const collected = ['handled', 'mine', 'acceptancesHandled', 'accepted'] as const;

/** Which of these ids any message still speaks of. */
const MENTIONED = `select value from json_each(?1) as ids where
  exists (select 1 from messages where account = ?2 and msg_id = ids.value) or
  exists (select 1 from messages where account = ?2 and related_msg_id = ids.value)`;

type Host = Pick<LocationHost, 'state' | 'ExecuteQuery' | '_readAppStateNamespace' | '_writeAppStateNamespace'>;

const textsIn = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((one): one is string => typeof one === 'string') : [];

/** Who asked whom to meet or to show their place, and what came of it. It outlives the app. */
export class Handshakes {
  /** Requests of others that need no dialog any more. */
  readonly handledMeetingRequestIds = new Set<string>();
  readonly handledLocationRequestIds = new Set<string>();
  /** From any device of the user, like the next two. */
  readonly myOutgoingMeetingRequestIds = new Set<string>();
  /** Own requests to which the other side has said yes. */
  readonly handledAcceptanceIds = new Set<string>();
  readonly acceptedMeetingRequestIds = new Set<string>();
  readonly endedMeetingSessionIds = new Set<string>();
  readonly metPeerUris = new Set<string>();
  readonly _deletedLocationBubbleIds = new Set<string>();

  constructor(private readonly host: Host) {}

  /** What has happened meanwhile stays. */
  async load(account: string): Promise<void> {
    const kept = await this.host._readAppStateNamespace(account, NAMESPACE);
    const sets = (kept['meetingRequests'] ?? {}) as Record<string, unknown>;
    for (const [name, field] of Object.entries(storedSets)) for (const id of textsIn(sets[name])) this[field].add(id);
    for (const id of textsIn(kept['deletedBubbleIds'])) this._deletedLocationBubbleIds.add(id);
    await this.forgetUnmentioned(account);
  }

  save(): void {
    const sets = Object.entries(storedSets).map(([name, field]) => [name, [...this[field]]]);
    void this.remember({
      meetingRequests: Object.fromEntries(sets),
      deletedBubbleIds: [...this._deletedLocationBubbleIds],
    });
  }

  /** Beside what others keep there. */
  async remember(values: Record<string, unknown>): Promise<void> {
    const { accountId } = this.host.state;
    if (!accountId) return;
    const kept = await this.host._readAppStateNamespace(accountId, NAMESPACE);
    await this.host._writeAppStateNamespace(accountId, NAMESPACE, Object.assign(kept, values));
  }

  /** Its message is deleted. That it has ended is remembered. */
  forget(ids: string[]): void {
    const gone = ids.map((id) => collected.filter((name) => this[storedSets[name]].delete(id)).length > 0);
    if (gone.includes(true)) this.save();
  }

  private async forgetUnmentioned(account: string): Promise<void> {
    const sets = [...collected.map((name) => this[storedSets[name]]), this._deletedLocationBubbleIds];
    const ids = [...new Set(sets.flatMap((set) => [...set]))];
    if (ids.length === 0) return;
    try {
      const found = rowsOf(await this.host.ExecuteQuery(MENTIONED, [JSON.stringify(ids), account]));
      const mentioned = new Set(found.map(({ value }) => String(value)));
      const stale = ids.filter((id) => !mentioned.has(id));
      if (stale.length === 0) return;
      for (const set of sets) for (const id of stale) set.delete(id);
      timestampedLog('[location] forgot', stale.length, 'old requests');
      this.save();
    } catch (error) {
      timestampedLog('[location] old requests stay:', (error as Error).message);
    }
  }
}
