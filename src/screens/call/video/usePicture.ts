import { useEffect, useState } from 'react';
import type { Call } from '../../../nuvrartc/types';
import { type PictureState, PictureWatch } from './PictureWatch';
import { logVideoFigures, readPictureCounters } from './videoFigures';

/** The newest stream with a picture: one that was added later may come in a stream of its own. */
export const remoteStreamOf = (call: Call | null): MediaStream | null => {
  const streams = call?.getRemoteStreams() ?? [];
  return streams.findLast((stream) => stream.getVideoTracks().length > 0) ?? streams[0] ?? null;
};

/** How the other side's picture is. */
export function usePicture(call: Call | null, isScreen: boolean): PictureState {
  const track = remoteStreamOf(call)?.getVideoTracks()[0] ?? null;
  const [state, setState] = useState<PictureState>(track && !track.muted ? 'live' : 'gone');
  const [seen] = useState(() => new WeakMap<MediaStreamTrack, 'camera' | 'screen'>());
  useEffect(() => {
    const watch = new PictureWatch(track, {
      isScreen,
      seen,
      readCounters: () => readPictureCounters(call?._pc ?? null),
      changed: setState,
    });
    return () => watch.stop();
  }, [call, track, isScreen, seen]);

  const connection = call?.state === 'established' ? call._pc : null;
  useEffect(() => (connection ? logVideoFigures(connection) : undefined), [connection]);
  return state;
}
