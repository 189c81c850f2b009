import { writtenText } from '../foundation/outsideInput';

/**
 * What the user's devices tell each other when one of them has written to the server's address book. Throttled on both sides:
 * many writes make one notice, and many notices one fetch. Nothing here has a timer: whoever drives it asks when.
 */

const PAYLOAD_VERSION = 1;
const NOTIFY_DEBOUNCE = 3000;
const NOTIFY_MAX_DEFER = 30_000;
const NOTIFY_MIN_INTERVAL = 10_000;
const NOTIFY_FUSE_MAX = 6;
const NOTIFY_FUSE_WINDOW = 300_000;
const ID_LIST_CAP = 64;
const FETCH_JITTER_MIN = 2000;
const FETCH_JITTER_MAX = 9000;
const FETCH_MIN_INTERVAL = 15_000;
const FETCH_FUSE_MAX = 10;
const FETCH_FUSE_WINDOW = 300_000;
const FETCH_BACKOFF = [30_000, 60_000, 120_000, 300_000] as const;
/** Seconds. */
const FRESHNESS_WINDOW = 120;
const CLOCK_SKEW = 10;

export interface ChangeNote {
  kind: string;
  id: string;
}

interface AddressBookTick {
  v: number;
  /** The device that sent it. */
  origin: string;
  /** Seconds since 1970. */
  timestamp: number;
  /** Null when it doesn't say. */
  contactIds: string[] | null;
  groupIds: string[] | null;
  /** It can't name what has changed. */
  truncated: boolean;
}

const nowSeconds = (): number => Math.floor(Date.now() / 1000);

export function buildTick(
  tick: { origin?: string; timestamp?: number; contactIds?: unknown; groupIds?: unknown; truncated?: boolean } = {},
): string {
  const { contactIds, groupIds, origin = '', timestamp = nowSeconds(), truncated } = tick;
  const head = { v: PAYLOAD_VERSION, origin, timestamp };
  return JSON.stringify(
    truncated ? { ...head, truncated } : { ...head, contactIds: ids(contactIds), groupIds: ids(groupIds) },
  );
}

/** Null for whatever is no notice of this version. */
export function parseTick(body: string): AddressBookTick | null {
  let given: unknown;
  try {
    given = JSON.parse(body);
  } catch {}
  if (typeof given !== 'object' || given === null) return null;
  const { contactIds, groupIds, origin, timestamp, truncated, v } = given as Record<string, unknown>;
  if (v !== PAYLOAD_VERSION || typeof timestamp !== 'number') return null;
  return {
    v,
    origin: writtenText(origin),
    timestamp,
    contactIds: Array.isArray(contactIds) ? ids(contactIds) : null,
    groupIds: Array.isArray(groupIds) ? ids(groupIds) : null,
    truncated: Boolean(truncated),
  };
}

export function isFresh(timestamp: unknown, now = nowSeconds(), window = FRESHNESS_WINDOW): boolean {
  if (typeof timestamp !== 'number') return false;
  const age = now - timestamp;
  return age >= -CLOCK_SKEW && age <= window;
}

/** Not all devices at the same moment. */
const jitterDelay = (random: () => number): number =>
  FETCH_JITTER_MIN + Math.floor(random() * (FETCH_JITTER_MAX - FETCH_JITTER_MIN));

export interface NotifyBatch {
  contactIds: string[];
  groupIds: string[];
  truncated: boolean;
}

/** Gathers what this device has written, until it is time to tell the others. */
export class SendThrottle {
  private readonly contacts = new Set<string>();
  private readonly groups = new Set<string>();
  private isTruncated = false;
  private firstPending: number | null = null;
  private lastWrite = 0;
  private lastSend: number | null = null;
  /** Times of the latest notices, oldest first. */
  private sends: number[] = [];
  private suppressed = 0;

  constructor(private readonly now: () => number = Date.now) {}

  /** Until as many times `resume`, only what the user has changed is announced. */
  suppress(): void {
    this.suppressed += 1;
  }
  resume(): void {
    this.suppressed = Math.max(0, this.suppressed - 1);
  }

