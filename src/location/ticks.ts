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
import { isMeet, type ShareEntry } from './ownShares';
import type { LocationFix, LocationPayload } from './payload';
import { followReturn, hasJustArrived, mayLeave } from './sendGates';
import { sharing } from './sharing';

/** What is sent in place of the true position: the meeting point, or one that was made up. */
interface Decoy {
  dummy: boolean;
}

/** From one position of the phone to the next. */
export const positionTicks = sharing({
  /** Looks where the user is. A position that isn't found is left out; the next tick tries again. */
  async sendLocationUpdate(entry: ShareEntry): Promise<void> {
    if (entry.awaitsSimulatedPosition) return;
    try {
      const fix = await getCurrentCoordinates();
      if (entry.life.lasts) this._report(entry, fix);
    } catch (error) {
      const { code, message } = error as PositionError;
      console.log('[location] no position for', entry.uri, message);
      if (code === 1) this._permissionTaken(entry);
    }
  },

  /** Lets the contact see it, or only the user. */
  _report(entry: ShareEntry, fix: LocationFix): void {
    // A phone that has slept may look where it is before it notices how late it is.
    if (entry.expiresAt <= Date.now()) return this._shareExpired(entry);
    const place = this.sim.effectiveCoordinatesForSession(entry.uri, fix);
    if (this._shouldSendUpdateTick(entry, place)) return void this.sendLocationPayload(entry, place);
    const { excludeOriginRadiusMeters, hasLeftCircle, meetingSessionId, paused } = entry;
    if (excludeOriginRadiusMeters > 0 && !hasLeftCircle) this._hideOrigin(entry, place);
    if (meetingSessionId && !paused) this.meetings.noteUnseen(meetingSessionId, place);
  },

  _shouldSendUpdateTick(entry: ShareEntry, fix: LocationFix): boolean {
    const { arrivedAtDest, originPoint } = entry;
    const passes = mayLeave(entry, fix, this.proximityMeters);
    if (entry.originPoint !== originPoint || entry.arrivedAtDest !== arrivedAtDest) void this._persistActiveShares();
    return passes;
  },

  /** The contact gets an invitation all the same, with a place that says nothing. The user sees there where they are. */
  _hideOrigin(entry: ShareEntry, fix: LocationFix): void {
    const { destination, excludeOriginRadiusMeters, inReplyTo, kind } = entry;
    if (kind === 'meetingAccept' && !destination) return;
    const decoy = destination ?? dummyOriginPoint(fix);
    const first = entry.originLocationId ?? this.sendLocationPayload(entry, decoy, { dummy: !destination });
    if (first) this.host._setLocalOwnerCoordsForBubble(inReplyTo ?? first, fix, excludeOriginRadiusMeters);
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
    const sent = this.host.sendMessage(uri, message, LOCATION);
    if (turn === 'back') {
      entry.life.release(); // the contact sees where it ended
      void sent.finally(() => this._stopEntry(entry, 'returned'));
    }
    if (isFirst) entry.originLocationId = id;
    if (isFirst || turn === 'left') this._sharesChanged();
    if (isFirst) void this._storeSharesNow();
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
    void this._persistActiveShares();
    void this.host.sendMessage(uri, message);
  },

  /** The other side has named one. What the user has agreed to stays. */
  setMeetingDestination(id: string, { latitude, longitude }: Coordinates): void {
    const entry = this.shares.all().find(({ meetingSessionId }) => meetingSessionId === id);
    if (!entry || entry.destination) return;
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
