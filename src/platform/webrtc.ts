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
  interface RTCRtpSender {
    /** Of connections that seal frames: from now on nobody on the way can open what this sender sends. */
    setMediaEncryption?: UseFrameKey;
  }
  interface RTCRtpReceiver {
    /**
     * What the other side has sealed is opened with this key. Frames in the clear pass until the first sealed one has come.
     * Each "inbound-rtp" report counts the opened ones in `framesDecrypted`.
     */
    setMediaDecryption?: UseFrameKey;
  }
}

/**
 * AES-128-GCM. `key` has 32 hexadecimal digits and `salt` 16; all tracks of a direction may share them. So many bytes at the
 * start of each frame stay readable. Rejects what can't be used.
 */
export type UseFrameKey = (key: string, salt: string, keyId: number, clearBytes: number) => Promise<void>;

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
  createPeerConnection(configuration?: RTCConfiguration, options?: ConnectionOptions): RTCPeerConnection;
  /** How this phone seals frames: phones with the same answer understand each other. */
  getNuvraE2EEBuild(): string;
  /** iOS: the system gives the sound of calls to the app, and takes it back. Null elsewhere. */
  readonly audioSession: AudioSession | null;
}

export interface ConnectionOptions {
  /** Its senders and receivers can get keys. */
  sealsFrames?: boolean;
}

export interface AudioSession {
  activated(): void;
  deactivated(): void;
}
