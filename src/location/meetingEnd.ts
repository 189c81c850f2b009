import { operations } from '../core/operations';
import { postIosLocalNotification } from '../foundation/iosNotification';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { clockTime } from './clockTime';
import { givesWayTo } from './meetingRules';
import { shortId } from './Meetings';
import type { LocationPayload, MeetOutcome } from './payload';

const outcomes: Record<string, MeetOutcome> = {
  proximity: 'succeeded',
  expired: 'expired',
  declined: 'cancelled',
  cancelled: 'cancelled',
  deleted: 'cancelled',
  'requester-deleted': 'cancelled',
};
const verbs: Record<MeetOutcome, string | null> = {
  succeeded: null,
  expired: 'expired',
  cancelled: 'cancelled',
  ended: 'ended',
};

const news = {
  near: { event: 'meeting_proximity_near', text: 'You are close to each other' },
  met: { event: 'meeting_proximity_met', text: 'Look around you to find me!' },
};

interface EndOptions {
  at?: LocationPayload['timestamp'] | null;
  /** What the chat says; null for nothing. */
  line?: string | null;
}

export const meetingEnds = operations({
  /** Every end of a meeting comes by here. The first one counts: later ones change nothing, and stop no other share. */
  async _wipeMeetingSession(
    id: string,
    uri: string,
    reason: string,
    { at = null, line }: EndOptions = {},
  ): Promise<void> {
    const engine = this._locationEngine;
    const { handshakes, meetings, pendingMeetingRequests, shares } = engine;
    if (handshakes.endedMeetingSessionIds.has(id)) return;
    const outcome = outcomes[reason] ?? 'ended';
    timestampedLog('[location] [meet] ended:', shortId(id), reason);
    handshakes.endedMeetingSessionIds.add(id);
    handshakes.handledMeetingRequestIds.add(id);
    if (outcome === 'succeeded' && handshakes.myOutgoingMeetingRequestIds.has(id)) handshakes.metPeerUris.add(uri);
    handshakes.save();
    meetings.forget(id);
    const own = shares.all().find(({ meetingSessionId }) => meetingSessionId === id);
    if (own) engine._stopEntry(own, 'expired', { silent: true });
    if (pendingMeetingRequests.get(uri)?.requestId === id) pendingMeetingRequests.delete(uri);
    if (this.state.meetingRequestModal.requestId === id) this._closeMeetingRequestModal();
    if (outcome === 'succeeded') this._tellMeetingNews(uri, 'met');
    const verb = verbs[outcome];
    const text = line === undefined && verb ? `Meet-up ${verb} at ${clockTime(at)}` : line;
    if (text) await this._saveMeetingNote(uri, id, 'end', text, at);
    const isOwn = handshakes.myOutgoingMeetingRequestIds.has(id);
    await this._endLocationTrack({ uri, session: id, reason, endedAt: at, isOwn, outcome });
  },

  async _peerEndedMeeting(id: string, uri: string, { reason, timestamp = new Date() }: LocationPayload): Promise<void> {
    const name = this.lookupContact(uri)?.name || uri;
    const verb = reason === 'expired' ? 'expired' : 'ended';
    // The user's own request stays in its place.
    const isReplaced = this._locationEngine._openRequestsTo(uri).some((own) => givesWayTo(id, own));
    const isQuiet = isReplaced || reason === 'proximity';
    const line = isQuiet ? null : `📍 Meet-up with ${name} ${verb} at ${clockTime(timestamp)}`;
    await this._wipeMeetingSession(id, uri, reason ?? 'peer-stopped', { at: timestamp, line });
  },

  /** Also when the app is in front: people on their way don't look at it. */
  _tellMeetingNews(uri: string, what: keyof typeof news): void {
    const { event, text } = news[what];
    const title = this.lookupContact(uri)?.name || uri;
    const data = { from_uri: uri, event };
    if (phone.device.os === 'ios') postIosLocalNotification(`${event}-${uri}-${Date.now()}`, title, text, data);
    else void this.displayAndroidMessageNotification({ title, body: text, subtitle: 'Until we meet', data });
  },
});