  /** Whether it was recorded. */
  note(kind: string, id: string | null | undefined, isUsers = false): boolean {
    if (this.suppressed > 0 && !isUsers) return false;
    const now = this.now();
    this.firstPending ??= now;
    this.lastWrite = now;
    if (id) (kind === 'group' ? this.groups : this.contacts).add(id);
    if (!id || this.isTooLong()) this.isTruncated = true;
    return true;
  }

  get pending(): boolean {
    return this.firstPending !== null;
  }

  /** Milliseconds until a notice is due; null when there is nothing to tell. */
  delay(): number | null {
    if (this.firstPending === null) return null;
    const quiet = Math.min(this.lastWrite + NOTIFY_DEBOUNCE, this.firstPending + NOTIFY_MAX_DEFER);
    const allowed = this.lastSend === null ? 0 : this.lastSend + NOTIFY_MIN_INTERVAL;
    return Math.max(0, Math.max(quiet, allowed) - this.now());
  }

  /** What to tell now, or null: it stays pending then. */
  take(settled: boolean): NotifyBatch | null {
    if (this.delay() !== 0 || !settled || this.fuseBlown) return null;
    const now = this.now();
    const isUnderway = now < this.lastWrite + NOTIFY_DEBOUNCE; // more may come that this notice doesn't name
    const batch = {
      contactIds: [...this.contacts],
      groupIds: [...this.groups],
      truncated: this.isTruncated || isUnderway,
    };
    this.contacts.clear();
    this.groups.clear();
    this.isTruncated = false;
    this.firstPending = null;
    this.lastSend = now;
    this.sends.push(now);
    return batch;
  }

  get fuseBlown(): boolean {
    this.sends = within(this.sends, NOTIFY_FUSE_WINDOW, this.now());
    return this.sends.length >= NOTIFY_FUSE_MAX;
  }

  private isTooLong(): boolean {
    return this.contacts.size > ID_LIST_CAP || this.groups.size > ID_LIST_CAP;
  }
}

/** When to fetch after others have written. */
export class FetchScheduler {
  private isArmed = false;
  private isInFlight = false;
  private isWantedAgain = false;
  private lastFetch: number | null = null;
  /** Times of the latest fetches, oldest first. */
  private fetches: number[] = [];
  private backoffStep = 0;
  private backoffUntil = 0;

  constructor(
    private readonly now: () => number = Date.now,
    private readonly random: () => number = Math.random,
  ) {}

  /** Milliseconds for a timer; null when none is needed, since a fetch is coming, or runs and is repeated. */
  schedule(): number | null {
    if (this.isArmed) return null;
    if (this.isInFlight) {
      this.isWantedAgain = true;
      return null;
    }
    const now = this.now();
    const allowed = this.lastFetch === null ? 0 : this.lastFetch + FETCH_MIN_INTERVAL - now;
    this.isArmed = true;
    return Math.max(jitterDelay(this.random), allowed, this.backoffUntil - now);
  }

  /** The timer has fired: whether to fetch, or how long to wait once more. */
  fire(settled: boolean): { fetch: boolean; backedOff?: true; retryIn: number | null } {
    this.isArmed = false;
    if (!settled) return { fetch: false, retryIn: this.schedule() };
    const now = this.now();
    this.fetches = within(this.fetches, FETCH_FUSE_WINDOW, now);
    if (this.fetches.length < FETCH_FUSE_MAX) {
      this.fetches.push(now);
      this.lastFetch = now;
      this.isInFlight = true;
      return { fetch: true, retryIn: null };
    }
    this.backoffUntil = now + FETCH_BACKOFF[Math.min(this.backoffStep, FETCH_BACKOFF.length - 1)]!;
    this.backoffStep += 1;
    return { fetch: false, backedOff: true, retryIn: this.schedule() };
  }

  /** The fetch has ended. A number asks for another one after this time. */
  done(): number | null {
    this.isInFlight = false;
    if (!this.isWantedAgain) return null;
    this.isWantedAgain = false;
    return this.schedule();
  }
}

const within = (times: number[], window: number, now: number): number[] => times.filter((time) => time >= now - window);

function ids(list: unknown): string[] {
  return Array.isArray(list) ? [...new Set(list.map(writtenText))].filter(Boolean) : [];
}
