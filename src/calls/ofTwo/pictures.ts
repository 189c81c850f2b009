import type { Call as RtcCall } from '../../nuvrartc/types';

export const hasVideo = (stream: MediaStream | null | undefined): boolean =>
  stream ? stream.getVideoTracks().length > 0 : false;

/** Whether the other side sends a picture, or wants one. */
export const offersVideo = ({ remoteMediaDirections }: Pick<RtcCall, 'remoteMediaDirections'>): boolean =>
  remoteMediaDirections.video.some((direction) => direction !== 'inactive');

export const carriesVideo = ({ _pc }: Pick<RtcCall, '_pc'>): boolean =>
  (_pc?.getTransceivers() ?? []).some(({ currentDirection, direction, receiver, sender }) => {
    if (receiver.track.kind !== 'video' || !currentDirection) return false;
    const shows = currentDirection.startsWith('send') && sender.track?.readyState === 'live';
    return shows || (currentDirection.includes('recv') && direction === 'sendrecv');
  });
