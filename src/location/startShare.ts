import { Belongings } from '../foundation/belongings';
import type { Coordinates } from '../foundation/mapLinks';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { clockTime } from './clockTime';
import { fixOf, getCurrentCoordinates } from './fixes';
import { dummyOriginPoint, pickMeetingDestinationKmOnLand } from './geoUtils';
import { isMeetKind, newEntry, sessionOf, type ShareEntry } from './ownShares';
import type { LocationFix } from './payload';
import { permissionTakenTexts } from './permission';
import { sharing } from './sharing';
import type { ShareKind } from './state';

const FIRST_POSITION_WITHIN_MS = 20_000;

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
  /** The user, or the phone, has said no. */
  refused?(): void;
}

/** Not running yet: the user is still being asked. */
export interface StartingShare {
  uri: string;
  kind: ShareKind;
  expiresAt: number;
  isCancelled: boolean;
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
    isSecondTry = false,
  ): Promise<StartedShare | null> {
    const { kind = 'fixed', opened, refused, resumeOriginLocationId } = options;
    const meet = isMeetKind(kind);
    const key = `${uri}#${meet ? 'meet' : 'plain'}`;
    // Whoever opens a new meeting ends the old one.
    const isTaken = this._startingShares.has(key) || (!opened && this.shares.find(uri, meet));
    if (!uri || isTaken) {
      timestampedLog('[location] already shared with', uri);
      return null;
    }
    const expiresAt = (): number => endOf(options, durationMs);
    const starting: StartingShare = { uri, kind, expiresAt: expiresAt(), isCancelled: false };
    this._startingShares.set(key, starting);
    this._sharesChanged();
    try {
      const isAgreed = Boolean(resumeOriginLocationId) || (await this._ensureLocationDisclosureAcknowledged());
      const parked = {
        uri,
        expiresAt: options.expiresAt ?? null,
        start: () => this.startLocationSharing(uri, durationMs, periodLabel, options, true),
        givenUp: () => refused?.(),
      };
      const gate = isAgreed && !starting.isCancelled ? await this._passPermission(parked, !isSecondTry) : 'refused';
      if (gate === 'waiting') return null;
      if (gate === 'refused' || starting.isCancelled) {
        refused?.();
        return null;
      }
      const permState = await this.getLocationPermissionStatus();
      const end = expiresAt();
      await opened?.(end);
      if (this.shares.find(uri, meet)) return null;
      const entry = newEntry({
        uri,
        kind,
        expiresAt: end,
        periodLabel,
        meetingSessionId: meet ? (options.meetingSessionId ?? null) : null,
        inReplyTo: kind === 'meetingAccept' ? (options.meetingSessionId ?? null) : null,
        excludeOriginRadiusMeters: meet ? radiusOf(options.excludeOriginRadiusMeters) : 0,
        originPoint: null,
        destination: options.destination ?? null,
        originLocationId: resumeOriginLocationId ?? null,
        untilReturnOrigin: null,
        untilReturnDeparted: false,
        paused: false,
        hasAnnouncedArrival: false,
      });
      Object.assign(entry, { answersRequestId: options.answersRequestId ?? null, permState });
      this.shares.add(entry);
      const sent = this._run(entry, resumeOriginLocationId ? null : (options.originOverride ?? null));
      const late = new Promise<void>((given) => void this.owned.after(FIRST_POSITION_WITHIN_MS, given));
      return { firstFix: Promise.race([sent, late]) };
    } finally {
      this._startingShares.delete(key);
      this._sharesChanged();
    }
  },

  /** From here on the phone reports, until the share ends. */
  _run(entry: ShareEntry, chosen: Coordinates | null = null): Promise<void> {
    const running = new Belongings();
    entry.running = running;
    this.owned.add(() => running.release());
    const { kind } = entry;
    entry.awaitsSimulatedPosition =
      this.isSimulatorOn && (kind === 'meetingAccept' || (kind === 'meetingRequest' && !entry.destination));
    running.after(Math.max(0, entry.expiresAt - Date.now()), () => this._shareExpired(entry));
    if (phone.device.os === 'android') {
      phone.modules.LocationForegroundServiceModule?.startService();
      running.every(this.repeatMs, () => void this.sendLocationUpdate(entry));
    } else {
      this._followPhone(entry, running);
    }
    const known = chosen ?? (entry.originLocationId ? null : this._freshPreviewFix());
    const first = known ? Promise.resolve({ timestamp: Date.now(), ...known }) : getCurrentCoordinates();
    return first
      .then((fix) => this._takeFirstFix(entry, fix))
      .catch((error: Error) => timestampedLog('[location] no first position for', entry.uri, error.message));
  },

  _shareExpired(entry: ShareEntry): void {
    if (!this.shares.has(entry)) return;
    const { meetingSessionId, uri } = entry;
    if (meetingSessionId) void this.host._wipeMeetingSession(meetingSessionId, uri, 'expired');
    else this.stopLocationSharing(uri, { reason: 'expired', sessionId: sessionOf(entry), meet: false });
  },

  /** iOS lets the app live for as long as it watches the position. */
  _followPhone(entry: ShareEntry, running: Belongings): void {
    if (!phone.geolocation) return;
    let sentAt = 0;
    const watch = phone.geolocation.watch(
      (position) => {
        if (entry.awaitsSimulatedPosition || Date.now() - sentAt < this.repeatMs) return;
        sentAt = Date.now();
        this._report(entry, fixOf(position));
      },
      ({ code, message }) => {
        timestampedLog('[location] the position of', entry.uri, 'is no longer watched:', message);
        if (code === 1) this._permissionTaken(entry);
      },
    );
    running.add(watch);
  },

  _permissionTaken(entry: ShareEntry): void {
    if (!this.shares.has(entry)) return;
    const { uri } = entry;
    const related = sessionOf(entry);
    this.stopLocationSharing(uri, { reason: 'denied', sessionId: related, meet: isMeetKind(entry.kind), silent: true });
    const { body, line } = permissionTakenTexts();
    const text = `📍 Live location sharing stopped at ${clockTime()} (location permission denied). ${line}`;
    void this.host.saveSystemMessage(uri, text, 'outgoing', { relatedMsgId: related });
    const title = 'Live location stopped';
    const data = { from_uri: uri, event: 'location_stopped', reason: 'denied' };
    if (phone.device.os === 'ios') this.host.sendLocalNotification(title, body, data);
    else void this.host.displayAndroidMessageNotification({ title, body, subtitle: '', data });
  },

  async _takeFirstFix(entry: ShareEntry, fix: LocationFix): Promise<void> {
    if (this.isSimulatorOn) await this._beginElsewhere(entry, fix);
    if (!this.shares.has(entry) || this._report(entry, fix) || entry.paused) return;
    if (entry.excludeOriginRadiusMeters > 0 && this.shares.has(entry))
      this._hideOrigin(entry, this.sim.effectiveCoordinatesForSession(entry.uri, fix));
  },

  /** The contact gets an invitation all the same, with a place that says nothing. */
  _hideOrigin(entry: ShareEntry, fix: LocationFix): void {
    const { destination, inReplyTo, kind, originLocationId } = entry;
    if (kind === 'meetingAccept' && !destination) return;
    const decoy = destination ?? dummyOriginPoint(fix);
    const id = originLocationId ?? this.sendLocationPayload(entry, decoy, { dummy: !destination });
    entry.decoyBubble = inReplyTo ?? id;
    this._showTruePlace(entry, fix);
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

const radiusOf = (meters: number | undefined): number => (Number.isFinite(meters) && meters! > 0 ? meters! : 0);

function endOf({ expiresAt = 0 }: ShareStartOptions, durationMs: number): number {
  const now = Date.now();
  return expiresAt > now ? expiresAt : now + durationMs;
}
