import { timestampedLog } from '../foundation/log';
import { isSameAddress } from '../contacts/conversationRows';
import { LOCATION } from '../foundation/contentTypes';
import { phone } from '../platform/phone';
import { clockTime } from './clockTime';
import { locationMessage } from './locationMessage';
import { isHeardOf, isHeld, isMeet, sessionOf, type ShareEntry } from './ownShares';
import type { LocationPayload } from './payload';
import { sharing } from './sharing';
import { rowIdOf } from './shareRows';
import type { RemoteShareMirror } from './state';

/** Why a share ends. */
export type StopReason =
  'user' | 'expired' | 'peer-stopped' | 'requester-deleted' | 'denied' | 'returned' | 'deleted' | 'logout' | 'no-key';

export interface StopOptions {
  reason?: StopReason;
  /** Without one, whatever runs with the contact. */
  sessionId?: string | null;
  /** Whether it is a meeting; when that isn't said, either may end. */
  meet?: boolean;
  /** Leaves no line in the chat. */
  silent?: boolean;
  /** Positions of later are no longer sent. */
  endedAt?: Date;
  /** The message whose deletion ends the share. */
  deletedId?: string;
  /** The other side keeps its messages. */
  keepsRest?: boolean;
}

export type ShareState = 'active' | 'paused' | 'stopped';

/** The other side knows already, or finds out by itself. */
const untold = {
  meet: new Set<StopReason>(['expired', 'peer-stopped', 'requester-deleted']),
  plain: new Set<StopReason>(['peer-stopped']),
};
/** What ends here for such a reason goes on where another device of the user runs it. */
const localOnly = new Set<StopReason>(['peer-stopped', 'requester-deleted', 'expired']);

const SIGNALS_WITHIN_MS = 3000;

export const NO_KEY = 'Cannot share location: no encryption key for this contact';

