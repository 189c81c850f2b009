import type { Belongings } from '../foundation/belongings';
import type { Coordinates } from '../foundation/mapLinks';
import { timestampedLog } from '../foundation/log';
import { msSince } from './clockTime';
import { haversineMeters, isPlace } from './geoUtils';
import { isNear } from './nearness';
import type { LocationFix, LocationPayload } from './payload';
import { hasLeft, isAtMeetingPoint, mayBeAtMeetingPoint } from './sendGates';

/** A position may come only every two minutes. */
export const SILENT_FOR_MS = 180_000;
const CLOSE_M = 250;
/** Passing by is not meeting. */
const TOGETHER_FOR_MS = 15_000;
/** Indoors, a phone may not know the meeting point from the house next door. Who stays so long has come for it. */
const STAYED_FOR_MS = 600_000;
/** While one of them may still be at home, next door, and only late. */
const STAYED_LONG_FOR_MS = 1_800_000;

/** Beyond each, the log tells of another distance. */
const bands = [10, 100, 1000, 10_000];

interface Side {
  /** Where they set off, as far as they show it. */
  start: LocationFix | null;
  hasLeft: boolean;
  now: LocationFix | null;
  /** Both sides know that place. */
  isSeen: boolean;
  /** When that place became known here, in milliseconds since 1970. */
  cameAt: number;
}

/** Two people on their way to each other. */
export interface MeetingSession {
  readonly uri: string;
  readonly own: Side;
  readonly other: Side;
  destination: Coordinates | null;
  /** Milliseconds since 1970; null when nobody has said. */
  expiresAt: number | null;
  isCloseTold: boolean;
  /** Since when they are together; null while they are not. */
  nearSince: number | null;
  /** Since when both may be at the meeting point. */
  thereSince: number | null;
  hasMet: boolean;
  band: number;
  cancelTimer: (() => void) | null;
  cancelExpiry: (() => void) | null;
}

export interface MeetingEvents {
  /** Within this distance people have met. */
  proximityMeters(): number;
  close(uri: string): void;
  met(id: string, uri: string): void;
  expired(id: string, uri: string): void;
  destinationKnown(id: string, destination: Coordinates): void;
}

/** Follows both sides of each meeting, by its request, and notices when they are there. */
export class Meetings {
  private readonly sessions = new Map<string, MeetingSession>();

  constructor(
    private readonly events: MeetingEvents,
    private readonly owned: Belongings,
  ) {}

  find(id: string): MeetingSession | null {
    return this.sessions.get(id) ?? null;
  }

  with(uri: string): string[] {
    return [...this.sessions].filter(([, session]) => session.uri === uri).map(([id]) => id);
  }

  expect(id: string, uri: string, expiresAt: number | null, destination?: Coordinates | null): void {
    const session = this.open(id, uri);
    this.learn(id, session, destination);
    if (expiresAt === null || session.cancelExpiry) return;
    session.expiresAt = expiresAt;
    session.cancelExpiry = this.owned.after(Math.max(0, expiresAt - Date.now()), () => this.events.expired(id, uri));
  }

  /** Wherever it came from, and whatever the user looks at. */
  note(id: string, uri: string, { destination, privacyDeferred, value }: LocationPayload, isOwn: boolean): void {
    const session = this.open(id, uri);
    this.learn(id, session, destination);
    if (privacyDeferred || !isPlace(value)) return;
    const side = isOwn ? session.own : session.other;
    side.start ??= value;
    side.hasLeft ||= hasLeft(side.start, value);
    side.now = value;
    side.isSeen = true;
    side.cameAt = Date.now();
    this.judge(id, session);
  }

  /**
   * Where the user is while nobody sees it. That counts only at the place on which they have agreed: whoever comes near, or
   * names a place later, must not find out where they hide.
   */
  noteUnseen(id: string, fix: LocationFix, agreed: Coordinates | null): void {
    const session = this.sessions.get(id);
    if (!session) return;
    session.own.now = isAtMeetingPoint(fix, agreed, this.events.proximityMeters()) ? fix : null;
    session.own.isSeen = false;
    session.own.cameAt = Date.now();
    this.judge(id, session);
  }

