/** What a phone's tracks, streams and connections have beside the browser's. */
declare global {
  interface MediaStreamTrack {
    /** True for what comes from the other side. */
    readonly remote?: boolean;
    /** The peer connection that brought a remote track; −1 for local ones. With the track's id it finds the track again. */
    readonly pcId?: number;
    /** Of a camera: shows the phone's other side, in the same track, and then tells "configurationchange". */
    _switchCamera?(): void;
    /** Of a local track that was stopped: gives the device back for good. */
    release?(): void;
  }
  interface RTCPeerConnection {
    readonly pcId?: number;
  }
}

export interface WebRtc {
  /**
   * Asks for whatever the user has not decided yet, and rejects with "NotAllowedError" what was refused. A camera whose
   * track is disabled sends nothing, a disabled microphone sends silence.
   */
  getUserMedia(constraints: MediaStreamConstraints): Promise<MediaStream>;
  /**
   * The phone's whole screen, whatever app is in front. Android asks first, and rejects what was refused. On iOS the
   * track is there at once, and shows nothing until its user has started the broadcast.
   */
  getDisplayMedia(): Promise<MediaStream>;
  /** The sheet of iOS in which a broadcast begins and ends. Null elsewhere. */
  readonly showBroadcastPicker: (() => void) | null;
  enumerateDevices(): Promise<Pick<MediaDeviceInfo, 'kind' | 'deviceId' | 'label'>[]>;
  createStream(tracks?: MediaStreamTrack[]): MediaStream;
  /** Sound that arrives is played by the phone, without a view. */
  createPeerConnection(configuration?: RTCConfiguration): RTCPeerConnection;
  /** iOS: the system gives the sound of calls to the app, and takes it back. Null elsewhere. */
  readonly audioSession: AudioSession | null;
}

export interface AudioSession {
  activated(): void;
  deactivated(): void;
}
