import type { Coordinates } from '../foundation/mapLinks';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { clockTime, msSince } from './clockTime';
import { fixOf, getCurrentCoordinates } from './fixes';
import { pickMeetingDestinationKmOnLand } from './geoUtils';
import type { LocationSharingManager } from './LocationSharingManager';
import { doubtOf } from './nearness';
import { isMeet, isMeetKind, newEntry, type PersistedShare, sessionOf, type ShareEntry } from './ownShares';
import type { LocationFix } from './payload';
import { permissionTakenTexts } from './permission';
import { sharing } from './sharing';
import type { ShareKind } from './state';

const FIRST_POSITION_WITHIN_MS = 20_000;
/** However seldom the contact gets one, iOS reports a position every few seconds. */
const WATCH_SPEAKS_WITHIN_MS = 10_000;
const LOOK_AGAIN_AFTER_MS = 5000;
/** Some three minutes: whoever starts in a car park has left it by then. */
const LOOKS_AGAIN = 36;

export interface ShareStartOptions {
  kind?: ShareKind;
  /** Milliseconds since 1970; else the share lasts for its time from the start. */
  expiresAt?: number;
  /** The meeting that it belongs to. */
  meetingSessionId?: string;
  excludeOriginRadiusMeters?: number;
  destination?: Coordinates | null;
  /** The contact's request for the user's place. */
  answersRequestId?: string;
  /** The user has moved the pin there. */
  originOverride?: Coordinates | null;
  /** The first position of a share that goes on. */
  resumeOriginLocationId?: string | null;
  /** Tells others, once nothing stands in the way any more: before the first position. */
  opened?(expiresAt: number): void | Promise<void>;
}

export interface StartedShare {
  /** Done when the first position was sent or held back, or can't be found in time. */
  firstFix: Promise<void>;
}

