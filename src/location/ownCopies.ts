import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { LOCATION } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { dateOrNow, rowTimes } from '../messaging/messageRows';
import type { JournalEntry, Message } from '../nuvrartc/types';
import { type LocationEnvelope, messageLocationEnvelope } from './locationEnvelope';
import { locationMessage } from './locationMessage';
import { positionText, type SharedPosition } from './locationRecords';
import { SILENT_FOR_MS } from './Meetings';
import { sessionOf } from './ownShares';
import type { LocationPayload } from './payload';
import type { RemoteShareMirror } from './state';

const roles: Partial<Record<string, RemoteShareMirror['role']>> = { inviter: 'requester', invited: 'accepter' };

/** What the user shares from other devices: this one shows it, and can end it. */
export const ownCopies = operations({
  /** Answers whether the conversation has changed. `persistOnly`: the journal tells of it, and it is old. */
  async _renderOwnLocationCarbon(
    message: Message | JournalEntry,
    { persistOnly = false }: { persistOnly?: boolean } = {},
  ): Promise<boolean> {
    const envelope = messageLocationEnvelope(message);
    const { id, receiver: uri, timestamp } = message;
    if (!envelope) {
      timestampedLog('[location]', id, 'sent from another device can not be read');
      return false;
    }
    const { action, value: armour, ...told } = envelope;
    const session = told.sessionId ?? told.messageId ?? id;
    const engine = this._locationEngine;
    const heardAt = persistOnly ? timestamp.getTime() : Date.now();
    if (told.requestId) this._noteSiblingAnsweredLocationRequest(told.requestId, uri);
    if (told.role === 'invited' && action !== 'meeting_reject') this._noteSiblingAcceptedMeetingRequest(session, uri);
    if (action === 'location_stop' || action === 'meeting_end' || action === 'meeting_reject') {
      await followOwnEnd(this, uri, session, envelope, timestamp);
      return true;
    }
    if ((await this._trackOf(session))?.end || engine.handshakes.endedMeetingSessionIds.has(session)) return false;
    if (action === 'meeting_accept')
      this._mirrorStampFromSelfEcho(uri, acceptance(session, engine.meetings.find(session)?.expiresAt));
    if (!armour) return false;
    const { accountId, keys } = this.state;
    const position = keys?.private ? await this._openPosition(armour, accountId, keys.private) : null;
    const payload: LocationPayload = {
      ...told,
      action: 'location',
      messageId: session,
      isUpdate: action === 'location_update' || action === 'meeting_update',
      timestamp: told.timestamp ?? timestamp,
      uri,
      ...position,
      ...(action === 'location_once' && { one_shot: true }),
    };
    if (!(await this._storeOwnPosition(uri, id, payload, position ?? armour, true))) return false;
    if (!position) return true;
    this._followOwnPosition(uri, payload, !persistOnly);
    this._mirrorStampFromSelfEcho(uri, payload, heardAt);
    return true;
  },

  /**
   * The first position keeps its row, and a meeting has one more for the last. `position` may still be sealed. False when
   * it is here already.
   */
  async _storeOwnPosition(
    uri: string,
    id: string,
    payload: LocationPayload,
    position: SharedPosition | string,
    isCopy: boolean,
  ): Promise<boolean> {
    const session = payload.messageId!;
    const createdAt = dateOrNow(payload.timestamp);
    const [text, encrypted] = typeof position === 'string' ? [position, 1] : [positionText(position), 2];
    const isMeeting = Boolean(payload.role ?? payload.meeting_request);
    // What can't leave now waits under its own id: it may be the last position, of who has arrived.
    const waiting = { msg_id: id, state: null, pending: isCopy ? 0 : 1 };
    const moved = { content: text, encrypted, ...rowTimes(createdAt), ...waiting };
    if (isMeeting && payload.isUpdate && (await this._moveMeetingRow(session, 'outgoing', moved))) return true;
    if (await this._isStored(id)) return false;
    const message = { ...locationMessage(id, payload), createdAt, text, ...(isCopy && { _carbon: true }) };
    return this.saveOutgoingMessage(uri, message, encrypted, LOCATION);
  },

  /** The user shares their place from another device, which has just told so. */
  _mirrorStampFromSelfEcho(uri: string, payload: LocationPayload, heardAt = Date.now()): void {
    const { deviceId = null, messageId: session, one_shot, privacyDeferred, role, value } = payload;
    const engine = this._locationEngine;
    if (!session || one_shot || deviceId === this.deviceId) return;
    const isOwn = engine.shares.findByOrigin(uri, session) !== null;
    if (isOwn || engine.stoppedSessions.has(session) || engine.tracks.get(session)?.end) return;
    const known = engine._activeRemoteShares.get(session);
    const lastsUntil = Math.max(known?.lastsUntil ?? 0, silentUntil(payload, heardAt));
    if (!(lastsUntil > Date.now())) return;
    if (value && !privacyDeferred) this._setLocalOwnerCoordsForBubble(session, value, null);
    engine._activeRemoteShares.set(session, {
      originMid: session,
      role: roles[role ?? ''] ?? 'plain',
      peerUri: uri,
      lastsUntil,
      deviceId,
    });
    if (!known) engine._sharesChanged();
  },

  /** After a restart, another device may still be sharing. */
  _mirrorStampFromTrack(track: readonly LocationPayload[]): void {
    const { handshakes, isLoaded } = this._locationEngine;
    const [{ expires, messageId = '', uri = '' } = {}] = track;
    const isAccepted = isLoaded && handshakes.acceptedMeetingRequestIds.has(messageId);
    const own = track.filter(({ author }) => author === this.state.accountId);
    // Whether the user hides, only the first one tells.
    for (const told of [isAccepted ? acceptance(messageId, expires) : null, own.at(0), own.at(-1)])
      if (told) this._mirrorStampFromSelfEcho(uri, told, new Date(told.timestamp ?? 0).getTime());
  },

  /** Drops what has gone silent. */
  _mirrorInactivitySweep(): void {
    const { _activeRemoteShares, _clearRemoteShare } = this._locationEngine;
    for (const [session, { lastsUntil, peerUri }] of _activeRemoteShares) {
      if (Date.now() <= lastsUntil) continue;
      timestampedLog('[mirror] silent:', peerUri, session);
      _clearRemoteShare(session);
    }
  },
});

const acceptance = (messageId: string, expires: LocationPayload['expires'] | null): LocationPayload => ({
  action: 'meeting_accept',
  messageId,
  role: 'invited',
  expires: expires ?? 0,
});

/** Whoever hides sends nothing more until they are farther away, and may stay there to the end. */
const silentUntil = ({ expires, privacyDeferred, value }: LocationPayload, heardAt: number): number =>
  privacyDeferred || !value ? new Date(expires ?? 0).getTime() : heardAt + SILENT_FOR_MS;

/** Only what is named ends: with the same contact, this device may share something else. */
async function followOwnEnd(
  root: Nuvra,
  uri: string,
  session: string,
  { action, reason }: LocationEnvelope,
  at: Date,
): Promise<void> {
  const engine = root._locationEngine;
  const own = engine.shares.all().find((entry) => sessionOf(entry) === session);
  if (action === 'location_stop') {
    // First, with its time: what this device has found since then goes to nobody.
    const ending = root._endLocationTrack({ uri, session, reason, endedAt: at, isOwn: true });
    if (own) engine._stopEntry(own, 'peer-stopped', { silent: true });
    await ending;
    return;
  }
  const why = action === 'meeting_reject' ? 'declined' : (reason ?? 'peer-stopped');
  await root._wipeMeetingSession(session, uri, why, { at, line: null });
}