  forget(id: string): void {
    const session = this.sessions.get(id);
    session?.cancelTimer?.();
    session?.cancelExpiry?.();
    this.sessions.delete(id);
  }

  private learn(id: string, session: MeetingSession, destination: Coordinates | null | undefined): void {
    if (!destination || session.destination) return;
    session.destination = destination;
    this.events.destinationKnown(id, destination);
  }

  private open(id: string, uri: string): MeetingSession {
    const known = this.sessions.get(id);
    if (known) return known;
    const session: MeetingSession = {
      uri,
      own: { start: null, hasLeft: false, now: null, isSeen: false, cameAt: 0 },
      other: { start: null, hasLeft: false, now: null, isSeen: false, cameAt: 0 },
      destination: null,
      expiresAt: null,
      isCloseTold: false,
      nearSince: null,
      thereSince: null,
      hasMet: false,
      band: -1,
      cancelTimer: null,
      cancelExpiry: null,
    };
    this.sessions.set(id, session);
    return session;
  }

  private judge(id: string, session: MeetingSession): void {
    const { other, own } = session;
    if (session.hasMet) return;
    session.cancelTimer?.();
    session.cancelTimer = null;
    if (!this.isStillThere(session, own) || !this.isStillThere(session, other)) {
      session.nearSince = null;
      session.thereSince = null;
      return;
    }
    logDistance(id, session, haversineMeters(own.now, other.now));
    if (!session.isCloseTold && isNear(own.now, other.now, CLOSE_M)) {
      session.isCloseTold = true;
      this.events.close(session.uri);
    }
    // The place may be large, and neither of them sends anything more from there.
    const haveArrived = this.isAtPoint(session, own.now) && this.isAtPoint(session, other.now);
    const areTogether = haveArrived || isNear(own.now, other.now, this.events.proximityMeters());
    const stay = this.neededStay(session);
    session.nearSince = sinceWhen(areTogether, session.nearSince);
    session.thereSince = sinceWhen(stay < Infinity, session.thereSince);
    const left = msLeft(session.nearSince, TOGETHER_FOR_MS);
    if (left <= 0 || msLeft(session.thereSince, stay) <= 0) this.meet(id, session);
    else if (haveArrived) session.cancelTimer = this.owned.after(left, () => this.meet(id, session));
  }

  private isAtPoint({ destination }: MeetingSession, place: LocationFix | null): boolean {
    return isAtMeetingPoint(place, destination, this.events.proximityMeters());
  }

  /** Until two have met who may both be at the meeting point. Never when they aren't, or when neither has set off for it. */
  private neededStay({ destination, other, own }: MeetingSession): number {
    const isThere = ({ now }: Side): boolean => mayBeAtMeetingPoint(now, destination, this.events.proximityMeters());
    // Whoever hides must not be found from the next house.
    if (!own.isSeen || !isThere(own) || !isThere(other)) return Infinity;
    if (own.hasLeft && other.hasLeft) return STAYED_FOR_MS;
    return own.hasLeft || other.hasLeft ? STAYED_LONG_FOR_MS : Infinity;
  }

  /** Who has been silent for long may be anywhere by now, but who has arrived waits. */
  private isStillThere(session: MeetingSession, { cameAt, now }: Side): boolean {
    return now !== null && (msSince(cameAt) <= SILENT_FOR_MS || this.isAtPoint(session, now));
  }

  private meet(id: string, session: MeetingSession): void {
    session.hasMet = true;
    timestampedLog('[location] [meet] met:', session.uri, shortId(id));
    this.events.met(id, session.uri);
  }
}

const sinceWhen = (isSo: boolean, before: number | null): number | null => (isSo ? (before ?? Date.now()) : null);

const msLeft = (since: number | null, needed: number): number => (since === null ? Infinity : needed - msSince(since));

export const shortId = (id: string): string => id.slice(0, 8);

/** Once for each order of magnitude. */
function logDistance(id: string, session: MeetingSession, distance: number): void {
  const band = bands.filter((limit) => distance > limit).length;
  if (band === session.band) return;
  session.band = band;
  timestampedLog('[location] [meet]', session.uri, 'is about', Math.round(distance), 'm away —', shortId(id));
}
