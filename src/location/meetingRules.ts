import { timestampedLog } from '../foundation/log';
import { shortId, type MeetingEvents } from './Meetings';
import { sharing } from './sharing';

/** What the engine does about meetings, and what others ask about them. */
export const meetingRules = sharing({
  _meetingEvents(): MeetingEvents {
    return {
      proximityMeters: () => this.proximityMeters,
      close: (uri) => this.host._tellMeetingNews(uri, 'near'),
      met: (id, uri) => {
        this.sendMeetingEndSignal(uri, id, 'proximity');
        void this.host._wipeMeetingSession(id, uri, 'proximity');
      },
      expired: (id, uri) => void this.host._wipeMeetingSession(id, uri, 'expired'),
      destinationKnown: this.setMeetingDestination,
    };
  },

  /** The user begins another meeting with the same contact. */
  async _endPriorMeetsForUri(uri: string, id: string): Promise<void> {
    const own = this.shares.find(uri, true)?.meetingSessionId;
    const prior = new Set([...(own ? [own] : []), ...this.meetings.with(uri)]);
    for (const session of prior) {
      if (session === id || !this._isUnderway(session)) continue;
      timestampedLog('[location] [meet] a new meeting takes the place of', shortId(session), 'with', uri);
      this.sendMeetingEndSignal(uri, session, 'replaced');
      await this.host._wipeMeetingSession(session, uri, 'replaced');
    }
  },

  /** Not what the contact has only asked for. */
  _isUnderway(session: string): boolean {
    const { acceptedMeetingRequestIds, endedMeetingSessionIds, myOutgoingMeetingRequestIds } = this.handshakes;
    const isOurs = acceptedMeetingRequestIds.has(session) || myOutgoingMeetingRequestIds.has(session);
    return isOurs && !endedMeetingSessionIds.has(session);
  },

  isMeetingRequestAcceptable(requestId: string, expiresAt: number | null): boolean {
    const { acceptedMeetingRequestIds, endedMeetingSessionIds } = this.handshakes;
    if (!requestId || acceptedMeetingRequestIds.has(requestId) || endedMeetingSessionIds.has(requestId)) return false;
    return expiresAt === null || expiresAt > Date.now();
  },

  isMeetingSessionAccepted(session: string | null): boolean {
    const { acceptedMeetingRequestIds, handledAcceptanceIds } = this.handshakes;
    return session !== null && (acceptedMeetingRequestIds.has(session) || handledAcceptanceIds.has(session));
  },

  /** Whether the user, or time, has answered the request already. */
  isRequestHandled(id: string): boolean {
    const { handledLocationRequestIds, handledMeetingRequestIds } = this.handshakes;
    return handledLocationRequestIds.has(id) || handledMeetingRequestIds.has(id);
  },

  _incomingChanged(): void {
    this.host.setState({ incomingLocationShareUris: this.incoming.byUri() });
  },
});
