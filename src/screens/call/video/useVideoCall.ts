import { useState } from 'react';
import { type RoomInvitation, useRoomInvitation } from '../conferenceRequest';
import type { PictureState } from './PictureWatch';
import { useCallNews } from './useCallNews';
import { type CallCamera, useCamera } from './useCamera';
import { useControls } from './useControls';
import { type Likes, useLikes } from './useLikes';
import { remoteStreamOf, usePicture } from './usePicture';
import { type RemotePointer, useRemotePointer } from './useRemotePointer';
import { type ScreenRequest, useScreenRequest } from './useScreenRequest';
import { type OwnScreen, useScreenShare } from './useScreenShare';
import type { VideoBoxProps } from './VideoBox';

export type Picker = 'video' | 'route' | null;

/** Everything that goes on in a video call, for the parts that draw it. */
export interface VideoCall {
  screen: VideoBoxProps;
  camera: CallCamera;
  controlsShown: boolean;
  toggleFullScreen(): void;
  likes: Likes;
  remoteStream: MediaStream | null;
  picture: PictureState;
  /** The other side's phone is on the screen. */
  isPeerSharing: boolean;
  /** The user is the large picture. */
  showsOwn: boolean;
  ownScreen: OwnScreen;
  screenRequest: ScreenRequest;
  pointer: RemotePointer;
  invitation: RoomInvitation;
  /** The menu that is open: one at a time. */
  picker: Picker;
  setPicker(picker: Picker): void;
  hangUp(): void;
}

export function useVideoCall(screen: VideoBoxProps): VideoCall {
  const { call, goBackFunc, hangupCall, localMedia } = screen;
  useCallNews(call);
  const isPeerSharing = call?._remotePeerSharing === true;
  const camera = useCamera(call, localMedia);
  const controls = useControls({ ...screen, isPeerSharing, isAsking: screen.asksForCamera });
  const likes = useLikes(screen, camera.facing);
  const [picker, setPicker] = useState<Picker>(null);
  if (picker && !controls.isShown) setPicker(null);
  return {
    screen,
    camera,
    controlsShown: controls.isShown,
    toggleFullScreen: controls.toggleFullScreen,
    likes,
    remoteStream: remoteStreamOf(call),
    picture: usePicture(call, isPeerSharing),
    isPeerSharing,
    // A camera that is off has nothing to show, and a shared screen is what everybody wants to see.
    showsOwn: likes.isSwapped && !isPeerSharing && !camera.isMuted,
    ownScreen: useScreenShare(call, goBackFunc),
    screenRequest: useScreenRequest(screen),
    pointer: useRemotePointer(call, isPeerSharing),
    invitation: useRoomInvitation(screen, 'video'),
    picker,
    setPicker,
    hangUp() {
      call?._nuvraScreenShare?.signalStop(); // while the call can still carry it
      hangupCall('user_hangup_call');
    },
  };
}
