import { controllerOperations } from './controllerOperations';

/** Whoever accepts a video call is asked, before the camera shows anything. */
export const cameraPrompt = controllerOperations({
  _muteCameraForIncomingPrompt(): void {
    const { call } = this;
    const { incomingCameraPrompt } = this.state;
    const { localMedia } = this.props;
    if (!incomingCameraPrompt || !call || !localMedia) return;
    for (const track of localMedia.getVideoTracks()) track.enabled = false;
    call._nuvraInitialVideoMuteApplied = true;
  },

  _localVideoTracks(): Set<MediaStreamTrack> {
    const streams = [this.props.localMedia, this.call?.getLocalStreams()[0]];
    return new Set(streams.flatMap((stream) => stream?.getVideoTracks() ?? []));
  },

  onIncomingCameraEnable(): void {
    const tracks = this._localVideoTracks();
    for (const track of tracks) track.enabled = true;
    this._noteCameraDecision();
    this.setState({ incomingCameraPrompt: false, forceAudioView: false });
    // The picture has come while the user was in the chat: nothing was opened for them there.
    if (tracks.size === 0) void this._addCamera();
  },

  /** Also for who decides nothing. The camera can still be added later. */
  onIncomingCameraAudioOnly(): void {
    const { call } = this;
    if (call) call._nuvraCameraPromptHandled = true;
    this.setState({ incomingCameraPrompt: false });
  },

  /** No other screen asks again, or switches the camera off. */
  _noteCameraDecision(): void {
    const { call } = this;
    if (!call) return;
    call._nuvraCameraPromptHandled = true;
    call._nuvraInitialVideoMuteApplied = true;
  },
});
