import { timestampedLog } from '../foundation/log';
import type { Coordinates } from '../foundation/mapLinks';
import { shortId, type MeetingEvents } from './Meetings';
import { isHeardOf } from './ownShares';
import { sharing } from './sharing';

/**
 * When both ask each other to meet, the request with the smaller id stays: both phones decide alike, and only one of the two
 * people has to answer.
 */
export const givesWayTo = (request: string, other: string): boolean => other < request;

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

  /** `line`: null when the chat need not say that it ended. */
  async _replaceMeeting(id: string, uri: string, options: { line?: null } = {}): Promise<void> {
    const own = this.shares.all().find(({ meetingSessionId }) => meetingSessionId === id);
    if (!own || isHeardOf(own)) this.sendMeetingEndSignal(uri, id, 'replaced');
    await this.host._wipeMeetingSession(id, uri, 'replaced', options);
  },

  /** What the user has asked the contact, who has not answered yet. */
  _openRequestsTo(uri: string): string[] {
    const { handledAcceptanceIds } = this.handshakes;
    const requests = this.shares.with(uri).filter(({ isAgreed, kind }) => isAgreed && kind === 'meetingRequest');
    return requests.flatMap(({ meetingSessionId: id }) => (id && !handledAcceptanceIds.has(id) ? id : []));
  },

  /** What the user is asked by the contact, or will be as soon as the chat opens. */
  _openRequestFrom(uri: string): string | null {
    const { fromUri, requestId } = this.host.state.meetingRequestModal;
    return fromUri === uri ? requestId : (this.pendingMeetingRequests.get(uri)?.requestId ?? null);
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
