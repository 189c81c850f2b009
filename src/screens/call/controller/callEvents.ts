import { timestampedLog } from '../../../foundation/log';
import type { Call as RtcCall, CallState, CallStateData, Header } from '../../../nuvrartc/types';
import type { CallProps } from './CallProps';
import { controllerOperations } from './controllerOperations';
import { hasVideo } from './controllerState';
import { negotiatedCodecs } from './negotiatedCodecs';
import { findRemoteUserAgent } from './remoteUserAgent';

/** What the call tells, and what the root hands on. */
export const callEvents = controllerOperations({
  _followProperties(before: CallProps): void {
    const { call, localMedia, reconnectingCall, skipCountdown } = this.props;
    if (call && call !== this.call) this._takeCall(call);
    if (localMedia && !before.localMedia) {
      this.setState({ audioOnly: !hasVideo(localMedia) });
      this._muteCameraForIncomingPrompt();
      this.mediaPlaying(localMedia);
    }
    if ((reconnectingCall || skipCountdown) && !this.state.userStartedCall) this.setState({ userStartedCall: true });
    this._placeWhenReady();
  },

  /** The call that this controller has placed, or one that the server offers once more. */
  _takeCall(call: RtcCall): void {
    if (call === this.call) return;
    this.call = call;
    this.setState({ callState: call.state, userStartedCall: true });
    this._attach(call);
    this.mediaPlaying();
  },

  _attach(call: RtcCall): void {
    this._detach?.();
    call.on('stateChanged', this.callStateChanged);
    call.on('mediaUpdated', this.onMediaUpdated);
    call.on('updateRequest', this.onUpdateRequest);
    call.on('updateFailed', this.onUpdateFailed);
    this._detach = () => {
      call.off('stateChanged', this.callStateChanged);
      call.off('mediaUpdated', this.onMediaUpdated);
      call.off('updateRequest', this.onUpdateRequest);
      call.off('updateFailed', this.onUpdateFailed);
    };
    this._extractRemoteUserAgent(call);
  },

  callStateChanged(_old: CallState | null, callState: CallState, { headers }: CallStateData): void {
    const { call } = this;
    if (!call) return;
    this.setState({ callState });
    if (callState === 'accepted') this._answered(call, headers ?? []);
    if (callState === 'established') this._established(call);
    if (callState === 'terminated') this._ended();
  },

  _answered(call: RtcCall, headers: Header[]): void {
    if (headers.length > 0) call._acceptedHeaders = headers;
    this._extractRemoteUserAgent(call);
    if (hasVideo(this.props.localMedia)) this.setState({ audioOnly: false });
  },

  _established(call: RtcCall): void {
    this._recordNegotiatedCodecs(call);
    this._extractRemoteUserAgent(call);
    this._dropUnansweredVideo(call);
  },

  /** The user shows the screen: that begins with the picture, whatever else was on the screen or asked. */
  _showVideoForShare(): void {
    this.onIncomingCameraAudioOnly(); // an open question about the camera is answered by this
    this.setState({ forceAudioView: false });
  },

  /** A camera that opens from now on closes at once. */
  _ended(): void {
    this._cameraFor = null;
    this.onCancelUpgrade();
  },

  /** Nobody wants to be seen by somebody who has answered without a picture. */
  _dropUnansweredVideo(call: RtcCall): void {
    const [remote] = call.getRemoteStreams();
    const [direction] = call.remoteMediaDirections.video;
    const answersWithPicture = (!remote || hasVideo(remote)) && direction !== 'recvonly' && direction !== 'inactive';
    if (answersWithPicture || this.state.audioOnly) return;
    if (hasVideo(this.props.localMedia)) call.getLocalStreams()[0]?.getVideoTracks()[0]?.stop();
    this.setState({ audioOnly: true });
  },

  onMediaUpdated(media?: { hasLocalVideo: boolean; hasRemoteVideo: boolean }): void {
    const { call } = this;
    if (!call) return;
    this._recordNegotiatedCodecs(call);
    this._cancelUpgradePromptTimer();
    const audioOnly = !media?.hasLocalVideo && !media?.hasRemoteVideo;
    this.setState(({ forceAudioView }) => ({ audioOnly, forceAudioView: forceAudioView && !audioOnly }));
    if (!audioOnly) this.props.reapplyVideoEncoderParams(call);
  },

  onUpdateFailed(error: Error): void {
    timestampedLog('[call] the change of sound and picture failed:', error);
  },

  _extractRemoteUserAgent(call: RtcCall): void {
    const isOutgoing = call.direction === 'outgoing';
    const answer = call._answerSdp ?? call._pc?.remoteDescription?.sdp;
    const remoteUserAgent = findRemoteUserAgent({
      headers: isOutgoing ? call._acceptedHeaders : call.headers,
      descriptions: isOutgoing ? [answer, call._incomingSdp] : [call._incomingSdp, answer],
    });
    if (!remoteUserAgent) return;
    call._cdrRemoteUserAgent = remoteUserAgent;
    this.setState({ remoteUserAgent });
  },

  _recordNegotiatedCodecs(call: RtcCall): void {
    const descriptions = [call._pc?.remoteDescription, call._pc?.localDescription];
    const answer = descriptions.find((description) => description?.type === 'answer');
    if (answer) call._cdrCodecs = { ...call._cdrCodecs, ...negotiatedCodecs(answer.sdp) };
  },
});
