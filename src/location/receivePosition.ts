import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { LocationPayload } from './payload';
import type { LocationRequestDialog } from './state';

interface Arrival {
  /** False for what the journal tells: it is true no longer. */
  isLive?: boolean;
  /** Of the message that brought it. */
  imdn?: LocationRequestDialog['imdn'];
}

const timeOf = (expires: LocationPayload['expires']): number => new Date(expires ?? Number.NaN).getTime();

/** What becomes of a message about a place, once it is stored and everybody knows whose it is. */
export const receivingPositions = operations({
  /** From a peer. */
  handleLocationPayload(peer: string, payload: LocationPayload, { imdn = null, isLive = true }: Arrival = {}): void {
    const session = payload.messageId;
    if (!session) return;
    switch (payload.action) {
      case 'location':
        return followPeer(this, peer, session, payload, isLive);
      case 'location_request':
        return void this._noteIncomingLocationRequest(peer, payload, imdn);
      case 'meeting_request':
        this._noteIncomingMeetingRequest(peer, payload);
        return this._presentMeetingRequestForUri(peer);
      case 'meeting_accept':
        return void this._requestAccepted(session, peer, payload.timestamp ?? null);
      case 'meeting_reject':
        return void this._requestDeclined(session, peer, payload.timestamp ?? null);
      case 'meeting_end':
        return void this._peerEndedMeeting(session, peer, payload);
      default:
    }
  },

  /** From the user, by this device or another one. */
  _followOwnPosition(peer: string, payload: LocationPayload, isLive = true): void {
    const { accountId } = this.state;
    const session = payload.messageId;
    if (!session) return;
    const record = { ...payload, author: accountId };
    if (payload.meeting_request) this._noteOutgoingMeetingRequest(session, timeOf(payload.expires), peer);
    if ((payload.role ?? payload.meeting_request) && isLive)
      this._locationEngine.meetings.note(session, peer, payload, true);
    if (payload.role !== 'invited') this._injectLocationBubble(peer, record, session);
    this.updateLocationFromRemote(peer, session, record);
  },
});

function followPeer(root: Nuvra, peer: string, session: string, payload: LocationPayload, isLive: boolean): void {
  const engine = root._locationEngine;
  const isMeeting = Boolean(payload.role ?? payload.meeting_request);
  if (!isMeeting && !payload.one_shot && !payload.isUpdate) engine.incoming.add(session, peer, timeOf(payload.expires));
  if (payload.meeting_request) root._noteIncomingMeetingRequest(peer, payload);
  // The acceptance itself may be lost, or late.
  if (payload.role === 'invited') void root._requestAccepted(session, peer, payload.timestamp ?? null);
  if (isMeeting && isLive) engine.meetings.note(session, peer, payload, false);
  if (!isMeeting || payload.meeting_request) root._injectLocationBubble(peer, payload, session);
  root.updateLocationFromRemote(peer, session, payload);
}
