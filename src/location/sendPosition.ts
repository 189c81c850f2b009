import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { LOCATION } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { NOT_YET, type NotYet } from '../foundation/notYet';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import { isPlace } from './geoUtils';
import { jsonObject } from './locationEnvelope';
import { locationOfRow, locationRelatedAction, positionText, readPosition } from './locationRecords';
import type { LocationAction, LocationPayload } from './payload';
import { NO_KEY } from './stopShare';

/** A position for somebody whose key is still asked for waits in its row. */
const KEY_COMES_WITHIN_MS = 30_000;
const ENDS_HEARD_WITHIN_MS = 10_000;
/** Longer than a server's trouble of some seconds: nobody who is blocked may see where the phone is. */
const BLOCKS_HEARD_WITHIN_MS = 30_000;

/** Whose first position says how much the other side can expect. */
const beginnings = new Set<LocationAction>(['location_start', 'location_once', 'meeting_start', 'meeting_request']);

export const sendingPositions = operations({
  /** What is for the same contact leaves in the order in which it was said. */
  async _sendLocationSharing(uri: string, message: ChatMessage): Promise<void> {
    const session = this._session;
    await this._locationTurns.take(uri, async () => {
      if (!session.lasts) return;
      const payload = message.metadata as unknown as LocationPayload;
      if (payload.action === 'location') await sendPosition(this, uri, message, payload);
      else await sendLocationSignal(this, uri, message, payload);
    });
  },

  /** What could not leave, as it was written. */
  async _resendLocationRow(row: Row, timestamp: Date): Promise<void> {
    const id = String(row['msg_id']);
    const uri = String(row['to_uri']);
    const session = this._session;
    try {
      const signal = jsonObject(row['content']);
      const { expires } = jsonObject(row['metadata']) ?? {};
      const isLate = typeof expires === 'string' && Date.parse(expires) <= Date.now();
      if (typeof signal?.['action'] === 'string') {
        if (isLate) await this._changeMessageRow(id, { pending: 0 });
        else this._sendMessage({ address: uri, body: String(row['content']), id, contentType: LOCATION, timestamp });
        return;
      }
      const position = readPosition(String(row['content'] ?? ''));
      if (!position) return void (await this._changeMessageRow(id, { pending: 0 }));
      const sealFor = await keysForPosition(this, uri);
      const armour = typeof sealFor === 'string' && (await seal(positionText(position), sealFor));
      if (!session.lasts) return;
      if (!armour) return timestampedLog('[location]', id, 'waits for a key of', uri);
      const payload = locationOfRow(row, position, this.state.accountId);
      await handOverPosition(this, uri, id, timestamp, payload, armour, row['related_action'] as LocationAction);
    } catch (error) {
      timestampedLog('[location]', id, 'was not sent again:', (error as Error).message);
    }
  },

  /** While this device was away, the user may have ended a share on another one. A slow server holds nothing up for long. */
  async _hearOfEnds(): Promise<void> {
    await this._waitUntil(() => this._isInStep(), ENDS_HEARD_WITHIN_MS);
  },

  /** Or they may have blocked somebody there. */
  async _hearOfBlocks(): Promise<void> {
    if (!this.state.addressBookServer) return;
    await this._abEnsureFreshGroups('positions that have waited');
    // Refused for a moment, the book comes with the next try. Without a line, nothing leaves anyway.
    const isHeard = (): boolean =>
      !this.canSend() || (this._abGroupsFreshAt > 0 && !this._abIsRunPlanned && !this._abReconcileRunning);
    await this._waitUntil(isHeard, BLOCKS_HEARD_WITHIN_MS);
  },
});

async function seal(text: string, keys: string): Promise<string | null> {
  try {
    return await phone.pgp.encrypt(text, keys);
  } catch (error) {
    timestampedLog('[location] a position could not be sealed:', (error as Error).message);
    return null;
  }
}

/** Everything but the position, which travels sealed. */
function positionOnWire(payload: LocationPayload, action: LocationAction): Record<string, unknown> {
  const { deviceId, dummy, expires, meeting_request, messageId, perm, privacyDeferred, privacyDeferredRadiusMeters } =
    payload;
  const { requestId, role } = payload;
  const share = {
    sessionId: messageId,
    expires,
    meeting_request,
    role,
    privacyDeferred,
    privacyDeferredRadiusMeters,
    dummy,
  };
  return {
    action,
    deviceId,
    ...(action !== 'location_once' && share),
    ...(beginnings.has(action) && { perm }),
    requestId,
  };
}

