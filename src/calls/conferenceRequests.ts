import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { METADATA } from '../foundation/contentTypes';
import { metadataMessage } from '../foundation/metadataMessage';
import { timestampedLog } from '../foundation/log';
import type { MetadataRecord } from '../messaging/metadataRecords';
import type { Call } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { asIn, isTwoPersonCall } from './callKinds';
import { expiryOf } from './requestExpiry';
import { noConferenceRequest } from './state';

type Media = 'audio' | 'video';

/** This phone has asked the other side of its call to go on in a room. */
export interface AskedForRoom {
  requestId: string;
  room: string;
  media: Media;
  call: Call;
  forget(): void;
}

/** Whoever accepts also hangs up: both arrive within a moment, in any order. */
const ACCEPTANCE_MAY_FOLLOW_MS = 10_000;

/** The two sides of a call agree to go on in a room, where others can join them. */
export const conferenceRequests = operations({
  /** Also hears what the user's other devices send: only a request from this phone's own call is kept. */
  _noteOutgoingConferenceRequest(peerUri: string, record: MetadataRecord): void {
    const { in_reply_to, messageId: requestId, room } = record;
    const call = callWith(this, peerUri);
    if (in_reply_to || !requestId || typeof room !== 'string' || record['call_id'] !== call?._callId || !call) return;
    const left = (expiryOf(record['expires']) ?? 0) - Date.now();
    if (left <= 0) return;
    this.pendingOutgoingConferenceRequests.get(peerUri)?.forget();
    const forget = (): void => {
      stopWaiting();
      call.off('stateChanged', ended);
      if (this.pendingOutgoingConferenceRequests.get(peerUri)?.requestId === requestId)
        this.pendingOutgoingConferenceRequests.delete(peerUri);
    };
    const ended: Parameters<typeof call.on<'stateChanged'>>[1] = (_before, state) => {
      if (state === 'terminated') this._session.after(ACCEPTANCE_MAY_FOLLOW_MS, forget);
    };
    const stopWaiting = this._session.after(left, forget);
    call.on('stateChanged', ended);
    const request = { requestId, room, media: mediaOf(record), call, forget };
    this.pendingOutgoingConferenceRequests.set(peerUri, request);
    timestampedLog('[conference-request] SENT →', peerUri, '— request', requestId.slice(0, 8), 'room=', room);
  },

  /** Whoever hangs up wants to go nowhere with the other side any more. */
  _withdrawConferenceRequest(callUUID: string | null): void {
    for (const request of Array.from(this.pendingOutgoingConferenceRequests.values()))
      if (request.call.id === callUUID) request.forget();
  },

  /** Only the other side of this phone's call may ask. */
  _noteIncomingConferenceRequest(fromUri: string, record: MetadataRecord): void {
    const { messageId: requestId, room } = record;
    if (!requestId || this.handledConferenceRequestIds.has(requestId)) return;
    this.handledConferenceRequestIds.add(requestId);
    const expiresAt = expiryOf(record['expires']);
    if (expiresAt === null || expiresAt <= Date.now()) return;
    const call = callWith(this, fromUri);
    // Older phones leave the call out.
    if (!call || (record['call_id'] !== undefined && record['call_id'] !== call._callId))
      return console.log('[conference-request] incoming for call_id=', record['call_id'], 'has', call?._callId);
    if (typeof room !== 'string' || !room)
      return console.log('[conference-request] incoming request missing room — ignoring', requestId);
    timestampedLog('[conference-request] RECEIVED ←', fromUri, '— request', requestId.slice(0, 8), 'room=', room);
    this._closeConferenceRequestModal();
    this._conferenceRequestCall = call;
    this.setState({
      conferenceRequestModal: { show: true, fromUri, requestId, expiresAt, room, media: mediaOf(record) },
    });
    this._forgetConferenceRequest = this._session.after(expiresAt - Date.now(), this._closeConferenceRequestModal);
  },

  _closeConferenceRequestModal(): void {
    this._forgetConferenceRequest?.();
    this._forgetConferenceRequest = null;
    this._conferenceRequestCall = null;
    this.setState({ conferenceRequestModal: noConferenceRequest });
  },

  _acceptConferenceRequest(): void {
    const { expiresAt, fromUri, media, requestId, room } = this.state.conferenceRequestModal;
    const call = this._conferenceRequestCall;
    if (!fromUri || !room || !requestId || !call) return;
    if (expiresAt !== null && expiresAt <= Date.now())
      return console.log('[conference-request] accept: already expired, ignoring', requestId);
    if (isElsewhere(this, call))
      return console.log('[conference-request] accept: there is another call by now, ignoring', requestId);
    timestampedLog('[conference-request] ACCEPTED ←', fromUri, '— echoing accept + joining room', room);
    reply(this, fromUri, `${requestId}-accept`, {
      action: 'conference_request',
      messageId: requestId,
      timestamp: new Date(),
      uri: fromUri,
      room,
      expires: expiresAt === null ? null : new Date(expiresAt).toISOString(),
      requester: this.state.accountId,
      in_reply_to: requestId,
      media,
    });
    this._transitionCallToConferenceRoom(room, call, media);
  },

  _declineConferenceRequest(): void {
    const { fromUri, requestId, room } = this.state.conferenceRequestModal;
    if (!fromUri || !requestId) return;
    timestampedLog('[conference-request] REJECTED ←', fromUri, '— request', requestId.slice(0, 8));
    reply(this, fromUri, `${requestId}-reject`, {
      action: 'conference_request_reject',
      messageId: `${requestId}-reject`,
      timestamp: new Date(),
      uri: fromUri,
      room,
      in_reply_to: requestId,
    });
  },

  /** Leads to the room that this phone has asked for, whatever the answer says. */
  _noteAcceptedConferenceRequest(sender: string, { messageId }: MetadataRecord): void {
    const request = this.pendingOutgoingConferenceRequests.get(sender);
    if (!request || request.requestId !== messageId) return;
    request.forget();
    if (isElsewhere(this, request.call)) return;
    const { call, media, requestId, room } = request;
    timestampedLog('[conference-request] PEER ACCEPTED →', sender, '— request', requestId.slice(0, 8), 'joining', room);
    this._transitionCallToConferenceRoom(room, call, media);
  },

  _noteRejectedConferenceRequest(peerUri: string, { in_reply_to: requestId }: MetadataRecord): void {
    if (!requestId) return;
    const request = this.pendingOutgoingConferenceRequests.get(peerUri);
    if (request?.requestId === requestId) request.forget();
    timestampedLog('[conference-request] PEER REJECTED →', peerUri, '— request', requestId.slice(0, 8));
    phone.events.emit('conferenceRequestResolved', { requestId, peerUri, accepted: false });
  },

  /** People enter the room as they are in the call: unheard and unseen, if they want. */
  _transitionCallToConferenceRoom(room: string, call: Call, media: Media): void {
    this.pendingConferenceJoinRoom = room;
    const { cameraOff, muted } = asIn(call);
    this.pendingConferenceJoinMedia = cameraOff ? 'audio' : media;
    this.pendingConferenceJoinMuted = muted;
    this.pendingConferenceSkipCountdown = true;
    this.skipNextHangupTone = call.state !== 'terminated';
    this.hangupCall(call.id, 'accepted_conference_request');
  },
});

const mediaOf = (record: MetadataRecord): Media => (record['media'] === 'video' ? 'video' : 'audio');

function callWith(root: Nuvra, address: string): Call | null {
  const { activeCall: call } = root;
  const isWith = call?.remoteIdentity.uri === address && call.state !== 'terminated';
  return call && isWith && isTwoPersonCall(call) ? call : null;
}

/** The user talks to somebody else by now, or is about to. */
function isElsewhere(root: Nuvra, call: Call): boolean {
  const shown = root.callOnScreen;
  return shown !== null && (shown.kind === 'starting' || shown.call !== call);
}

const reply = (root: Nuvra, address: string, id: string, metadata: object): void =>
  void root.sendMessage(address, metadataMessage(id, metadata), METADATA);
