import { useEffect, useState } from 'react';
import type { Call } from '../../../nuvrartc/types';
import { cameraIn, showCamera } from '../../../calls/camera';
import type { CallCamera } from './useCamera';
import type { VideoBoxProps } from './VideoBox';

export interface CameraQuestion {
  isOpen: boolean;
  enable(): void;
  keepAudioOnly(): void;
}

/** The other side has brought a picture into the call: does the user want to be seen too? Asked once for each call. */
export function useCameraPrompt(screen: VideoBoxProps, camera: CallCamera): CameraQuestion {
  const { call, cameraInitiallyMuted, switchCallView, videoMuted } = screen;
  const isOpen =
    call !== null &&
    ((call.direction === 'incoming' && videoMuted) || cameraInitiallyMuted) &&
    !call._nuvraCameraPromptHandled &&
    !call._zrtpStrictNoVideo;
  const [, answered] = useState(false);

  // Until the answer nothing is sent, whoever has opened the camera.
  const track = cameraIn(camera.stream);
  useEffect(() => {
    if (isOpen && track) showCamera(track, false);
  }, [isOpen, track]);

  const answer = (): void => {
    if (call) noteAnswer(call);
    answered(true);
  };
  return {
    isOpen,
    enable() {
      answer();
      void camera.selectCamera(camera.facing);
    },
    keepAudioOnly() {
      answer();
      switchCallView();
    },
  };
}

/** For every screen that this call still gets. */
function noteAnswer(call: Call): void {
  call._nuvraCameraPromptHandled = true;
}
