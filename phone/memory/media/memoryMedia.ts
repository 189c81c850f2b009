import type { MediaGround, MediaSource } from '../../run/media/MediaGround';
import { MemoryPeerConnection } from './MemoryPeerConnection';
import { MemoryStream, MemoryTrack } from './MemoryTrack';

const sources: MediaSource[] = [
  { kind: 'audioinput', deviceId: 'microphone', label: 'Microphone' },
  { kind: 'videoinput', deviceId: 'front', label: 'Front camera' },
  { kind: 'videoinput', deviceId: 'back', label: 'Back camera' },
];

const measure = (wanted: unknown, usual: number): number => {
  if (typeof wanted === 'number') return wanted;
  return (wanted as ConstrainULongRange | undefined)?.ideal ?? usual;
};

function camera(constraints: MediaTrackConstraints | true): MemoryTrack {
  const { width, height } = constraints === true ? {} : constraints;
  const settings = { deviceId: 'front', facingMode: 'user' as const };
  return new MemoryTrack('video', 'Front camera', {
    ...settings,
    width: measure(width, 640),
    height: measure(height, 480),
  });
}

/** For scenarios in Node.js: calls connect and count what would arrive. */
export const memoryMedia = (): MediaGround => ({
  async capture({ audio, video }) {
    const tracks = [
      ...(audio ? [new MemoryTrack('audio', 'Microphone', { deviceId: 'microphone' })] : []),
      ...(video ? [camera(video)] : []),
    ];
    return new MemoryStream(tracks) as unknown as MediaStream;
  },
  devices: async () => sources,
  connect: () => new MemoryPeerConnection() as unknown as RTCPeerConnection,
  createStream: (tracks) => new MemoryStream(tracks as unknown as MemoryTrack[]) as unknown as MediaStream,
  silence: (connection, isSilent) => (connection as unknown as MemoryPeerConnection).stopMedia(isSilent),
  play: () => () => undefined,
});
