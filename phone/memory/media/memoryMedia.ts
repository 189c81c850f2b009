import type { MediaGround, MediaSource } from '../../run/media/MediaGround';
import { MemoryPeerConnection } from './MemoryPeerConnection';
import { MemoryStream, MemoryTrack } from './MemoryTrack';
import type { WindowSize } from '../../../src/platform/app';
import { watchPictures } from '../../run/media/watchPictures';
import type { ScreenPicture } from '../../system/ScreenCapture';

const sources: MediaSource[] = [
  { kind: 'audioinput', deviceId: 'microphone', label: 'Microphone' },
  { kind: 'videoinput', deviceId: 'front', label: 'Front camera' },
  { kind: 'videoinput', deviceId: 'back', label: 'Back camera' },
];

const measure = (wanted: unknown, usual: number): number => {
  if (typeof wanted === 'number') return wanted;
  return (wanted as ConstrainULongRange | undefined)?.ideal ?? usual;
};

function camera(constraints: MediaTrackConstraints | true, isFrozen: () => boolean): MemoryTrack {
  const { facingMode, width, height } = constraints === true ? {} : constraints;
  const settings = { deviceId: 'front', facingMode: facingMode === 'environment' ? facingMode : 'user' } as const;
  const track = new MemoryTrack('video', 'Front camera', {
    ...settings,
    width: measure(width, 640),
    height: measure(height, 480),
  });
  track.givesFrames = () => !isFrozen();
  return track;
}

/** For scenarios in Node.js: calls connect and count what would arrive. */
export const memoryMedia = (isCameraFrozen: () => boolean): MediaGround => ({
  async capture({ audio, video }) {
    const tracks = [
      ...(audio ? [new MemoryTrack('audio', 'Microphone', { deviceId: 'microphone' })] : []),
      ...(video ? [camera(video, isCameraFrozen)] : []),
    ];
    return new MemoryStream(tracks) as unknown as MediaStream;
  },
  devices: async () => sources,
  connect() {
    const connection = new MemoryPeerConnection() as unknown as RTCPeerConnection;
    watchPictures(connection);
    return connection;
  },
  createStream: (tracks) => new MemoryStream(tracks as unknown as MemoryTrack[]) as unknown as MediaStream,
  silence: (connection, isSilent) => (connection as unknown as MemoryPeerConnection).stopMedia(isSilent),
  play: () => () => undefined,
});

export function memoryScreen(size: () => WindowSize, stopped: () => void): ScreenPicture {
  const track = new MemoryTrack('video', 'Screen', size());
  let isShown = false;
  track.givesFrames = () => isShown;
  const stop = track.stop.bind(track);
  track.stop = () => {
    stop();
    stopped();
  };
  return {
    stream: new MemoryStream([track]) as unknown as MediaStream,
    async show() {
      isShown = true;
    },
    end: () => track.end(),
  };
}
