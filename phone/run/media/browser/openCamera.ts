import { stampFrame } from './trackFrames';

type Facing = 'user' | 'environment';

const open = async (video: MediaTrackConstraints | true): Promise<MediaStreamTrack> =>
  (await navigator.mediaDevices.getUserMedia({ video })).getVideoTracks()[0]!;

/**
 * One track for as long as the camera is open, whichever side of the phone it looks from. A browser's own track goes on
 * sending black frames while it is disabled; of this one nothing leaves then, as on a phone.
 */
export async function openCamera(
  constraints: MediaTrackConstraints | true,
  isFrozen: () => boolean,
): Promise<MediaStreamTrack> {
  let source = await open(constraints);
  let facing: Facing = source.getSettings().facingMode === 'environment' ? 'environment' : 'user';
  let isEnabled = true;
  const camera = new MediaStreamTrackGenerator({ kind: 'video' });
  const writer = camera.writable.getWriter();

  async function show(track: MediaStreamTrack): Promise<void> {
    const frames = new MediaStreamTrackProcessor({ track }).readable.getReader();
    for (;;) {
      const { done, value: frame } = await frames.read();
      if (done) return;
      if (isEnabled && !isFrozen() && track === source && camera.readyState === 'live')
        await writer.write(stampFrame(frame));
      else frame.close();
    }
  }
  const run = (track: MediaStreamTrack): void => {
    track.addEventListener('ended', () => {
      if (track === source) camera.dispatchEvent(new Event('ended')); // unplugged, or forbidden
    });
    show(track).catch((error: unknown) => {
      if (camera.readyState === 'live') console.warn('The camera failed:', error);
    });
  };

  /** The next one that works: some that a computer names can't be opened. */
  async function otherSide(): Promise<MediaStreamTrack | null> {
    const present = source.getSettings().deviceId;
    const { width, height, frameRate } = constraints === true ? {} : constraints;
    const measures = { ...(width && { width }), ...(height && { height }), ...(frameRate && { frameRate }) };
    const devices = await navigator.mediaDevices.enumerateDevices();
    const others = devices.filter(({ kind, deviceId }) => kind === 'videoinput' && deviceId !== present);
    for (const { deviceId } of others.reverse()) {
      try {
        return await open({ ...measures, deviceId: { exact: deviceId } });
      } catch (error) {
        console.warn('This camera does not open:', error);
      }
    }
    return null;
  }

  const stop = camera.stop.bind(camera);
  Object.defineProperties(camera, {
    label: { get: () => source.label },
    enabled: {
      get: () => isEnabled,
      set(wanted: boolean) {
        isEnabled = wanted;
      },
    },
  });
  Object.assign(camera, {
    getSettings: () => ({ ...source.getSettings(), facingMode: facing }),
    getConstraints: () => source.getConstraints(),
    applyConstraints: (wanted: MediaTrackConstraints) => source.applyConstraints(wanted),
    stop() {
      source.stop();
      stop();
    },
    _switchCamera() {
      void otherSide().then((other) => {
        if (!other) return;
        if (camera.readyState === 'ended') return other.stop();
        const before = source;
        source = other;
        facing = facing === 'user' ? 'environment' : 'user';
        before.stop();
        run(other);
        camera.dispatchEvent(new Event('configurationchange'));
      });
    },
  });
  run(source);
  return camera;
}
