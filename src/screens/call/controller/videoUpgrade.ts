import { stopStream } from '../../../calls/streams';
import { timestampedLog } from '../../../foundation/log';
import type { Call as RtcCall, MediaDirections } from '../../../nuvrartc/types';
import { phone } from '../../../platform/phone';
import { cameraIn } from '../camera';
import { controllerOperations } from './controllerOperations';
import { offersVideo } from './controllerState';

const ANSWER_WITHIN_MS = 25_000;

/** How an audio call gets its pictures. */
export const videoUpgrade = controllerOperations({
  /** Answers null when the camera doesn't open, or nobody wants its picture any more. */
  async _openCamera(): Promise<MediaStream | null> {
    const question = {};
    this._cameraFor = question;
    try {
      const stream = await phone.webrtc!.getUserMedia(this._buildUpgradeVideoConstraints());
      if (this._cameraFor === question) return stream;
      stopStream(stream);
    } catch (error) {
      timestampedLog('[call] the camera does not open:', error);
    }
    return null;
  },

  _buildUpgradeVideoConstraints(): MediaStreamConstraints {
    const { frameRate, height, width } = this.props.getVideoEncoderTarget();
    const atMost = (value: number): ConstrainULongRange => ({ ideal: value, max: value });
    return {
      audio: false,
      video: {
        width: atMost(width ?? 640),
        height: atMost(height ?? 480),
        ...(frameRate && { frameRate: atMost(frameRate) }),
      },
    };
  },

  /** The user sees the own picture first. */
  async startVideo(): Promise<void> {
    if (!this.call || this.state.upgrade) return;
    const stream = await this._openCamera();
    if (stream) this.setState({ upgrade: { stream, facing: 'front' } });
  },

  onEnableCamera(): void {
    const { call } = this;
    const { upgrade } = this.state;
    this._cancelUpgradePromptTimer();
    // Whatever else was asked about the camera is answered by this.
    this.setState({ upgrade: null, incomingCameraPrompt: false, forceAudioView: false });
    if (!call || !upgrade) return;
    this._noteCameraDecision();
    if (addVideo(call, upgrade.stream)) this._startUpgradePromptTimer();
  },

  async _addCamera(): Promise<void> {
    const stream = await this._openCamera();
    if (stream && this.call) addVideo(this.call, stream);
  },

  onCancelUpgrade(): void {
    const { call } = this;
    const { audioOnly, upgrade } = this.state;
    this._closeUpgrade();
    // The other side has added a picture meanwhile, and would be the reason to ask the same once more.
    if (call && upgrade && !audioOnly) call._nuvraCameraPromptHandled = true;
    this.setState({ upgrade: null });
  },

  _closeUpgrade(): void {
    this._cancelUpgradePromptTimer();
    if (this.state.upgrade) stopStream(this.state.upgrade.stream);
  },

  flipUpgradeCamera(): void {
    const { upgrade } = this.state;
    const track = upgrade?.stream.getVideoTracks()[0];
    if (!upgrade || !track?._switchCamera) return;
    track._switchCamera();
    this.setState({ upgrade: { ...upgrade, facing: upgrade.facing === 'front' ? 'back' : 'front' } });
  },

  /** A second question for the camera doesn't outlive the first offer that nobody answers. */
  _startUpgradePromptTimer(): void {
    this._cancelUpgradeTimer = this.owned.after(ANSWER_WITHIN_MS, () => {
      if (this.state.upgrade) this.onCancelUpgrade();
    });
  },

  _cancelUpgradePromptTimer(): void {
    this._cancelUpgradeTimer?.();
    this._cancelUpgradeTimer = null;
  },

  /** The other side's picture is always welcome; the own one joins, and shows nothing until the user wants it. */
  onUpdateRequest(request: { remoteMediaDirections: MediaDirections }): void {
    void this._answerUpdateRequest(request);
  },

  async _answerUpdateRequest(request: { remoteMediaDirections: MediaDirections }): Promise<void> {
    const { call } = this;
    const { upgrade } = this.state;
    if (!call) return;
    // The user has a camera in the call already, or is about to add it: another one would take its place.
    const needsCamera = offersVideo(request) && !upgrade && !cameraIn(call.getLocalStreams()[0]);
    const stream = needsCamera ? await this._openCamera() : null;
    if (!stream) {
      answerUpdate(call, {});
      return;
    }
    for (const track of stream.getVideoTracks()) track.enabled = false;
    call._nuvraCameraPromptHandled = false;
    this.setState({ cameraInitiallyMuted: true });
    if (answerUpdate(call, { localStream: stream })) return;
    stopStream(stream);
    this.setState({ cameraInitiallyMuted: false });
  },
});

function addVideo(call: RtcCall, localStream: MediaStream): boolean {
  try {
    call.addVideo({ localStream });
    return true;
  } catch (error) {
    timestampedLog('[call] the camera was not added:', error);
    stopStream(localStream);
    return false;
  }
}

function answerUpdate(call: RtcCall, options: { localStream?: MediaStream }): boolean {
  try {
    call.answerUpdate(options);
    return true;
  } catch (error) {
    timestampedLog('[call] the change of sound and picture was not answered:', error);
    return false;
  }
}
