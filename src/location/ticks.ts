import type { ChatMessage } from '../foundation/chatMessage';
import { LOCATION } from '../foundation/contentTypes';
import { userPart } from '../foundation/addressParts';
import type { Coordinates } from '../foundation/mapLinks';
import { timestampedLog } from '../foundation/log';
import type { PositionError } from '../platform/geolocation';
import { phone } from '../platform/phone';
import { getCurrentCoordinates } from './fixes';
import { dummyOriginPoint, isPlace } from './geoUtils';
import { locationMessage } from './locationMessage';
import { nearness } from './nearness';
import { isMeet, persistedShare, sessionOf, type ShareEntry } from './ownShares';
import type { LocationFix, LocationPayload } from './payload';
import { followReturn, hasJustArrived, hiddenWithin, mayLeave } from './sendGates';
import { sharing } from './sharing';

const LOOKS_BEFORE_NOTE = 5;
const SAME_START_M = 1000;

/** What is sent in place of the true position: the meeting point, or one that was made up. */
interface Decoy {
  dummy: boolean;
}

/** From one position of the phone to the next. */
export const positionTicks = sharing({
  /** Looks where the user is. A position that isn't found is left out; the next tick tries again. */
  async sendLocationUpdate(entry: ShareEntry): Promise<void> {
    if (entry.awaitsSimulatedPosition) return;
    entry.underway += 1;
    try {
      const fix = await getCurrentCoordinates();
      if (entry.life.lasts) this._report(entry, fix);
    } catch (error) {
      const { code, message } = error as PositionError;
      console.log('[location] no position for', entry.uri, message);
      if (code === 1) this._permissionTaken(entry);
      else this._lookedInVain(entry);
    } finally {
      entry.underway -= 1;
    }
  },

  /** Whoever counts on being seen reads it, once for each share. */
  _lookedInVain(entry: ShareEntry): void {
    if (entry.paused || entry.arrivedAtDest) return;
    entry.looksInVain += 1;
    if (entry.looksInVain !== LOOKS_BEFORE_NOTE) return;
    void this._noteOnce(
      entry.uri,
      sessionOf(entry),
      'unseen',
      "📍 Your position can't be found. Nothing new is shared until it is.",
    );
  },

  /** Lets the contact see it, or only the user. */
  _report(entry: ShareEntry, fix: LocationFix): void {
    // A phone that has slept may look where it is before it notices how late it is.
    if (entry.expiresAt <= Date.now()) return this._shareExpired(entry);
    entry.looksInVain = 0;
    const place = this.sim.effectiveCoordinatesForSession(entry.uri, fix);
    const before = JSON.stringify(persistedShare(entry));
    if (mayLeave(entry, place, this.proximityMeters)) this.sendLocationPayload(entry, place);
    else this._keepUnseen(entry, place);
    // It is stored before the position is: that has to be sealed first.
    if (JSON.stringify(persistedShare(entry)) !== before) void this._persistActiveShares();
  },

  _keepUnseen(entry: ShareEntry, fix: LocationFix): void {
    const { destination, excludeOriginRadiusMeters, hasLeftCircle, meetingSessionId, paused } = entry;
    if (excludeOriginRadiusMeters > 0 && !hasLeftCircle) this._hideOrigin(entry, fix);
    if (meetingSessionId && !paused) this.meetings.noteUnseen(meetingSessionId, fix, destination);
  },

  /** The contact gets an invitation all the same, with a place that says nothing. The user sees there where they are. */
  _hideOrigin(entry: ShareEntry, fix: LocationFix): void {
    const { destination, inReplyTo, kind, originLocationId } = entry;
    if (kind === 'meetingAccept' && !destination) return;
    const first =
      originLocationId ??
      this.sendLocationPayload(entry, destination ?? this._standInFor(fix), { dummy: !destination });
    if (first) this.host._setLocalOwnerCoordsForBubble(inReplyTo ?? first, fix, hiddenWithin(entry));
  },

  /** From the same start always the same: of twenty others, each some kilometres away, it would be the middle. */
  _standInFor(fix: LocationFix): Coordinates {
    const known = this.standIns.find(({ start }) => nearness(fix, start, SAME_START_M) !== 'outside');
    const place = known?.place ?? dummyOriginPoint(fix);
    if (!known) this.standIns.push({ start: fix, place });
    return place;
  },

  sendLocationPayload(entry: ShareEntry, fix: LocationFix, decoy?: Decoy): string | null {
    if (!isPlace(fix) || entry.paused) return null;
    const { meetingSessionId, originLocationId, uri } = entry;
    const isFirst = originLocationId === null;
    const isRequest = entry.kind === 'meetingRequest';
    // The other side answers the request by the id of its first position.
    const id = isFirst && isRequest && meetingSessionId ? meetingSessionId : phone.crypto.uuid();
    const session = meetingSessionId ?? originLocationId ?? id;
    const message = locationMessage(id, {
      ...payloadOf(entry, fix, session, decoy),
      ...(isFirst && this._firstFacts(entry)),
    });
    const turn = decoy ? null : followReturn(entry, fix);
    entry.underway += 1;
    void this.host.sendMessage(uri, message, LOCATION).finally(() => (entry.underway -= 1));
    if (isFirst) entry.originLocationId = id;
    if (isFirst) this._sharesChanged();
    // The contact hears of it after the position, whose time may be that of a message from a clock that is ahead.
    if (turn === 'back') this._stopEntry(entry, 'returned', { endedAt: message.createdAt });
    const accuracy = typeof fix.accuracy === 'number' ? `±${Math.round(fix.accuracy)} m` : '';
    timestampedLog('[location] position', isFirst ? 'first' : 'next', '→', uri, accuracy, id);
    if (!decoy && hasJustArrived(entry, fix)) this._tellArrival(uri);
    return id;
  },

  _firstFacts({ answersRequestId, permState }: ShareEntry): Partial<LocationPayload> {
    const perm = permState ?? this._lastPermState;
    return { ...(perm && { perm }), ...(answersRequestId && { requestId: answersRequestId }) };
  },

  _tellArrival(uri: string): void {
    const { accountId, displayName } = this.host.state;
    const id = phone.crypto.uuid();
    const message: ChatMessage = {
      _id: id,
      key: id,
      createdAt: new Date(),
      text: `${displayName || userPart(accountId) || 'I'} arrived at the meeting point`,
      metadata: { meetingArrival: true },
      contentType: 'text/plain',
      direction: 'outgoing',
      user: {},
    };
    timestampedLog('[location] [meet] arrived at the meeting point with', uri);
    void this.host.sendMessage(uri, message);
  },

  /**
   * The other side has named one. What the user has agreed to stays, and whoever hides has agreed to none: named afterwards,
   * any place could be tried out to learn whether they are there.
   */
  setMeetingDestination(id: string, { latitude, longitude }: Coordinates): void {
    const entry = this.shares.all().find(({ meetingSessionId }) => meetingSessionId === id);
    if (!entry || entry.destination || entry.excludeOriginRadiusMeters > 0) return;
    entry.destination = { latitude, longitude };
    void this._persistActiveShares();
  },
});

const payloadOf = (entry: ShareEntry, value: LocationFix, session: string, decoy?: Decoy): LocationPayload => ({
  action: 'location',
  messageId: session,
  sessionId: session,
  isUpdate: entry.originLocationId !== null,
  value,
  expires: new Date(entry.expiresAt).toISOString(),
  timestamp: new Date(),
  uri: entry.uri,
  ...(entry.kind === 'meetingRequest' && { meeting_request: true }),
  ...(isMeet(entry) && { role: entry.kind === 'meetingRequest' ? 'inviter' : 'invited' }),
  ...(entry.destination && { destination: entry.destination }),
  ...(decoy && { privacyDeferred: true }),
  ...(decoy && entry.excludeOriginRadiusMeters > 0 && { privacyDeferredRadiusMeters: entry.excludeOriginRadiusMeters }),
  ...(decoy?.dummy && { dummy: true }),
});