export const startingShares = sharing({
  /** Null when no share begins now. */
  async startLocationSharing(
    uri: string,
    durationMs: number,
    periodLabel: string,
    options: ShareStartOptions = {},
  ): Promise<StartedShare | null> {
    const { kind = 'fixed', meetingSessionId = null, resumeOriginLocationId = null } = options;
    const isOver = meetingSessionId !== null && this.handshakes.endedMeetingSessionIds.has(meetingSessionId);
    if (!uri || isOver || !this._makeWay(uri, options)) {
      timestampedLog('[location] nothing begins with', uri, isOver ? '(the meeting is over)' : '(shared already)');
      return null;
    }
    const meet = isMeetKind(kind);
    const share: PersistedShare = {
      uri,
      kind,
      expiresAt: endOf(options, durationMs),
      periodLabel,
      meetingSessionId: meet ? meetingSessionId : null,
      inReplyTo: kind === 'meetingAccept' ? meetingSessionId : null,
      excludeOriginRadiusMeters: meet ? radiusOf(options.excludeOriginRadiusMeters) : 0,
      originPoint: null,
      betterOriginPoint: null,
      destination: options.destination ?? null,
      originLocationId: resumeOriginLocationId,
      untilReturnOrigin: null,
      untilReturnFirst: null,
      untilReturnDeparted: false,
      paused: false,
      arrivedAtDest: false,
      hasAnnouncedArrival: false,
    };
    const goOn = async (): Promise<StartedShare | null> => {
      if (!(await this._passGates(entry))) return null;
      entry.expiresAt = endOf(options, durationMs); // questions take none of its time
      this._expireInTime(entry);
      entry.isAgreed = true;
      this._sharesChanged();
      try {
        await options.opened?.(entry.expiresAt);
      } catch (error) {
        timestampedLog('[location] notes about the share with', uri, 'are missing:', (error as Error).message);
      }
      if (!entry.life.lasts) return null;
      const sent = this._run(entry, resumeOriginLocationId ? null : options.originOverride);
      const late = new Promise<void>((given) => void this.owned.after(FIRST_POSITION_WITHIN_MS, given));
      return { firstFix: Promise.race([sent, late]) };
    };
    const entry = newEntry(share, { stage: 'asked', isAgreed: false, goOn });
    entry.answersRequestId = options.answersRequestId ?? null;
    this._addShare(entry);
    return goOn();
  },

  /** What waits for a permission gives way to the same thing, started anew. A meeting that runs ends when the next one opens. */
  _makeWay(uri: string, { kind = 'fixed', opened }: ShareStartOptions): boolean {
    const same = this.shares.with(uri).filter((entry) => isMeet(entry) === isMeetKind(kind));
    if (same.some(({ isAgreed, stage }) => (isAgreed ? !opened : stage === 'asked'))) return false;
    for (const entry of same) if (!entry.isAgreed) this._stopEntry(entry, 'user');
    return true;
  },

  /** It ends with its time, with the sign-in, or by `_stopEntry`. */
  _addShare(entry: ShareEntry): void {
    this.shares.add(entry);
    this.owned.add(() => entry.life.release());
    this._expireInTime(entry);
    this._sharesChanged();
  },

  /** Nobody is seen for longer because their clock was set back. */
  _expireInTime(entry: ShareEntry): void {
    const { expiresAt } = entry;
    entry.life.after(Math.max(0, expiresAt - Date.now()), () => {
      if (entry.expiresAt === expiresAt) this._shareExpired(entry); // else it has got more time meanwhile
    });
  },

  /** From here on the phone reports, until the share ends. */
  _run(entry: ShareEntry, chosen?: Coordinates | null): Promise<void> {
    const { kind, life } = entry;
    entry.stage = 'running';
    entry.awaitsSimulatedPosition =
      this.isSimulatorOn && (kind === 'meetingAccept' || (kind === 'meetingRequest' && !entry.destination));
    this._sharesChanged();
    if (phone.device.os === 'android') {
      phone.modules.LocationForegroundServiceModule?.startService();
      life.every(this.repeatMs, () => {
        if (entry.underway === 0) void this.sendLocationUpdate(entry);
      });
    } else {
      this._followPhone(entry);
    }
    const known = chosen ?? (entry.originLocationId ? null : this._freshPreviewFix());
    const first = known ? Promise.resolve({ timestamp: Date.now(), ...known }) : getCurrentCoordinates();
    return first
      .then((fix) => this._takeFirstFix(entry, fix))
      .catch((error: Error) => {
        timestampedLog('[location] no first position for', entry.uri, error.message);
        lookAgain(this, entry);
      });
  },

  /** Also when its meeting is over, or has never begun. */
  _shareExpired(entry: ShareEntry): void {
    const { isAgreed, meetingSessionId, uri } = entry;
    if (isAgreed && meetingSessionId) void this.host._wipeMeetingSession(meetingSessionId, uri, 'expired');
    this._stopEntry(entry, 'expired');
  },

  /** iOS lets the app live for as long as it watches the position. */
  _followPhone(entry: ShareEntry): void {
    if (!phone.geolocation) return;
    let sentAt = 0;
    const watch = phone.geolocation.watch(
      (position) => {
        if (entry.awaitsSimulatedPosition || entry.underway > 0 || msSince(sentAt) < this.repeatMs) return;
        sentAt = Date.now();
        this._report(entry, fixOf(position));
      },
      ({ code, message }) => {
        timestampedLog('[location] the position of', entry.uri, 'is no longer watched:', message);
        if (code === 1) this._permissionTaken(entry);
      },
    );
    entry.life.add(watch);
    entry.life.every(Math.max(this.repeatMs, WATCH_SPEAKS_WITHIN_MS), () => this._lookedInVain(entry));
  },

  _permissionTaken(entry: ShareEntry): void {
    if (!entry.life.lasts) return;
    const { uri } = entry;
    const related = sessionOf(entry);
    this._stopEntry(entry, 'denied', { silent: true });
    const { body, line } = permissionTakenTexts();
    const text = `📍 Live location sharing stopped at ${clockTime()} (location permission denied). ${line}`;
    void this.host.saveSystemMessage(uri, text, 'outgoing', { relatedMsgId: related });
    this._notifyOfStop(uri, 'denied', body);
  },

  async _takeFirstFix(entry: ShareEntry, fix: LocationFix): Promise<void> {
    if (this.isSimulatorOn) await this._beginElsewhere(entry, fix);
    if (entry.life.lasts) this._report(entry, fix);
    if (doubtOf(fix) > 0) lookAgain(this, entry);
  },

  /** For whoever tests meetings at a desk: each side sets off somewhere else. */
  async _beginElsewhere(entry: ShareEntry, fix: LocationFix): Promise<void> {
    const { kind } = entry;
    const isInviter = kind === 'meetingRequest';
    if (!entry.awaitsSimulatedPosition || entry.simulatedPosition) {
      entry.awaitsSimulatedPosition = false;
      return;
    }
    if (isInviter) entry.destination = { latitude: fix.latitude, longitude: fix.longitude };
    const start = await pickMeetingDestinationKmOnLand(entry.destination ?? fix, isInviter ? 5 : 3);
    if (start) entry.simulatedPosition ??= { ...start, accuracy: 5, timestamp: Date.now() };
    entry.awaitsSimulatedPosition = false;
  },
});

/** By the next tick, whoever drives off may be far from where they return to. Only a position that is known well counts. */
function lookAgain(engine: LocationSharingManager, entry: ShareEntry, looks = LOOKS_AGAIN): void {
  const take = (fix: LocationFix | null): void => {
    if (!entry.life.lasts) return;
    if (fix && doubtOf(fix) === 0) void engine._takeFirstFix(entry, fix);
    else if (looks > 1) lookAgain(engine, entry, looks - 1);
  };
  entry.life.after(LOOK_AGAIN_AFTER_MS, () => void getCurrentCoordinates().then(take, () => take(null)));
}

const radiusOf = (meters: number | undefined): number => (Number.isFinite(meters) && meters! > 0 ? meters! : 0);

function endOf({ expiresAt = 0 }: ShareStartOptions, durationMs: number): number {
  const now = Date.now();
  return expiresAt > now ? expiresAt : now + durationMs;
}
