import { timestampedLog } from '../../../foundation/log';
import { headersFor } from './callHeaders';
import { controllerOperations } from './controllerOperations';
import { dialledTarget } from './dialledTarget';

/** From the user's wish to a call that is on its way. */
export const placing = controllerOperations({
  /** The call has no other side yet. */
  _awaitsPlacing(): boolean {
    return !this._isStartOver && !this.call && this.props.callUUID !== null;
  },

  canConnect(): boolean {
    const { connection, localMedia, registrationState } = this.props;
    const isOnline = connection?.state === 'ready' && registrationState === 'registered';
    return this.state.userStartedCall && isOnline && localMedia !== null;
  },

  /** Asked again whenever something changes. */
  _placeWhenReady(): void {
    if (this._awaitsPlacing() && this.canConnect()) this.start();
  },

  confirmStartCall(): void {
    this.setState({ userStartedCall: true }, this._placeWhenReady);
  },

  start(): void {
    const { account, callUUID, iceServers, localMedia, pstnRules, targetUri } = this.props;
    if (!account || !callUUID || !localMedia) return;
    this._isStartOver = true;
    try {
      const call = account.call(dialledTarget(targetUri, pstnRules), {
        id: callUUID,
        pcConfig: { iceServers },
        localStream: localMedia,
        headers: this._buildOutgoingHeaders('INVITE'),
      });
      this._takeCall(call);
    } catch (error) {
      timestampedLog('[call] the call was not placed:', error);
      this.setState({ failure: 'Cannot start the call' });
      this.hangupCall('connection_failed');
    }
  },

  _buildOutgoingHeaders(kind: 'INVITE' | '200 OK'): ReturnType<typeof headersFor> {
    const { call } = this;
    const { deviceId, pstnRules, targetUri, userAgent } = this.props;
    const peer = call?.remoteIdentity.uri ?? dialledTarget(targetUri, pstnRules);
    return headersFor(kind, {
      deviceId,
      userAgent,
      offersZrtp: this.props.shouldAdvertiseZrtpCapability(peer, call),
    });
  },

  /** The root ends the call wherever it is, and decides where the user goes. */
  hangupCall(reason: string): void {
    this._isStartOver = true;
    this.props.hangupCall(this.call?.id ?? this.props.callUUID, reason);
  },
});
