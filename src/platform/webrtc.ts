/** What a phone's tracks, streams and connections have beside the browser's. */
declare global {
  interface MediaStreamTrack {
    /** True for what comes from the other side. */
    readonly remote?: boolean;
    /** The peer connection that brought a remote track; −1 for local ones. With the track's id it finds the track again. */
    readonly pcId?: number;
    /** Of a camera: shows the phone's other side, in the same track. */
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
