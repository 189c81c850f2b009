import type { MediaGround } from '../MediaGround';
import { FrameSealer } from '../sealing/FrameSealer';
import { openCamera } from './openCamera';
import { play } from './play';
import { silencer } from './silence';
import { watchPictures } from '../watchPictures';

/** The cameras, microphones and peer connections of the browser, with the habits of a phone's. */
export function browserMedia(isCameraFrozen: () => boolean): MediaGround {
  const silencers = new WeakMap<RTCPeerConnection, (isSilent: boolean) => void>();
  const sealer = new FrameSealer();
  return {
    async capture({ audio, video }) {
      await sealer.ready; // who calls asks for the microphone first
      const sound = audio ? await navigator.mediaDevices.getUserMedia({ audio }) : new MediaStream();
      try {
        if (video) sound.addTrack(await openCamera(video, isCameraFrozen));
        return sound;
      } catch (error) {
        for (const track of sound.getTracks()) track.stop();
        throw error;
      }
    },
    devices: async () =>
      (await navigator.mediaDevices.enumerateDevices()).map(({ kind, deviceId, label }) => ({ kind, deviceId, label })),
    connect(configuration, { sealsFrames = false }) {
      const connection = new RTCPeerConnection(configuration);
      const silence = silencer(connection);
      const holdCounts = sealsFrames ? sealer.follow(connection) : null;
      silencers.set(connection, (isSilent) => {
        holdCounts?.(isSilent);
        silence(isSilent);
      });
      watchPictures(connection);
      return connection;
    },
    createStream: (tracks) => new MediaStream(tracks),
    silence: (connection, isSilent) => silencers.get(connection)?.(isSilent),
    play,
  };
}
