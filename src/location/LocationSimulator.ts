import type { Belongings } from '../foundation/belongings';
import { timestampedLog } from '../foundation/log';
import type { Coordinates } from '../foundation/mapLinks';
import { phone } from '../platform/phone';
import { fixOf } from './fixes';
import { isPlace, pickMeetingDestinationKm } from './geoUtils';
import type { ShareEntry } from './ownShares';
import type { LocationFix } from './payload';
import { leftArc, loop, wander } from './walks';

const STEP_EVERY_MS = 10_000;
const INVITER_STEPS = 10;
const INVITED_STEPS = 15;
const MEETING_POINT_KM = 5;
const LOOP_RADIUS_M = 400;
const LOOP_POINTS = 20;
const STEP_M = 40;
const ACCURACY_M = 5;
const SOMEWHERE: Coordinates = { latitude: 52.379189, longitude: 4.899431 };
const ROUGHLY = { highAccuracy: false, timeout: 3000, maximumAge: 60_000 };

/** Answers the next place, or null when the walk is over. */
type Walk = (entry: ShareEntry) => Coordinates | null;

export interface SimulatedShares {
  isOn(): boolean;
  /** The user's share with a contact: the meeting, if there is one. */
  find(uri: string): ShareEntry | null;
  report(entry: ShareEntry, fix: LocationFix): void;
  /** A walk begins or ends. */
  changed(): void;
}

export interface WalkOptions {
  intervalMs?: number;
  /** Places on the way. */
  steps?: number;
}

/** Lets the user's shares walk by themselves, for whoever tests them at a desk. One walk for each contact. */
export class LocationSimulator {
  private readonly walks = new Map<string, { cancel(): void; keepsPlace: boolean }>();

  constructor(
    private readonly shares: SimulatedShares,
    private readonly owned: Belongings,
  ) {}

  /** Where the contact is to see the user. */
  effectiveCoordinatesForSession(uri: string, fix: LocationFix): LocationFix {
    const simulated = this.shares.find(uri)?.simulatedPosition;
    return simulated ? { ...simulated, accuracy: simulated.accuracy ?? ACCURACY_M, timestamp: Date.now() } : fix;
  }

  /** To the meeting point, and waits there. Who doesn't know it yet stays where they are. */
  async start(uri: string, { intervalMs, steps }: WalkOptions = {}): Promise<void> {
    let way: Coordinates[] | null = null;
    const walk: Walk = (entry) => {
      const here = entry.simulatedPosition!;
      if (!entry.destination) return here;
      way ??= leftArc(here, entry.destination, steps || (isInvited(entry) ? INVITED_STEPS : INVITER_STEPS));
      return way.length > 1 ? way.shift()! : way[0]!;
    };
    await this.begin(uri, 'to the meeting point', walk, { intervalMs, keepsPlace: true }, (entry, start) => {
      if (!isInvited(entry)) entry.destination ??= pickMeetingDestinationKm(start, MEETING_POINT_KM);
    });
  }

  /** Away, and back again. */
  async startUntilReturn(uri: string, { intervalMs, steps }: WalkOptions = {}): Promise<void> {
    let way: Coordinates[] | null = null;
    const walk: Walk = (entry) => {
      way ??= loop(entry.simulatedPosition!, LOOP_RADIUS_M, steps || LOOP_POINTS);
      return way.shift() ?? null;
    };
    await this.begin(uri, 'away and back', walk, { intervalMs });
  }

  async startRandomWalk(uri: string, { intervalMs }: Pick<WalkOptions, 'intervalMs'> = {}): Promise<void> {
    const heading = Math.random() * 2 * Math.PI;
    let origin: Coordinates | null = null;
    const walk: Walk = ({ simulatedPosition }) => {
      origin ??= simulatedPosition!;
      return wander(origin, simulatedPosition!, STEP_M, heading);
    };
    await this.begin(uri, 'anywhere', walk, { intervalMs });
  }

  /** The next position is the phone's own again, but whoever walks to a meeting stays where they are. */
  stop(uri: string): void {
    const walk = this.walks.get(uri);
    if (!walk) return;
    walk.cancel();
    this.walks.delete(uri);
    const entry = this.shares.find(uri);
    if (entry && !walk.keepsPlace) entry.simulatedPosition = null;
    timestampedLog('[sim] stopped for', uri);
    this.shares.changed();
  }

  stopAll(): void {
    for (const uri of this.walks.keys()) this.stop(uri);
  }

  isSimulating(uri: string): boolean {
    return this.walks.has(uri);
  }

  private async begin(
    uri: string,
    where: string,
    walk: Walk,
    { intervalMs, keepsPlace = false }: { intervalMs?: number | undefined; keepsPlace?: boolean },
    prepare: (entry: ShareEntry, start: Coordinates) => void = () => undefined,
  ): Promise<void> {
    if (!this.shares.isOn() || !this.shares.find(uri)) return console.log('[sim] nothing is shared with', uri);
    const found = this.shares.find(uri)?.simulatedPosition ?? (await findStart());
    const entry = this.shares.find(uri);
    if (!entry) return;
    entry.simulatedPosition ??= { ...found, accuracy: ACCURACY_M, timestamp: Date.now() };
    prepare(entry, entry.simulatedPosition);
    this.stopQuietly(uri);
    const step = (): void => this.step(uri, walk);
    this.walks.set(uri, { cancel: this.repeat(intervalMs || STEP_EVERY_MS, step), keepsPlace });
    timestampedLog('[sim] walking', where, 'for', uri);
    step();
    this.shares.changed();
  }

  private step(uri: string, walk: Walk): void {
    const entry = this.shares.find(uri);
    const place = entry?.simulatedPosition ? walk(entry) : null;
    if (!entry || !place) return this.stop(uri);
    const { latitude, longitude } = place;
    entry.simulatedPosition = { latitude, longitude, accuracy: ACCURACY_M, timestamp: Date.now() };
    this.shares.report(entry, entry.simulatedPosition);
  }

  private stopQuietly(uri: string): void {
    this.walks.get(uri)?.cancel();
    this.walks.delete(uri);
  }

  private repeat(ms: number, run: () => void): () => void {
    const timer = phone.timers.every(ms, run);
    const cancel = (): void => phone.timers.cancel(timer);
    this.owned.add(cancel);
    return cancel;
  }
}

const isInvited = ({ kind }: ShareEntry): boolean => kind === 'meetingAccept';

async function findStart(): Promise<Coordinates> {
  try {
    const { latitude, longitude } = fixOf(await phone.geolocation!.current(ROUGHLY));
    return isPlace({ latitude, longitude }) ? { latitude, longitude } : SOMEWHERE;
  } catch {
    return SOMEWHERE;
  }
}
