import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { LOCATION } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import type { Coordinates } from '../foundation/mapLinks';
import { phone } from '../platform/phone';
import { clockTime } from './clockTime';
import { locationMessage } from './locationMessage';
import { givesWayTo } from './meetingRules';
import { shortId } from './Meetings';
import type { LocationPayload } from './payload';

const EIGHT_HOURS_MS = 8 * 60 * 60 * 1000;
const TAP_COUNTS_FOR_MS = 60_000;
/** As long as the app itself offers to share. */
const ONE_DAY_MS = 24 * 60 * 60 * 1000;

export interface MeetingRequestOptions {
  durationMs?: number;
  periodLabel?: string;
  excludeOriginRadiusMeters?: number;
  destination?: Coordinates | null;
}

/** Waits for an answer of the user. */
export interface PendingMeetingRequest {
  requestId: string;
  fromUri: string;
  expiresAt: number;
}

/** As its dialog, or its bubble, has shown it. */
export interface ShownRequest {
  fromUri: string;
  requestId: string;
}

type Time = LocationPayload['timestamp'] | null;

/** "Until we meet": who asks shares their place at once, and the first position is the invitation. */
export const meetingRequests = operations({
  /** Done once the first position has left, or can't be found. */
  async sendMeetingRequest(uri: string, options: MeetingRequestOptions): Promise<void> {
    const engine = this._locationEngine;
    const id = phone.crypto.uuid();
    const durationMs = options.durationMs && options.durationMs > 0 ? options.durationMs : EIGHT_HOURS_MS;
    const { destination = null, excludeOriginRadiusMeters = 0, periodLabel = 'until we meet' } = options;
    const started = await engine.startLocationSharing(uri, durationMs, periodLabel, {
      kind: 'meetingRequest',
      meetingSessionId: id,
      excludeOriginRadiusMeters,
      destination,
      opened: async (expiresAt) => {
        const asked = engine._openRequestFrom(uri);
        if (asked && givesWayTo(id, asked)) {
          await engine._replaceMeeting(id, uri, { line: null });
          return this._presentMeetingRequestForUri(uri);
        }
        await engine._endPriorMeetsForUri(uri, id);
        if (!engine.owned.lasts) return;
        engine.tracks.set(id, { uri, isOwn: true, isMeeting: true, end: null });
        this._noteOutgoingMeetingRequest(id, expiresAt, uri);
        await this.saveSystemMessage(uri, `📍 Meet-up requested at ${clockTime()}`, 'outgoing');
      },
    });
    await started?.firstFix;
  },

  /** From this device, or from another one of the user. */
  _noteOutgoingMeetingRequest(id: string, expiresAt: number, uri: string): void {
    const { handshakes, meetings } = this._locationEngine;
    const { endedMeetingSessionIds, myOutgoingMeetingRequestIds } = handshakes;
    if (!(expiresAt > Date.now()) || endedMeetingSessionIds.has(id)) return;
    meetings.expect(id, uri, expiresAt);
    if (myOutgoingMeetingRequestIds.has(id)) return;
    myOutgoingMeetingRequestIds.add(id);
    handshakes.save();
    timestampedLog('[location] [meet] invitation sent →', uri, shortId(id));
  },

  /** Each position of the invitation comes by here until it is answered. */
  _noteIncomingMeetingRequest(uri: string, payload: LocationPayload): void {
    const engine = this._locationEngine;
    const { endingMeetings, handshakes, meetings, pendingMeetingRequests } = engine;
    const { endedMeetingSessionIds, handledMeetingRequestIds, myOutgoingMeetingRequestIds } = handshakes;
    const id = payload.messageId;
    if (!id || myOutgoingMeetingRequestIds.has(id)) return;
    const expiresAt = new Date(payload.expires ?? Number.NaN).getTime();
    const isOver = endedMeetingSessionIds.has(id) || endingMeetings.has(`${id} ${uri.toLowerCase()}`);
    const isHandled = handledMeetingRequestIds.has(id);
    if (isOver || !(expiresAt > Date.now())) {
      if (isHandled) return;
      handledMeetingRequestIds.add(id);
      handshakes.save();
      return;
    }
    meetings.expect(id, uri, expiresAt, payload.destination); // a notice asks before it knows where
    if (isHandled) return;
    for (const own of engine._openRequestsTo(uri))
      if (givesWayTo(own, id)) void engine._replaceMeeting(own, uri, { line: null });
    if (pendingMeetingRequests.get(uri)?.requestId !== id) {
      timestampedLog('[location] [meet] invitation received ←', uri, shortId(id));
      const name = this.lookupContact(uri)?.name || uri;
      const text = `Meet-up request by ${name} at ${clockTime(payload.timestamp)}`;
      void this._saveMeetingNote(uri, id, 'request', text, payload.timestamp);
    }
    pendingMeetingRequests.set(uri, { requestId: id, expiresAt, fromUri: uri });
    if (this._isOpenChat(uri)) this._presentMeetingRequestForUri(uri);
    const isTapped = this._meetingTapNavigateUri === uri && Date.now() - this._meetingTapNavigateTs < TAP_COUNTS_FOR_MS;
    if (!isTapped) return;
    this._meetingTapNavigateUri = null;
    this._navigateToChatForMeetingTap(uri);
  },

  /** One of each kind for each meeting, whichever road brings it, and also after a restart. */
  async _saveMeetingNote(
    uri: string,
    id: string,
    kind: 'request' | 'start' | 'end',
    text: string,
    date: Time = null,
  ): Promise<void> {
    const metadata = { meetingSessionId: id, meetingNote: kind };
    await this.saveSystemMessage(uri, text, 'incoming', { id: `${id}:${kind}`, metadata, date });
  },

  async _acceptMeetingRequest(answer: ShownRequest & { excludeOriginRadiusMeters?: number }): Promise<void> {
    const { excludeOriginRadiusMeters = 0, fromUri: uri, requestId: id } = answer;
    const engine = this._locationEngine;
    const { handshakes, meetings } = engine;
    const { acceptedMeetingRequestIds } = handshakes;
    const meeting = meetings.find(id);
    // Who asks can name any time, and another one later: nobody is seen for longer than they have read.
    const shown = this.state.meetingRequestModal.expiresAt ?? Number.POSITIVE_INFINITY;
    const expiresAt = Math.min(meeting?.expiresAt ?? 0, shown, Date.now() + ONE_DAY_MS);
    if (!meeting || !engine.isMeetingRequestAcceptable(id, expiresAt))
      return timestampedLog('[meeting] not accepted: it is over, or accepted already', shortId(id));
    await engine.startLocationSharing(uri, expiresAt - Date.now(), 'until we meet', {
      kind: 'meetingAccept',
      expiresAt,
      meetingSessionId: id,
      excludeOriginRadiusMeters,
      destination: meeting.destination,
      opened: async () => {
        acceptedMeetingRequestIds.add(id); // until then, it can be accepted again
        handshakes.save();
        await engine._endPriorMeetsForUri(uri, id);
        await this._saveMeetingNote(uri, id, 'start', `Meet-up accepted at ${clockTime()}`);
        await answerMeetingRequest(this, 'meeting_accept', uri, id, expiresAt);
      },
    });
  },

  async _rejectMeetingRequest({ fromUri: uri, requestId: id }: ShownRequest): Promise<void> {
    if (!uri || !id) return;
    this._restAfterRefusal();
    const { meetings } = this._locationEngine;
    timestampedLog('[meeting] declined', shortId(id), 'of', uri);
    const expiresAt = meetings.find(id)?.expiresAt ?? null;
    await answerMeetingRequest(this, 'meeting_reject', uri, id, expiresAt);
    await this._wipeMeetingSession(id, uri, 'declined', { line: 'Meet-up declined' });
    await this._deleteForPeer(id, uri, 'user:reject-meeting');
  },

  /** The other side has said yes, or is on its way already. */
  async _requestAccepted(id: string, uri: string, at: Time): Promise<void> {
    const { handshakes } = this._locationEngine;
    const { endedMeetingSessionIds, handledAcceptanceIds, myOutgoingMeetingRequestIds } = handshakes;
    if (!myOutgoingMeetingRequestIds.has(id) || handledAcceptanceIds.has(id) || endedMeetingSessionIds.has(id)) return;
    handledAcceptanceIds.add(id);
    handshakes.save();
    timestampedLog('[location] [meet] accepted by', uri, shortId(id));
    await this._saveMeetingNote(uri, id, 'start', `Meet-up accepted at ${clockTime(at)}`, at);
    await this._sendRequesterMeetingStart(id, uri);
  },

  /**
   * From where the user set off, unless that is hidden. The device that shares it tells. Who is at the meeting point already
   * has been seen there, and would be seen at their start from then on.
   */
  async _sendRequesterMeetingStart(id: string, uri: string): Promise<void> {
    const { meetings, shares } = this._locationEngine;
    const meeting = meetings.find(id);
    const value = meeting?.own.start;
    const share = shares.findByOrigin(uri, id);
    if (!meeting || !value || !share || share.arrivedAtDest) return;
    const { destination, expiresAt } = meeting;
    const message = locationMessage(phone.crypto.uuid(), {
      action: 'location',
      messageId: id,
      sessionId: id,
      role: 'inviter',
      value: { ...value, timestamp: Date.now() },
      ...(expiresAt && { expires: new Date(expiresAt).toISOString() }),
      ...(destination && { destination }),
    });
    await this.sendMessage(uri, message, LOCATION);
  },

  async _requestDeclined(id: string, uri: string, at: Time): Promise<void> {
    const name = this.lookupContact(uri)?.name || uri;
    const line = `${name} declined your meet-up request at ${clockTime(at)}`;
    await this._wipeMeetingSession(id, uri, 'declined', { at, line });
  },

  /** Another device of the user has accepted it. */
  _noteSiblingAcceptedMeetingRequest(id: string, uri: string): void {
    const { handshakes, pendingMeetingRequests, shares, _stopEntry } = this._locationEngine;
    const { acceptedMeetingRequestIds, handledMeetingRequestIds } = handshakes;
    const own = shares.all().find(({ isAgreed, meetingSessionId }) => meetingSessionId === id && !isAgreed);
    if (own) _stopEntry(own, 'peer-stopped');
    if (acceptedMeetingRequestIds.has(id)) return;
    acceptedMeetingRequestIds.add(id);
    handledMeetingRequestIds.add(id);
    handshakes.save();
    if (pendingMeetingRequests.get(uri)?.requestId === id) pendingMeetingRequests.delete(uri);
    if (this.state.meetingRequestModal.requestId === id) this._closeMeetingRequestModal();
  },
});

/** It may reach the other side much later: until the request is over, that is soon enough. */
async function answerMeetingRequest(
  root: Nuvra,
  action: 'meeting_accept' | 'meeting_reject',
  uri: string,
  sessionId: string,
  expiresAt: number | null = null,
): Promise<void> {
  const messageId = phone.crypto.uuid();
  const expires = expiresAt === null ? {} : { expires: new Date(expiresAt).toISOString() };
  const payload: LocationPayload = { action, sessionId, role: 'invited', messageId, ...expires };
  await root.sendMessage(uri, locationMessage(messageId, payload), LOCATION);
}
