import type { Belongings } from '../foundation/belongings';
import type { Coordinates } from '../foundation/mapLinks';
import type { LocationFix, LocationPermissionLevel } from './payload';
import type { ShareKind } from './state';

/** A share as it outlives the app. */
export interface PersistedShare {
  readonly uri: string;
  readonly kind: ShareKind;
  /** Milliseconds since 1970. */
  readonly expiresAt: number;
  /** "2 hours", as notes say it. */
  readonly periodLabel: string | null;
  /** The request that both sides of a meeting know. */
  readonly meetingSessionId: string | null;
  readonly inReplyTo: string | null;
  readonly excludeOriginRadiusMeters: number;
  /** Where the circle lies in which nobody sees the user. */
  originPoint: Coordinates | null;
  /** Where to meet. */
  destination: Coordinates | null;
  /** The first position's message; null until it has left. */
  originLocationId: string | null;
  untilReturnOrigin: Coordinates | null;
  untilReturnDeparted: boolean;
  /** Nothing is sent, but the time runs on. */
  paused: boolean;
  /** The contact has been told that the user is at the meeting point. */
  hasAnnouncedArrival: boolean;
}

/** One share of the user's place with one contact. */
export interface ShareEntry extends PersistedShare {
  /** The contact's request that it answers. */
  answersRequestId: string | null;
  permState: LocationPermissionLevel | null;
  /** The bubble that shows the contact another place than the true one. */
  decoyBubble: string | null;
  hasLeftCircle: boolean;
  /** At the meeting point: nothing more is sent. */
  arrivedAtDest: boolean;
  /** Where a walk has taken it; see `LocationSimulator`. */
  simulatedPosition: LocationFix | null;
  awaitsSimulatedPosition: boolean;
  /** Its timers and its watch; null while it waits to go on after a restart. */
  running: Belongings | null;
}

export const isMeetKind = (kind: ShareKind | 'once'): boolean => kind === 'meetingRequest' || kind === 'meetingAccept';
export const isMeet = ({ kind }: PersistedShare): boolean => isMeetKind(kind);

/** What its positions belong to, on both phones. */
export const sessionOf = ({ meetingSessionId, originLocationId }: PersistedShare): string | null =>
  meetingSessionId ?? originLocationId;

export const newEntry = (share: PersistedShare): ShareEntry => ({
  ...share,
  answersRequestId: null,
  permState: null,
  decoyBubble: null,
  hasLeftCircle: false,
  arrivedAtDest: false,
  simulatedPosition: null,
  awaitsSimulatedPosition: false,
  running: null,
});

export const persistedShare = (entry: ShareEntry): PersistedShare => ({
  uri: entry.uri,
  kind: entry.kind,
  expiresAt: entry.expiresAt,
  periodLabel: entry.periodLabel,
  meetingSessionId: entry.meetingSessionId,
  inReplyTo: entry.inReplyTo,
  excludeOriginRadiusMeters: entry.excludeOriginRadiusMeters,
  originPoint: entry.originPoint,
  destination: entry.destination,
  originLocationId: entry.originLocationId,
  untilReturnOrigin: entry.untilReturnOrigin,
  untilReturnDeparted: entry.untilReturnDeparted,
  paused: entry.paused,
  hasAnnouncedArrival: entry.hasAnnouncedArrival,
});

/** The shares that this phone runs: with each contact at most a plain one and a meeting. */
export class OwnShares {
  private readonly plain = new Map<string, ShareEntry>();
  private readonly meets = new Map<string, ShareEntry>();

  /** The plain ones first. */
  all(): ShareEntry[] {
    return [...this.plain.values(), ...this.meets.values()];
  }

  find(uri: string, meet: boolean): ShareEntry | null {
    return (meet ? this.meets : this.plain).get(uri) ?? null;
  }

  /** By the first position or the meeting; without an id, whatever there is. */
  findByOrigin(uri: string, id: string | null | undefined): ShareEntry | null {
    const [plain, meet] = [this.find(uri, false), this.find(uri, true)];
    if (!id) return plain ?? meet;
    return (
      [plain, meet].find((entry) => entry && [entry.originLocationId, entry.meetingSessionId].includes(id)) ?? null
    );
  }

  has(entry: ShareEntry): boolean {
    return this.find(entry.uri, isMeet(entry)) === entry;
  }

  add(entry: ShareEntry): void {
    (isMeet(entry) ? this.meets : this.plain).set(entry.uri, entry);
  }

  remove(entry: ShareEntry): void {
    if (this.has(entry)) (isMeet(entry) ? this.meets : this.plain).delete(entry.uri);
  }
}