export const stoppingShares = sharing({
  /** Wherever it runs on the user's devices. */
  stopLocationSharing(uri: string, options: StopOptions = {}): void {
    const { meet, reason = 'user', sessionId = null } = options;
    const entry = this._entryToStop(uri, sessionId, meet);
    if (entry) return this._stopEntry(entry, reason, options);
    const mirror = [...this._activeRemoteShares.values()].find(
      ({ originMid, peerUri }) => peerUri === uri && (!sessionId || originMid === sessionId),
    );
    if (mirror && !localOnly.has(reason)) this._relayStop(mirror, reason);
  },

  _entryToStop(uri: string, id: string | null, meet?: boolean): ShareEntry | null {
    return (
      this.shares
        .with(uri)
        .find(
          (entry) =>
            (meet === undefined || isMeet(entry) === meet) &&
            (!id || [entry.originLocationId, entry.meetingSessionId, rowIdOf(entry)].includes(id)),
        ) ?? null
    );
  },

  /** The device that runs it stops when it hears what the contact is told. */
  _relayStop({ originMid, peerUri, role }: RemoteShareMirror, reason: StopReason): void {
    timestampedLog('[location] stopping what another device shares with', peerUri, originMid);
    this.stoppedSessions.add(originMid);
    if (role === 'plain') {
      this.sendLocationStopSignal(peerUri, originMid, reason);
    } else {
      this.sendMeetingEndSignal(peerUri, originMid, reason);
      void this.host._wipeMeetingSession(originMid, peerUri, reason);
    }
    this._clearRemoteShare(originMid);
  },

  /** The only way out. What the user has not agreed to yet ends without a word. */
  _stopEntry(
    entry: ShareEntry,
    reason: StopReason,
    { deletedId, endedAt = new Date(), keepsRest = false, silent = false }: StopOptions = {},
  ): void {
    if (!this.shares.has(entry)) return;
    const { meetingSessionId, originLocationId, uri } = entry;
    timestampedLog('[location] stopping the share with', uri, reason, sessionOf(entry));
    entry.life.release();
    this.shares.remove(entry);
    this._sharesChanged();
    if (!entry.isAgreed) return;
    this._tellEnd(entry, reason);
    this.sim.stop(uri);
    void this._persistActiveShares();
    if (this.shares.running().length === 0) phone.modules.LocationForegroundServiceModule?.stopService();
    const line = silent ? null : endLine(entry, reason, this.isMeetingSessionAccepted(meetingSessionId));
    if (meetingSessionId) {
      void this.host._wipeMeetingSession(meetingSessionId, uri, reason, { line });
    } else {
      const end = { uri, reason, endedAt, isOwn: true };
      if (originLocationId) void this.host._endLocationTrack({ ...end, session: originLocationId });
      if (line) void this._noteOnce(uri, originLocationId, 'ended', line);
    }
    if (!keepsRest && (reason === 'deleted' || reason === 'requester-deleted'))
      this._deleteRest(entry, deletedId, reason);
  },

  /** Whoever hasn't heard of the share isn't told of its end. */
  _tellEnd(entry: ShareEntry, reason: StopReason): void {
    const { meetingSessionId, originLocationId, uri } = entry;
    if (!isHeardOf(entry)) return;
    if (meetingSessionId) {
      if (!untold.meet.has(reason)) this.sendMeetingEndSignal(uri, meetingSessionId, reason);
    } else if (originLocationId && !untold.plain.has(reason)) {
      this.sendLocationStopSignal(uri, originLocationId, reason);
    }
  },

  /** One line of each kind for each share. */
  async _noteOnce(uri: string, session: string | null, kind: 'ended' | 'unseen', line: string): Promise<void> {
    const once = session ? { id: `${session}:${kind}`, relatedMsgId: session } : {};
    await this.host.saveSystemMessage(uri, line, 'outgoing', once);
  },

  /** A meeting lies under two messages: that of the request and that of the answer. */
  _deleteRest(entry: ShareEntry, deletedId: string | undefined, reason: StopReason): void {
    if (!entry.meetingSessionId) return;
    const why = `user:bubble-delete-cascade(${reason})`;
    for (const id of new Set([entry.meetingSessionId, entry.originLocationId])) {
      if (!id || id === deletedId) continue;
      if (id === entry.inReplyTo) void this.host._deleteForPeer(id, entry.uri, why, true);
      else void this.host.deleteMessage(id, entry.uri, true, false, why);
    }
  },

  sendLocationStopSignal(uri: string, session: string, reason: StopReason): void {
    const told = reason === 'returned' || reason === 'expired' ? reason : 'ended';
    this._signal(uri, { action: 'location_stop', reason: told, sessionId: session });
  },

  sendMeetingEndSignal(uri: string, session: string, reason: StopReason | 'proximity' | 'replaced'): void {
    const told = reason === 'proximity' || reason === 'expired' ? reason : 'ended';
    const ids = { sessionId: session, messageId: session, meeting_session_id: session };
    this._signal(uri, { action: 'meeting_end', reason: told, ...ids });
  },

  _signal(uri: string, payload: LocationPayload): void {
    const leaving = this.host.sendMessage(uri, locationMessage(phone.crypto.uuid(), payload), LOCATION);
    this.leaving.add(leaving);
    void leaving.finally(() => this.leaving.delete(leaving));
  },

  /** Nothing can be sealed for the contact. `messageId`: the position that could not leave. */
  stopWithoutKey(uri: string, session: string, messageId: string): void {
    const entry = this.shares.findByOrigin(uri, session);
    if (!entry) return;
    if (entry.originLocationId === messageId) {
      entry.originLocationId = null;
    } else {
      void this._noteOnce(uri, session, 'ended', NO_KEY);
      this._notifyOfStop(uri, 'no-key', NO_KEY);
    }
    this._stopEntry(entry, 'no-key', { silent: true });
  },

  /** By itself, while the user counts on being seen. */
  _notifyOfStop(uri: string, reason: StopReason, body: string): void {
    const title = 'Live location stopped';
    const data = { from_uri: uri, event: 'location_stopped', reason };
    if (phone.device.os === 'ios') this.host.sendLocalNotification(title, body, data);
    else void this.host.displayAndroidMessageNotification({ title, body, subtitle: '', data });
  },

  /** Single messages are deleted, here or on another device of the user. */
  stopSharesUnder(ids: readonly string[]): void {
    const deleted = new Set<string | null>(ids);
    for (const entry of this.shares.all()) {
      const deletedId = [entry.originLocationId, entry.meetingSessionId].find((id) => deleted.has(id));
      if (deletedId) this._stopEntry(entry, 'deleted', { deletedId });
    }
  },

  /** The conversation is gone, and no line may bring it back. What belongs to a message that is `left` goes on. */
  stopSharesWith(addresses: readonly string[], left: ReadonlySet<unknown> = new Set()): void {
    const theirs = this.shares.all().filter(({ uri }) => addresses.some((one) => isSameAddress(one, uri)));
    for (const entry of theirs)
      if (!left.has(sessionOf(entry))) this._stopEntry(entry, 'deleted', { silent: true, keepsRest: true });
  },

  /** The contact has taken back what the share answers. Answers with whom something ended. */
  stopSharesRepliesTo(id: string): string[] {
    const answering = this.shares.all().filter((entry) => id && entry.inReplyTo === id);
    for (const entry of answering) this._stopEntry(entry, 'requester-deleted', { deletedId: id });
    return answering.map(({ uri }) => uri);
  },

  pauseLocationSharing(uri: string, sessionId: string | null = null): boolean {
    const entry = this._entryInView(uri, sessionId);
    if (!entry || entry.paused) return entry !== null;
    entry.paused = true;
    this._sharesChanged();
    return true;
  },

  resumeLocationSharing(uri: string, sessionId: string | null = null): boolean {
    const entry = this._entryInView(uri, sessionId);
    if (!entry || !isHeld(entry)) return entry !== null;
    if (entry.expiresAt <= Date.now()) {
      this._stopEntry(entry, 'expired');
      return false;
    }
    entry.paused = false;
    this._sharesChanged();
    if (entry.stage === 'running') void this.sendLocationUpdate(entry);
    else if (entry.stage !== 'asked') void entry.goOn();
    return true;
  },

  getLocationShareState(uri: string, sessionId: string | null = null): ShareState {
    const entry = this._entryInView(uri, sessionId);
    if (!entry) return 'stopped';
    return isHeld(entry) ? 'paused' : 'active';
  },

  /** Whoever has accepted a meeting finds their side of it among the rows, not by the meeting's id. */
  _entryInView(uri: string, id: string | null): ShareEntry | null {
    return this.shares.with(uri).find((entry) => !id || rowIdOf(entry) === id) ?? null;
  },

  /** Null when nobody has to be told; else done when everybody has been, or can't be: also of what has ended just before. */
  stopAllSharesForLogout(): Promise<void> | null {
    for (const entry of this.shares.all()) this._stopEntry(entry, 'logout', { silent: true });
    if (this.leaving.size === 0) return null;
    const late = new Promise<void>((given) => void phone.timers.after(SIGNALS_WITHIN_MS, given));
    return Promise.race([Promise.all(this.leaving).then(() => undefined), late]);
  },
});

/** What the user reads in the chat; null when there is nothing to say. */
function endLine(entry: ShareEntry, reason: StopReason, isAccepted: boolean): string | null {
  if (isMeet(entry)) {
    if (reason === 'expired') return 'Meeting expired';
    if (reason === 'deleted') return isAccepted ? 'Meeting cancelled' : 'Meeting request cancelled';
    if (reason === 'requester-deleted') return 'Meeting cancelled by remote party';
    return reason === 'peer-stopped' ? 'Meeting stopped by remote party' : 'Meeting stopped';
  }
  const at = `at ${clockTime()}`;
  const stopped = `📍 Stopped sharing live location ${at}`;
  const lines: Partial<Record<StopReason, string | null>> = {
    expired: `📍 Live location sharing expired ${at}`,
    returned: null,
    deleted: `${stopped} (message deleted)`,
    'requester-deleted': `${stopped} (the request was deleted by the other party)`,
    'peer-stopped': `📍 The other party stopped location sharing ${at}`,
  };
  return reason in lines ? lines[reason]! : stopped;
}
