const LOOK_EVERY_MS = 500;
/** Looks without a new frame before a picture counts as gone. */
const PATIENCE = 3;

interface Watched {
  track: MediaStreamTrack;
  frames: number;
  still: number;
}

/**
 * A browser doesn't tell when the pictures of a received track stop; a phone does. Gives received video tracks their
 * "mute" and "unmute" by the frames that are really decoded.
 */
export function watchPictures(connection: RTCPeerConnection): void {
  const watched = new Map<RTCRtpReceiver, Watched>();
  const ours = new WeakSet<Event>();
  let looking: ReturnType<typeof setInterval> | undefined;

  async function look(): Promise<void> {
    if (connection.signalingState === 'closed') return clearInterval(looking);
    for (const [receiver, one] of watched) {
      const frames = await framesOf(receiver);
      one.still = frames > one.frames ? 0 : one.still + 1;
      one.frames = frames;
      const isMuted = one.still >= PATIENCE || frames === 0;
      if (isMuted === one.track.muted) continue;
      Object.defineProperty(one.track, 'muted', { value: isMuted, configurable: true });
      const event = new Event(isMuted ? 'mute' : 'unmute');
      ours.add(event);
      one.track.dispatchEvent(event);
    }
  }

  connection.addEventListener('track', ({ track, receiver }) => {
    if (track.kind !== 'video' || watched.has(receiver)) return;
    watched.set(receiver, { track, frames: 0, still: 0 });
    Object.defineProperty(track, 'muted', { value: true, configurable: true });
    const browsersOwn = (event: Event): void => {
      if (!ours.has(event)) event.stopImmediatePropagation();
    };
    track.addEventListener('mute', browsersOwn);
    track.addEventListener('unmute', browsersOwn);
    looking ??= setInterval(() => void look().catch(() => undefined), LOOK_EVERY_MS);
  });
}

async function framesOf(receiver: RTCRtpReceiver): Promise<number> {
  let frames = 0;
  (await receiver.getStats()).forEach((entry: { framesDecoded?: number }) => (frames += entry.framesDecoded ?? 0));
  return frames;
}
