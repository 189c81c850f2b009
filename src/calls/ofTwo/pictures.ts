import type { Call } from '../../nuvrartc/types';

export const hasVideo = (stream: MediaStream | null | undefined): boolean =>
  stream ? stream.getVideoTracks().length > 0 : false;

/** Whether the other side sends a picture, or wants one. */
export const offersVideo = ({ remoteMediaDirections }: Pick<Call, 'remoteMediaDirections'>): boolean =>
  remoteMediaDirections.video.some((direction) => direction !== 'inactive');

/** Whether the other side has let itself be seen: the camera of whoever called with video is of no use otherwise. */
export function answersWithVideo(call: Pick<Call, 'getRemoteStreams' | 'remoteMediaDirections'>): boolean {
  const [stream] = call.getRemoteStreams();
  const [direction] = call.remoteMediaDirections.video;
  return (!stream || hasVideo(stream)) && direction !== 'recvonly' && direction !== 'inactive';
}
