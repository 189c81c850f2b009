import { randomUUID } from 'node:crypto';
import {
  type EventData,
  type PublisherRecord,
  type RadioPttStatus,
  type RoomEventName,
  type WirePerson,
  writeEvent,
} from '../../src/nuvrartc/wire';
import { Dispatches } from '../connections/Dispatches';
import type { Device, Switchboard } from '../connections/Switchboard';
import type { Feed, MediaLink, Publication } from './Media';

export type News<Name extends RoomEventName> = Omit<EventData[Name], 'account' | 'session' | 'count'>;

/** Whoever takes part in a room. */
export interface Seat {
  /** By which the others know them. */
  readonly id: string;
  readonly person: WirePerson;
  readonly type?: 'sip' | 'bridge';
  readonly muted?: boolean;
  readonly radio?: RadioPttStatus | null;
  /** How loud they are, 0 to 127; only of people at telephones. */
  readonly level?: number;
  /** Null for those who have no sound and picture of their own, and while somebody is still on the way in. */
  readonly publication: Publication | null;
}

export const recordOf = ({ id, person, type, muted, radio }: Seat): PublisherRecord => ({
  ...person,
  id,
  type,
  muted,
  radio_ptt: radio,
});

interface AttachedFeed {
  readonly publisher: string;
  link: Feed | null;
}

/** The seat of somebody who is there with a phone of ours. It outlives their socket for a while. */
export class ClientSeat implements Seat {
  readonly id = randomUUID();
  readonly person: WirePerson;
  publication: Publication | null = null;
  readonly since = Date.now();
  private readonly feeds = new Map<string, AttachedFeed>();
  private readonly dispatches: Dispatches;
  /** By connection: the latest of its tasks. */
  private readonly tasks = new Map<string, Promise<void>>();

  constructor(
    readonly session: string,
    private readonly device: Device,
    switchboard: Switchboard,
  ) {
    this.person = { uri: device.account, display_name: device.displayName };
    this.dispatches = new Dispatches(switchboard, device, `conference ${session}`);
  }

  belongsTo({ account, id }: Device): boolean {
    return this.device.account === account && this.device.id === id;
  }

  tell<Name extends RoomEventName>(event: Name, news: News<Name>): void {
    const { device, session } = this;
    this.dispatches.tell((count) =>
      writeEvent(event, { ...news, account: device.account, session, count } as EventData[Name]),
    );
  }

  /** The client is back on another socket. */
  resume(): void {
    this.dispatches.repeat();
  }

  /**
   * For each connection one thing after the other: candidates come while its offer is still being worked on. The others go
   * on side by side, so that a newcomer meets many as soon as few. `id`: the conference's, or a feed's.
   */
  work(id: string, task: () => Promise<void> | void): void {
    const done = (this.tasks.get(id) ?? Promise.resolve()).then(task).catch((error: unknown) => {
      console.error(`A conference failed ${this.person.uri}:`, error);
    });
    this.tasks.set(id, done);
  }

  /** What the client names by this id: its own media, or a feed. */
  linkOf(id: string): MediaLink | null {
    return id === this.session ? this.publication : (this.feeds.get(id)?.link ?? null);
  }

  names(id: string): boolean {
    return id === this.session || this.feeds.has(id);
  }

  attach(id: string, publisher: Seat): void {
    if (this.feeds.has(id)) return; // asked again, because the answer was lost
    const feed: AttachedFeed = { publisher: publisher.id, link: null };
    this.feeds.set(id, feed);
    const isWanted = (): boolean => this.feeds.get(id) === feed;
    this.work(id, async () => {
      if (!isWanted() || !publisher.publication) return;
      const link = await publisher.publication.feed(() => {
        if (isWanted()) this.tell('feed-established', { feed: id });
      });
      if (!isWanted()) return link.close();
      feed.link = link;
      this.tell('feed-attached', { feed: id, sdp: link.offer });
    });
  }

  feed(id: string): Feed | null {
    return this.feeds.get(id)?.link ?? null;
  }

  detach(id: string): void {
    this.feeds.get(id)?.link?.close();
    this.feeds.delete(id);
    this.tasks.delete(id);
  }

  /** They have left. */
  detachFrom(publisher: string): void {
    for (const [id, feed] of this.feeds) if (feed.publisher === publisher) this.detach(id);
  }

  close(): void {
    for (const id of this.feeds.keys()) this.detach(id);
    this.publication?.close();
    this.publication = null;
  }

  /** The line is lost, or the app was killed: nobody can tell which. */
  get isAway(): boolean {
    return !this.dispatches.device;
  }
}
