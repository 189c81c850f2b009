import type { Belongings } from '../foundation/belongings';
import { timestampedLog } from '../foundation/log';
import type { AnyCall } from '../nuvrartc/types';
import { phone } from '../platform/phone';

export type Facing = 'front' | 'back';

/** The camera that a call shows others. */
export const cameraIn = (stream: MediaStream | null | undefined): MediaStreamTrack | null =>
  stream?.getVideoTracks().find(({ readyState }) => readyState === 'live') ?? null;

/** Most phones begin with the camera on the user's side. */
export function facingOf(camera: MediaStreamTrack | null | undefined): Facing {
  try {
    return camera?.getSettings().facingMode === 'environment' ? 'back' : 'front';
  } catch {
    return 'front';
  }
}

/** As its user has left it in the preview. */
export const isShown = (stream: MediaStream): boolean => cameraIn(stream)?.enabled === true;

/** Whoever looks something up elsewhere, or locks the phone, is not seen meanwhile. */
export function restBehindOthers({ gate }: Pick<AnyCall, 'gate'>, owned: Belongings): void {
  const follow = (): void => gate.rest(phone.app.state() === 'background');
  follow();
  owned.add(phone.app.onState(follow));
}

export const isOver = ({ state }: Pick<AnyCall, 'state'>): boolean => state === 'terminated';

/** What sends the call's picture, or could at once: null when the other side has agreed to none. */
export function findVideoSender({ _pc }: Pick<AnyCall, '_pc'>): RTCRtpSender | null {
  const senders = (_pc?.getTransceivers() ?? [])
    .filter(({ receiver }) => receiver.track.kind === 'video')
    .filter(({ currentDirection, direction }) => (currentDirection ?? direction).startsWith('send'))
    .map(({ sender }) => sender);
  return senders.find(({ track }) => track !== null) ?? senders[0] ?? null;
}

export async function openCamera(facing: Facing): Promise<MediaStream | null> {
  const facingMode = facing === 'back' ? 'environment' : 'user';
  try {
    return await phone.webrtc!.getUserMedia({ audio: false, video: { facingMode, width: 640, height: 480 } });
  } catch (error) {
    timestampedLog('[call] the camera does not open:', error);
    return null;
  }
}

export interface CameraPlace extends Pick<AnyCall, 'gate'> {
  /** What the user sees of themselves. */
  stream: MediaStream;
  sender: RTCRtpSender;
}

/**
 * Puts a fresh camera in the place of one that is gone, or gives nothing any more. It ends with the call, as the old one
 * would have. Answers null when none opens, or nobody wants it by then.
 */
export async function reopenCamera(
  { gate, sender, stream }: CameraPlace,
  facing: Facing,
  isWanted: () => boolean,
): Promise<MediaStreamTrack | null> {
  for (const old of stream.getVideoTracks()) {
    old.stop(); // first: phones don't open a camera twice
    stream.removeTrack(old);
  }
  const opened = await openCamera(facing);
  const camera = cameraIn(opened);
  if (!camera) return null;
  if (isWanted()) {
    // Before the first wait: whatever ends the call now also ends the camera.
    stream.addTrack(camera);
    try {
      await gate.exchange(sender, camera);
      if (isWanted()) return camera;
    } catch (error) {
      timestampedLog('[call] the camera was not sent:', error);
    }
    stream.removeTrack(camera);
  }
  camera.stop();
  return null;
}
