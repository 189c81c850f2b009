import { operations } from '../core/operations';
import type { Call } from '../nuvrartc/types';

export const incomingCalls = operations({
  /** A call has arrived over the connection: the phone rings, unless the user has decided already. */
  incomingCallFromWebSocket(call: Call, media: { audio: boolean; video: boolean }): void {
    if (this.unmounted) return;
    this._reviveCall(call.id);
    this.callKeeper?.addWebsocketCall(call);
    this.goToReadyNowAndCancelTimer();
    call.mediaTypes = media;
    this._followCall(call);
    this.setState({ incomingCall: call, showCallMeMaybeModal: false });
    // Whom the user is about to call must stay the same.
    if (!this.callOnScreen) this.setState({ targetUri: call.remoteIdentity.uri });
    this.callKeeper?.incomingCallFromWebSocket(call);
  },
});
