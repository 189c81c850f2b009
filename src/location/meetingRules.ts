import { timestampedLog } from '../foundation/log';
import type { Coordinates } from '../foundation/mapLinks';
import { shortId, type MeetingEvents } from './Meetings';
import { isHeardOf } from './ownShares';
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
      destinationKnown: this._meetingPlaceKnown,
    };
  },

  /** To the user's own share, and to a dialog that still asks. */
  _meetingPlaceKnown(id: string, destination: Coordinates): void {
    this.setMeetingDestination(id, destination);
    this.host.setState(({ meetingRequestModal }) =>
      meetingRequestModal.requestId === id ? { meetingRequestModal: { ...meetingRequestModal, destination } } : null,
    );
  },

  /** The user begins another meeting with the same contact. */
  async _endPriorMeetsForUri(uri: string, id: string): Promise<void> {
    const own = this.shares.with(uri).flatMap(({ meetingSessionId }) => meetingSessionId ?? []);
    const prior = new Set([...own, ...this.meetings.with(uri)]);
    for (const session of prior) {
      if (session === id || !this._isUnderway(session)) continue;
      timestampedLog('[location] [meet] a new meeting takes the place of', shortId(session), 'with', uri);
      await this._replaceMeeting(session, uri);
    }
  },

  async _replaceMeeting(id: string, uri: string): Promise<void> {
    const own = this.shares.all().find(({ meetingSessionId }) => meetingSessionId === id);
    if (!own || isHeardOf(own)) this.sendMeetingEndSignal(uri, id, 'replaced');
    await this.host._wipeMeetingSession(id, uri, 'replaced');
  },

  /**
   * Both have asked at the same time: the request with the smaller id stays, and only one of the two is asked. Whoever runs
   * the greater one ends it.
   */
  _giveWayTo(id: string, uri: string): void {
    const { handledAcceptanceIds } = this.handshakes;
    for (const { isAgreed, kind, meetingSessionId: own } of this.shares.with(uri)) {
      if (kind !== 'meetingRequest' || !isAgreed || !own || own < id || handledAcceptanceIds.has(own)) continue;
      timestampedLog('[location] [meet]', shortId(own), 'gives way to', shortId(id), 'of', uri);
      void this._replaceMeeting(own, uri);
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
