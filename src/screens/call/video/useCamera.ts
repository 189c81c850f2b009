import { useEffect, useRef } from 'react';
import { timestampedLog } from '../../../foundation/log';
import type { Call } from '../../../nuvrartc/types';
import {
  cameraIn,
  type Facing,
  facingOf,
  findVideoSender,
  isOver,
  openCamera,
  reopenCamera,
} from '../../../calls/camera';
import { tellMediaChanged } from './useCallNews';

export interface CallCamera {
  /** What the user sees of themselves. */
  stream: MediaStream | null;
  facing: Facing;
  /** Also without a camera: nobody sees the user. */
  isMuted: boolean;
  toggleVideoMute(): void;
  /** Turns a muted one on, and opens one where there is none. */
  selectCamera(facing: Facing): Promise<void>;
}

/** The user's camera in a call, as its track says that it is. */
export function useCamera(call: Call | null, localMedia: MediaStream | null): CallCamera {
  const stream = call?.getLocalStreams()[0] ?? localMedia;
  const camera = cameraIn(stream);
  const isOpening = useRef(false);

  useEffect(() => {
    if (!call || !camera) return;
    const changed = ({ type }: Event): void => {
      timestampedLog('[video-track] [call]', type, 'id=', camera.id, 'callUUID=', call.id);
      tellMediaChanged(call);
    };
    const events = ['configurationchange', 'mute', 'unmute', 'ended'];
    for (const event of events) camera.addEventListener(event, changed);
    return () => {
      for (const event of events) camera.removeEventListener(event, changed);
    };
  }, [call, camera]);

  const isMuted = !camera || !(call ? call.gate.lets.video : camera.enabled);
  const mute = (muted: boolean): void => {
    if (!call || !camera) return;
    call.gate.let({ video: !muted });
    if (!muted) void sendCamera(call, camera);
    tellMediaChanged(call);
  };
  return {
    stream,
    facing: facingOf(camera),
    isMuted,
    toggleVideoMute: () => mute(!isMuted),
    async selectCamera(facing) {
      if (!call || isOver(call)) return;
      if (camera) {
        mute(false);
        if (facing !== facingOf(camera)) camera._switchCamera?.();
        return;
      }
      if (isOpening.current) return;
      isOpening.current = true;
      call.gate.let({ video: true });
      try {
        await addCamera(call, stream, facing);
      } finally {
        isOpening.current = false;
      }
      tellMediaChanged(call, true);
    },
  };
}

/** A sender may have lost its track, or the other side may not have been asked for a picture yet. */
async function sendCamera(call: Call, camera: MediaStreamTrack): Promise<void> {
  const sender = findVideoSender(call);
  if (!sender || sender.track) return;
  try {
    await call.gate.exchange(sender, camera);
    console.log('[video-preview] sender re-attached to local track (was detached)');
  } catch (error) {
    timestampedLog('[video-preview] sender re-attach failed:', (error as Error).message);
  }
}

async function addCamera(call: Call, stream: MediaStream | null, facing: Facing): Promise<void> {
  const isWanted = (): boolean => !isOver(call);
  const sender = findVideoSender(call);
  if (sender && stream) return void (await reopenCamera({ gate: call.gate, sender, stream }, facing, isWanted));
  const opened = await openCamera(facing);
  if (!opened) return;
  try {
    if (!isWanted()) throw new Error('The call is over');
    call.addVideo({ localStream: opened });
  } catch (error) {
    timestampedLog('[call] the camera was not added:', error);
    for (const track of opened.getTracks()) track.stop();
  }
}
