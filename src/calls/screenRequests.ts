import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { SCREEN_SHARING } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import type { Call } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { expiryOf } from './requestExpiry';
import { noScreenRequest } from './state';

/** The other side of a call asks to see this phone's screen. */
export const screenRequests = operations({
  _noteIncomingScreenShareRequest(fromUri: string, call: Call, body: Record<string, unknown>): void {
    const { id: requestId, expires } = body;
    if (typeof requestId !== 'string' || !requestId || this.handledScreenShareRequestIds.has(requestId)) return;
    this.handledScreenShareRequestIds.add(requestId);
    const expiresAt = expiryOf(expires);
    if (expiresAt === null || expiresAt <= Date.now()) return;
    if (call._nuvraScreenShare) return answer(call, 'request_accept', requestId);
    const seconds = Math.round((expiresAt - Date.now()) / 1000);
    timestampedLog(
      '[screen-request] RECEIVED <-',
      fromUri,
      '-- request',
      requestId.slice(0, 8),
      `expires in ${seconds}s`,
    );
    this._closeScreenShareRequestModal();
    this.setState({ screenShareRequestModal: { show: true, fromUri, requestId, expiresAt, callId: call.id } });
    // Who has asked knows by then that nobody answers.
    this._forgetScreenShareRequest = this._session.after(expiresAt - Date.now(), this._closeScreenShareRequestModal);
  },

  _closeScreenShareRequestModal(): void {
    this._forgetScreenShareRequest?.();
    this._forgetScreenShareRequest = null;
    this.setState({ screenShareRequestModal: noScreenRequest });
  },

  /** The call's screen starts what was promised, wherever the user is now. */
  _acceptScreenShareRequest(): void {
    const { call, expiresAt, fromUri, requestId } = openRequest(this);
    if (!fromUri || !requestId) return;
    if (expiresAt !== null && expiresAt <= Date.now())
      return console.log('[screen-request] accept: already expired, ignoring id=', requestId);
    if (!call) return console.log('[screen-request] accept: no active call with', fromUri, '-- cannot start a share');
    timestampedLog(
      '[screen-request] ACCEPTED <-',
      fromUri,
      '-- request',
      requestId.slice(0, 8),
      '-- starting screen share',
    );
    answer(call, 'request_accept', requestId);
    call._nuvraPendingScreenShareStart = requestId;
    this._callOfTwo?.pictures.lookAtPicture();
    phone.events.emit('nuvraScreenShareRequested', { callId: call.id, requestId });
    if (this.currentRoute !== '/call') this.goBackToCall();
  },

  _declineScreenShareRequest(): void {
    const { call, fromUri, requestId } = openRequest(this);
    if (!fromUri || !requestId) return;
    timestampedLog('[screen-request] REJECTED <-', fromUri, '-- request', requestId.slice(0, 8));
    if (call) answer(call, 'request_reject', requestId);
  },
});

function openRequest(root: Nuvra): Nuvra['state']['screenShareRequestModal'] & { call: Call | null } {
  const request = root.state.screenShareRequestModal;
  return { ...request, call: request.fromUri ? root._findActiveCallForUri(request.fromUri) : null };
}

function answer(call: Call, action: 'request_accept' | 'request_reject', id: string): void {
  try {
    call.sendMessage(JSON.stringify({ action, id }), SCREEN_SHARING, {}, (error) => {
      if (error) console.log('[screen-request]', action, 'send failed:', error);
    });
  } catch (error) {
    console.log('[screen-request]', action, 'send threw:', error);
  }
}
