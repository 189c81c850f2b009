import { useState } from 'react';
import { type Facing, facingOf } from '../../../calls/camera';
import type { AnyCall } from '../../../nuvrartc/types';

export interface OwnCamera {
  facing: Facing;
  isMuted: boolean;
  /** Also turns a muted picture on. */
  select(facing: Facing): void;
  toggleMuted(): void;
}

/** The camera of a stream: which one it is, and whether others will see it. */
export function useOwnCamera(stream: MediaStream, call: Pick<AnyCall, 'gate'> | null): OwnCamera {
  const [facing, setFacing] = useState<Facing>(() => facingOf(trackOf(stream)));
  const [isMuted, setMuted] = useState(() => trackOf(stream)?.enabled === false);
  const mute = (muted: boolean): void => {
    const track = trackOf(stream);
    if (!track) return;
    if (call) call.gate.let({ video: !muted });
    else track.enabled = !muted;
    setMuted(muted);
  };
  const select = (wanted: Facing): void => {
    if (isMuted) mute(false);
    const track = trackOf(stream);
    if (!track || wanted === facing) return;
    track._switchCamera?.();
    setFacing(wanted);
  };
  return { facing, isMuted, select, toggleMuted: () => mute(!isMuted) };
}

const trackOf = (stream: MediaStream): MediaStreamTrack | undefined => stream.getVideoTracks()[0];
