import { operations } from '../core/operations';
import { LOCATION } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { clockTime } from './clockTime';
import { locationMessage } from './locationMessage';
import { shortId } from './Meetings';
import type { ShownRequest } from './meetingRequests';
import type { LocationPayload } from './payload';
import { isPolicyAcknowledged } from './requestDialogs';
import { closedLocationRequest, type LocationRequestDialog } from './state';

const VALID_MS = 24 * 60 * 60 * 1000;
const ANSWER_WITHIN_MS = 45_000;

type Notice = LocationRequestDialog['imdn'];

/** Waits for an answer of the user. */
export interface PendingLocationRequest extends ShownRequest {
  expiresAt: number;
  imdn: Notice;
}

export interface LocationAnswer {
  kind?: 'once' | 'fixed';
  durationMs?: number;
  periodLabel?: string;
}

/** "Where are you?", and the answers. */
export const locationRequests = operations({
  async sendLocationRequest(uri: string): Promise<void> {
    if (!uri) return;
    const id = phone.crypto.uuid();
    const expires = new Date(Date.now() + VALID_MS).toISOString();
    timestampedLog('[request] asking', uri, 'for their place', shortId(id));
    void this.sendMessage(uri, locationMessage(id, { action: 'location_request', messageId: id, expires }), LOCATION);
    await this.saveSystemMessage(uri, `📍 Location requested at ${clockTime()}`, 'outgoing');
  },

  /** Only who has the user's key may ask: a stranger's question is not even shown. */
  async _noteIncomingLocationRequest(uri: string, payload: LocationPayload, imdn: Notice = null): Promise<void> {
    const session = this._session;
    const { handshakes, pendingLocationRequests } = this._locationEngine;
    const { handledLocationRequestIds } = handshakes;
    const id = payload.messageId;
    const expiresAt = new Date(payload.expires ?? Number.NaN).getTime();
    if (!id || !(await this.waitForContactsLoaded()) || !session.lasts) return;
    if (handledLocationRequestIds.has(id)) return;
    if (!(expiresAt > Date.now()) || !this._locationRequestSenderIsKnown(uri)) {
      timestampedLog('[location] request ignored ←', uri, shortId(id));
      handledLocationRequestIds.add(id);
      handshakes.save();
      return;
    }
    timestampedLog('[location] request received ←', uri, shortId(id));
    pendingLocationRequests.set(uri, { requestId: id, expiresAt, fromUri: uri, imdn });
    if (this._isOpenChat(uri)) this._presentLocationRequestModalForUri(uri);
  },

  _locationRequestSenderIsKnown(uri: string): boolean {
    return Boolean(this.lookupContact(uri)?.publicKey?.trim());
  },

  _presentLocationRequestModalForUri(uri: string): void {
    const engine = this._locationEngine;
    const { handshakes, pendingLocationRequests } = engine;
    const pending = pendingLocationRequests.get(uri);
    if (!pending || this.isBlockedUri(uri)) return;
    const { expiresAt, requestId } = pending;
    if (handshakes.handledLocationRequestIds.has(requestId) || expiresAt <= Date.now()) {
      pendingLocationRequests.delete(uri);
      return;
    }
    if (!this._mayAsk(`location ${uri}`, () => this._presentLocationRequestModalForUri(uri))) return;
    pendingLocationRequests.delete(uri);
    handshakes.handledLocationRequestIds.add(requestId);
    handshakes.save();
    this.setState({
      locationRequestModal: {
        ...pending,
        show: true,
        policyAcknowledged: isPolicyAcknowledged(),
        permissionLevel: null,
        plainShareLive: engine.isPlainShareLiveForUri(uri),
      },
    });
    const isShown = (): boolean => this.state.locationRequestModal.requestId === requestId;
    void engine.getLocationPermissionStatus().then((permissionLevel) => {
      if (isShown()) this.setState({ locationRequestModal: { ...this.state.locationRequestModal, permissionLevel } });
    });
    engine.owned.after(ANSWER_WITHIN_MS, () => {
      if (!isShown()) return;
      const text = `Location request by ${this.lookupContact(uri)?.name || uri} at ${clockTime(pending.imdn?.timestamp)}`;
      void this.saveSystemMessage(uri, text, 'incoming', { id: `${requestId}:request` });
      void this._incrementUnreadForRequest(uri, requestId);
      this._closeLocationRequestModal();
    });
  },

  _closeLocationRequestModal(): void {
    this.setState({ locationRequestModal: closedLocationRequest });
    this._askNext();
  },

  /** Who has asked may want to know that it was seen. */
  _sendLocationRequestDisplayed({ fromUri, requestId }: ShownRequest): void {
    const { imdn, requestId: shown } = this.state.locationRequestModal;
    if (!imdn?.wantsDisplay || shown !== requestId) return;
    const { id, timestamp } = imdn;
    void this.sendDispositionNotification({ id, timestamp, sender: { uri: fromUri }, contentType: LOCATION });
  },

  async _acceptLocationRequest(request: ShownRequest, choice: LocationAnswer): Promise<void> {
    const { fromUri: uri, requestId } = request;
    const { durationMs = 0, kind = 'once', periodLabel = 'now' } = choice;
    const engine = this._locationEngine;
    const { expiresAt, requestId: shown } = this.state.locationRequestModal;
    this._sendLocationRequestDisplayed(request);
    if (shown === requestId && expiresAt !== null && expiresAt <= Date.now()) return;
    timestampedLog('[location] request answered ←', uri, periodLabel);
    // Who sees the user already gets one more position at once.
    if (kind === 'fixed' && durationMs > 0 && !engine.isPlainShareLiveForUri(uri))
      await engine.startLocationSharing(uri, durationMs, periodLabel, { answersRequestId: requestId });
    else await engine.shareLocationOnce(uri, { inReplyTo: requestId });
  },

  /** Whoever asked hears only that it was seen. */
  _declineLocationRequest(request: ShownRequest): void {
    this._restAfterRefusal();
    this._sendLocationRequestDisplayed(request);
  },

  /** Another device of the user has answered. */
  _noteSiblingAnsweredLocationRequest(requestId: string, uri: string): void {
    const { handshakes, pendingLocationRequests, shares, _stopEntry } = this._locationEngine;
    const own = shares.all().find(({ answersRequestId, isAgreed }) => answersRequestId === requestId && !isAgreed);
    if (own) _stopEntry(own, 'peer-stopped');
    handshakes.handledLocationRequestIds.add(requestId);
    handshakes.save();
    if (pendingLocationRequests.get(uri)?.requestId === requestId) pendingLocationRequests.delete(uri);
    if (this.state.locationRequestModal.requestId === requestId) this._closeLocationRequestModal();
  },

  async _incrementUnreadForRequest(uri: string, requestId: string): Promise<void> {
    await this._changeAsker(uri, 'requestTimeout', ({ unread }) => ({ unread: [...new Set([...unread, requestId])] }));
  },
});