function signalOnWire(payload: LocationPayload, deviceId: string): Record<string, unknown> {
  const { action, expires, meeting_session_id, messageId, reason, role } = payload;
  return {
    action,
    reason,
    sessionId: payload.sessionId ?? messageId,
    role,
    ...(action !== 'location_stop' && { messageId }),
    meeting_session_id,
    ...(action === 'location_request' && { expires }),
    deviceId,
  };
}

/** Stored like any message: the other side must hear of it, however long that takes. */
async function sendLocationSignal(
  root: Nuvra,
  uri: string,
  message: ChatMessage,
  payload: LocationPayload,
): Promise<void> {
  const session = root._session;
  const { _id: id, createdAt: timestamp } = message;
  const body = JSON.stringify(signalOnWire(payload, root.deviceId));
  // Not under the meeting's id: the signal must outlast its messages.
  const { action, expires } = payload;
  const row = { ...message, text: body, metadata: { action, ...(expires && { expires }) } };
  await root.saveOutgoingMessage(uri, row, 0, LOCATION);
  if (action === 'location_stop')
    await root._endLocationTrack({ uri, session: payload.sessionId!, reason: payload.reason, isOwn: true });
  await root._sendPendingLocationsTo(uri, id);
  if (session.lasts) root._sendMessage({ address: uri, body, id, contentType: LOCATION, timestamp });
}

async function sendPosition(root: Nuvra, uri: string, message: ChatMessage, payload: LocationPayload): Promise<void> {
  const { _id: id, createdAt } = message;
  const { destination, value } = payload;
  if (!isPlace(value)) return timestampedLog('[location] no usable position in', id);
  const position = { value, ...(destination && { destination }) };
  const session = root._session;
  const sealFor = await keysForPosition(root, uri);
  const armour = typeof sealFor === 'string' ? await seal(positionText(position), sealFor) : null;
  const isWanted = await mayReach(root, uri, payload, createdAt);
  if (!session.lasts) return;
  if (!isWanted) return root._hideFromBlocked(); // a share may have begun after the block
  if (sealFor === null) {
    if (!payload.isUpdate) void root.renderSystemMessage(uri, NO_KEY);
    return root._locationEngine.stopWithoutKey(uri, payload.messageId ?? id, id);
  }
  if (!armour && sealFor !== NOT_YET) return void root.renderSystemMessage(uri, 'Cannot encrypt location');
  const stored = { ...payload, uri, deviceId: root.deviceId, timestamp: createdAt };
  root._followOwnPosition(uri, stored);
  await root._storeOwnPosition(uri, id, stored, position, false);
  if (!armour) return void session.after(KEY_COMES_WITHIN_MS, () => void root.sendPendingMessages());
  await root._sendPendingLocationsTo(uri, id);
  await handOverPosition(root, uri, id, createdAt, stored, armour);
}

/** Not whom the user has blocked, and nobody once the share is deleted, or was over by then: another device may have ended it. */
async function mayReach(root: Nuvra, uri: string, { messageId = '' }: LocationPayload, at: Date): Promise<boolean> {
  await root._oncePeopleKnown(); // until then, nobody is blocked
  const end = (await root._trackOf(messageId))?.end;
  return !root.isBlockedUri(uri) && !root._takenBack.has(messageId) && !(end && at.getTime() > end.endedAt);
}

/** Nobody but the contact and the user's other devices can read where the user is. Null: one of the keys is missing. */
async function keysForPosition(root: Nuvra, uri: string): Promise<string | null | NotYet> {
  const own = await root._keysOnceKnown();
  if (!own?.private && !root.state.keyEscrowChecked) return NOT_YET;
  if (!own?.public || !own.private || root.state.keyDifferentOnServer) return null;
  const peerKey = await root._publicKeyOf(uri);
  return typeof peerKey === 'string' ? `${own.public}\n${peerKey}` : peerKey;
}

/** By this door all positions leave, also those that have waited. Much may have happened while they were sealed and stored. */
async function handOverPosition(
  root: Nuvra,
  uri: string,
  id: string,
  timestamp: Date,
  payload: LocationPayload,
  armour: string,
  action = locationRelatedAction(payload),
): Promise<void> {
  if (!(await mayReach(root, uri, payload, timestamp))) return void (await root._changeMessageRow(id, { pending: 0 }));
  if (!root._session.lasts) return; // who is signed in now must not tell where this user is
  const isMeeting = Boolean(payload.role ?? payload.meeting_request);
  const { isUpdate = false } = payload;
  root._sendMessage({
    address: uri,
    body: JSON.stringify({ ...positionOnWire(payload, action), value: armour }),
    id,
    contentType: LOCATION,
    timestamp,
    skipJournal: isMeeting && isUpdate,
    skipDisposition: isUpdate,
  });
}
