import type { ConnectionOptions } from '../../../src/platform/webrtc';

export type MediaSource = Pick<MediaDeviceInfo, 'kind' | 'deviceId' | 'label'>;

/** What differs between a browser's media and those in memory. */
export interface MediaGround {
  capture(constraints: MediaStreamConstraints): Promise<MediaStream>;
  devices(): Promise<MediaSource[]>;
  connect(configuration: RTCConfiguration | undefined, options: ConnectionOptions): RTCPeerConnection;
  createStream(tracks: MediaStreamTrack[]): MediaStream;
  /** Nothing comes in and nothing goes out until it is lifted; the other side need not help. */
  silence(connection: RTCPeerConnection, isSilent: boolean): void;
  /** Answers the way to end it. */
  play(stream: MediaStream): () => void;
}
