import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isCallRoute } from '../core/routes';
import { locationDisclaimer } from '../core/ui/disclaimers';
import { LOCATION } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import type { Coordinates } from '../foundation/mapLinks';
import { phone } from '../platform/phone';
import { getCurrentCoordinates } from './fixes';
import { jsonObject } from './locationEnvelope';
import type { PendingMeetingRequest, ShownRequest } from './meetingRequests';
import type { LocationAction, LocationPayload } from './payload';
import { isSufficient, readLocationPermission } from './permission';
import { closedMeetingRequest } from './state';

/** iOS asks by itself. */
export const isPolicyAcknowledged = (): boolean =>
  phone.device.os !== 'android' || locationDisclaimer.readAcknowledged();

/** Whoever asks again and again must not keep the user from blocking them. */
const REST_MS = 10_000;

/** Nothing is asked yet. The screen of a call would cover the question until its time is over. */
const isFree = ({ _locationEngine, currentRoute, state }: Nuvra): boolean =>
  !_locationEngine.areDialogsResting &&
  !isCallRoute(currentRoute) &&
  !state.locationRequestModal.show &&
  !state.meetingRequestModal.show;

/** Somebody asks the user to meet, or for their place. One dialog at a time: nobody answers what they have not read. */
export const requestDialogs = operations({
  /** Answers whether the way is free. Else `present` runs when the open dialog has been answered. */
  _mayAsk(key: string, present: () => void): boolean {
    if (isFree(this)) return true;
    this._locationEngine.waitingDialogs.set(key, present);
    return false;
  },

  _askNext(): void {
    const { owned, waitingDialogs } = this._locationEngine;
    owned.after(0, () => {
      for (const [key, present] of waitingDialogs) {
        if (!isFree(this)) return;
        waitingDialogs.delete(key);
        present();
      }
    });
  },

  _restAfterRefusal(): void {
    const engine = this._locationEngine;
    engine.areDialogsResting = true;
    engine.owned.after(REST_MS, () => {
      engine.areDialogsResting = false;
      this._askNext();
    });
  },

  /** For the request that waits, as long as there is something to answer. */
  _presentMeetingRequestForUri(uri: string): void {
    const { handshakes, pendingMeetingRequests } = this._locationEngine;
    const { acceptedMeetingRequestIds, endedMeetingSessionIds, handledMeetingRequestIds } = handshakes;
    const pending = pendingMeetingRequests.get(uri);
    if (!pending || this.isBlockedUri(uri)) return;
    const { expiresAt, requestId } = pending;
    const answered = [acceptedMeetingRequestIds, endedMeetingSessionIds, handledMeetingRequestIds];
    if (answered.some((ids) => ids.has(requestId))) {
      pendingMeetingRequests.delete(uri);
      return;
    }
    if (!this._mayAsk(`meeting ${uri}`, () => this._presentMeetingRequestForUri(uri))) return;
    const request = this._findLatestActionableInvitation(uri) ?? (expiresAt > Date.now() ? pending : null);
    handledMeetingRequestIds.add(requestId);
    if (request) handledMeetingRequestIds.add(request.requestId);
    handshakes.save();
    pendingMeetingRequests.delete(uri);
    if (request) this._openMeetingRequest(request);
  },

  /** In the open chat. */
  _findLatestActionableInvitation(uri: string): PendingMeetingRequest | null {
    const newest = this._messagesFor(uri).find(
      ({ contentType, direction, metadata }) =>
        contentType === LOCATION && direction === 'incoming' && metadata['meeting_request'] === true,
    );
    const expiresAt = new Date(String(newest?.metadata['expires'])).getTime();
    if (!newest || !(expiresAt > Date.now())) return null;
    const isOpen = this._locationEngine.isMeetingRequestAcceptable(newest._id, expiresAt);
    return isOpen ? { requestId: newest._id, expiresAt, fromUri: uri } : null;
  },

  _openMeetingRequest({ expiresAt, fromUri, requestId }: ShownRequest & { expiresAt: number | null }): void {
    const { meetings } = this._locationEngine;
    const destination = this._shownMessage(requestId)?.metadata['destination'] as Coordinates | undefined;
    meetings.expect(requestId, fromUri, expiresAt, destination);
    this.setState(({ shareDialog }) => ({
      meetingRequestModal: {
        show: true,
        fromUri,
        requestId,
        expiresAt,
        policyAcknowledged: isPolicyAcknowledged(),
        destination: meetings.find(requestId)?.destination ?? null,
        disclaimerSuppressed: shareDialog.disclaimerSuppressed,
        userLocation: null,
      },
    }));
    void previewOwnPlace(this, requestId);
  },

  /** From a bubble: opens the dialog once more. */
  async _promptMeetingRequest(request: ShownRequest & { expiresAt: number | null }): Promise<void> {
    const { fromUri, requestId } = request;
    const { handshakes, isMeetingRequestAcceptable } = this._locationEngine;
    if (!fromUri || !isMeetingRequestAcceptable(requestId, request.expiresAt)) return;
    handshakes.handledMeetingRequestIds.add(requestId); // it may still wait for its turn
    handshakes.save();
    this._openMeetingRequest(request);
  },

  _closeMeetingRequestModal(): void {
    this.setState({ meetingRequestModal: closedMeetingRequest });
    this._askNext();
  },

  /** The notice may be here before the invitation itself. */
  _registerMeetingRequestFromPush(sender: string, content: unknown): void {
    const { action, expires, messageId, sessionId } = jsonObject(content) ?? {};
    const id = sessionId ?? messageId;
    if (action !== ('meeting_request' satisfies LocationAction) || typeof id !== 'string' || this._isOwnAddress(sender))
      return;
    const payload = { action, messageId: id, expires, meeting_request: true } as LocationPayload;
    this._noteIncomingMeetingRequest(sender, payload);
    this._presentMeetingRequestForUri(sender);
  },

  _navigateToChatForMeetingTap(uri: string): void {
    if (!uri) return;
    this._armChatOpenSpinner(uri);
    this._openChatAtOnce(uri);
  },
});

/** Nobody has agreed to anything by being asked: only who has before sees where they are. */
async function previewOwnPlace(root: Nuvra, requestId: string): Promise<void> {
  if (!isPolicyAcknowledged() || !isSufficient(await readLocationPermission())) return;
  try {
    const { latitude, longitude } = await getCurrentCoordinates();
    root.setState(({ meetingRequestModal }) =>
      meetingRequestModal.requestId === requestId
        ? { meetingRequestModal: { ...meetingRequestModal, userLocation: { latitude, longitude } } }
        : null,
    );
  } catch (error) {
    timestampedLog('[meeting] no position for the map:', (error as Error).message);
  }
}
