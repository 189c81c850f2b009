import type { Belongings } from '../foundation/belongings';
import type { Coordinates } from '../foundation/mapLinks';
import { timestampedLog } from '../foundation/log';
import { haversineMeters, isPlace } from './geoUtils';
import type { LocationFix, LocationPayload } from './payload';
import { meetingPointRadius } from './sendGates';

const CLOSE_M = 250;
/** Passing by is not meeting. */
const TOGETHER_FOR_MS = 15_000;

/** Beyond each, the log tells of another distance. */
const bands = [10, 100, 1000, 10_000];

interface Side {
  /** Where they set off, as far as they show it. */
  start: LocationFix | null;
  now: LocationFix | null;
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
  destinationKnown(uri: string, destination: Coordinates): void;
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
    session.destination ??= destination ?? null;
    if (expiresAt === null || session.cancelExpiry) return;
    session.expiresAt = expiresAt;
    session.cancelExpiry = this.owned.after(Math.max(0, expiresAt - Date.now()), () => this.events.expired(id, uri));
  }

  /** Wherever it came from, and whatever the user looks at. */
  note(id: string, uri: string, { destination, privacyDeferred, value }: LocationPayload, isOwn: boolean): void {
    const session = this.open(id, uri);
    if (destination && !session.destination) {
      session.destination = destination;
      this.events.destinationKnown(uri, destination);
    }
    if (privacyDeferred || !isPlace(value)) return;
    const side = isOwn ? session.own : session.other;
    side.start ??= value;
    side.now = value;
    this.judge(id, session);
  }

  forget(id: string): void {
    const session = this.sessions.get(id);
    session?.cancelTimer?.();
    session?.cancelExpiry?.();
    this.sessions.delete(id);
  }

  private open(id: string, uri: string): MeetingSession {
    const known = this.sessions.get(id);
    if (known) return known;
    const session: MeetingSession = {
      uri,
      own: { start: null, now: null },
      other: { start: null, now: null },
      destination: null,
      expiresAt: null,
      isCloseTold: false,
      nearSince: null,
      hasMet: false,
      band: -1,
      cancelTimer: null,
      cancelExpiry: null,
    };
    this.sessions.set(id, session);
    return session;
  }

  private judge(id: string, session: MeetingSession): void {
    const distance = haversineMeters(session.own.now, session.other.now);
    if (session.hasMet || !Number.isFinite(distance)) return;
    logDistance(id, session, distance);
    if (!session.isCloseTold && distance < CLOSE_M) {
      session.isCloseTold = true;
      this.events.close(session.uri);
    }
    session.cancelTimer?.();
    session.cancelTimer = null;
    if (distance > this.events.proximityMeters()) {
      session.nearSince = null;
      return;
    }
    session.nearSince ??= Date.now();
    const left = session.nearSince + TOGETHER_FOR_MS - Date.now();
    if (left <= 0) this.meet(id, session);
    // Neither of them sends anything more from there.
    else if (this.isAtPoint(session)) session.cancelTimer = this.owned.after(left, () => this.meet(id, session));
  }

  private isAtPoint({ destination, other, own }: MeetingSession): boolean {
    const radius = meetingPointRadius(this.events.proximityMeters());
    return [own, other].every(({ now }) => haversineMeters(now, destination) <= radius);
  }

  private meet(id: string, session: MeetingSession): void {
    session.hasMet = true;
    timestampedLog('[location] [meet] met:', session.uri, shortId(id));
    this.events.met(id, session.uri);
  }
}

export const shortId = (id: string): string => id.slice(0, 8);

/** Once for each order of magnitude. */
function logDistance(id: string, session: MeetingSession, distance: number): void {
  const band = bands.filter((limit) => distance > limit).length;
  if (band === session.band) return;
  session.band = band;
  timestampedLog('[location] [meet]', session.uri, 'is about', Math.round(distance), 'm away —', shortId(id));
}
