import { useState } from 'react';
import type { CallScreenProps } from '../CallScreenProps';
import type { Facing } from '../../../calls/camera';
import type { CallCamera } from './useCamera';

export interface Likes {
  /** The small picture is wanted. */
  enableMyVideo: boolean;
  /** The user is the large picture. */
  isSwapped: boolean;
  aspectRatio: 'cover' | 'contain';
  toggleMyVideo(): void;
  hideMyVideo(): void;
  swapVideo(): void;
  toggleAspectRatio(): void;
  selectCamera(camera: CallCamera, facing: Facing): void;
}

/** How the user wants to see the pictures of this call. Kept with the contact for another time. */
export function useLikes(screen: CallScreenProps, facing: Facing): Likes {
  const { callContact, remoteUri, saveVideoCallPrefs } = screen;
  const [{ aspectRatio, enableMyVideo, isSwapped }, setLikes] = useState({
    aspectRatio: 'cover' as Likes['aspectRatio'],
    enableMyVideo: true,
    isSwapped: false,
  });
  const change = (change: { enableMyVideo?: boolean; isSwapped?: boolean }, last_camera = facing): void => {
    const next = { aspectRatio, enableMyVideo, isSwapped, ...change };
    setLikes(next);
    const address = callContact?.uri || remoteUri;
    if (address)
      saveVideoCallPrefs(address, { last_camera, video_swapped: next.isSwapped, show_mirror: next.enableMyVideo });
  };
  return {
    aspectRatio,
    enableMyVideo,
    isSwapped,
    toggleMyVideo: () => change({ enableMyVideo: !enableMyVideo }),
    hideMyVideo: () => change({ enableMyVideo: false }),
    // Swapping back leaves the small picture hidden: "Show mirror" brings it.
    swapVideo: () => change(isSwapped ? { isSwapped: false } : { isSwapped: true, enableMyVideo: false }),
    toggleAspectRatio: () =>
      setLikes({ enableMyVideo, isSwapped, aspectRatio: aspectRatio === 'cover' ? 'contain' : 'cover' }),
    selectCamera(camera, wanted) {
      void camera.selectCamera(wanted);
      // Whoever shows themselves again wants to see what they show.
      const next = { enableMyVideo: enableMyVideo || camera.isMuted };
      if (wanted !== facing) change(next, wanted);
      else setLikes({ aspectRatio, isSwapped, ...next });
    },
  };
}
