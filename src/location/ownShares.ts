import { Belongings } from '../foundation/belongings';
import type { Coordinates } from '../foundation/mapLinks';
import type { LocationFix, LocationPermissionLevel } from './payload';
import type { ShareKind } from './state';

/** A share as it outlives the app. */
export interface PersistedShare {
  readonly uri: string;
  readonly kind: ShareKind;
  /** Milliseconds since 1970. */
  expiresAt: number;
  /** "2 hours", as notes say it. */
  readonly periodLabel: string | null;
  /** The request that both sides of a meeting know. */
  readonly meetingSessionId: string | null;
  readonly inReplyTo: string | null;
  readonly excludeOriginRadiusMeters: number;
  /** Where the circle lies in which nobody sees the user. */
  originPoint: LocationFix | null;
  /** The next one that is known better, when that one was rough. */
  betterOriginPoint: LocationFix | null;
  /** Where to meet. */
  destination: Coordinates | null;
  /** The first position's message; null until it has left. */
  originLocationId: string | null;
  untilReturnOrigin: LocationFix | null;
  /** As the phone knew it at first. */
  untilReturnFirst: LocationFix | null;
  untilReturnDeparted: boolean;
  /** Nothing is sent, but the time runs on. */
  paused: boolean;
  /** At the meeting point: nothing more is sent. */
  arrivedAtDest: boolean;
  /** The contact has been told that the user is at the meeting point. */
  hasAnnouncedArrival: boolean;
}

/** What others were shown instead of where the user hid. */
export interface StandIn {
  start: LocationFix;
  place: Coordinates;
}

/** One share of the user's place with one contact, from the tap on "Start" or "Accept" to its end. */
export interface ShareEntry extends PersistedShare {
  /** After a restart; while the user must agree; while a permission is missing; reporting. */
  stage: 'saved' | 'asked' | 'waiting' | 'running';
  /** From now on others may hear of it, and it is saved. */
  isAgreed: boolean;
  /** Timers, watch, and steps that wait. Released at the end. */
  readonly life: Belongings;
  /** Takes up what waits: after a restart, or when the user comes from the phone's settings. */
  goOn(): Promise<unknown>;
  /** The contact's request that it answers. */
  answersRequestId: string | null;
  permState: LocationPermissionLevel | null;
  hasLeftCircle: boolean;
  /** Looks at where the user is, and positions on their way out. While there are any, the next look waits. */
  underway: number;
  /** In a row. */
  looksInVain: number;
  /** Where a walk has taken it; see `LocationSimulator`. */
  simulatedPosition: LocationFix | null;
  awaitsSimulatedPosition: boolean;
}

export const isMeetKind = (kind: ShareKind | 'once'): boolean => kind === 'meetingRequest' || kind === 'meetingAccept';
export const isMeet = ({ kind }: PersistedShare): boolean => isMeetKind(kind);

/** Nothing is sent until the user takes it up again, or the phone allows it. */
export const isHeld = ({ paused, stage }: ShareEntry): boolean => paused || stage === 'waiting';

/** The first position tells the contact. An acceptance is told before there is one. */
export const isHeardOf = ({ isAgreed, kind, originLocationId }: ShareEntry): boolean =>
  isAgreed && (kind === 'meetingAccept' || originLocationId !== null);

/** What its positions belong to, on both phones. */
export const sessionOf = ({ meetingSessionId, originLocationId }: PersistedShare): string | null =>
  meetingSessionId ?? originLocationId;

export const newEntry = (
  share: PersistedShare,
  beginning: Pick<ShareEntry, 'stage' | 'isAgreed' | 'goOn'>,
): ShareEntry => ({
  ...share,
  ...beginning,
  life: new Belongings(),
  answersRequestId: null,
  permState: null,
  hasLeftCircle: false,
  underway: 0,
  looksInVain: 0,
  simulatedPosition: null,
  awaitsSimulatedPosition: false,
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
  betterOriginPoint: entry.betterOriginPoint,
  destination: entry.destination,
  originLocationId: entry.originLocationId,
  untilReturnOrigin: entry.untilReturnOrigin,
  untilReturnFirst: entry.untilReturnFirst,
  untilReturnDeparted: entry.untilReturnDeparted,
  paused: entry.paused,
  arrivedAtDest: entry.arrivedAtDest,
  hasAnnouncedArrival: entry.hasAnnouncedArrival,
});

/**
 * What this phone shares, or is about to. With each contact that is one plain share and one meeting, and perhaps another
 * meeting about which the user is still being asked.
 */
export class OwnShares {
  private readonly entries = new Set<ShareEntry>();

  /** The plain ones first. */
  all(): ShareEntry[] {
    const entries = [...this.entries];
    return [...entries.filter((entry) => !isMeet(entry)), ...entries.filter(isMeet)];
  }

  /** What reports where the user is. */
  running(): ShareEntry[] {
    return this.all().filter(({ stage }) => stage === 'running');
  }

  with(uri: string): ShareEntry[] {
    return this.all().filter((entry) => entry.uri === uri);
  }

  /** By the first position or the meeting. */
  findByOrigin(uri: string, id: string): ShareEntry | null {
    return this.with(uri).find((entry) => [entry.originLocationId, entry.meetingSessionId].includes(id)) ?? null;
  }

  has(entry: ShareEntry): boolean {
    return this.entries.has(entry);
  }

  add(entry: ShareEntry): void {
    this.entries.add(entry);
  }

  remove(entry: ShareEntry): void {
    this.entries.delete(entry);
  }
}
