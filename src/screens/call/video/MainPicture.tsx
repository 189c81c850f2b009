import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { BAR_HEIGHT } from '../CallOverlay';
import { shareBarRoom } from './controlBars';
import { PeerCover, ScreenTag } from './pictureLayers';
import { RemoteView } from './RemoteView';
import type { VideoCall } from './useVideoCall';

interface MainPictureProps {
  video: VideoCall;
  /** By what lies on it, at its upper and at its lower edge. */
  covered: { top: number; bottom: number };
}

/** The other side, its phone, or the user: as large as the controls allow. */
export function MainPicture({ covered, video }: MainPictureProps): ReactElement {
  const { camera, controlsShown, isPeerSharing, likes, picture, pointer, screen, showsOwn } = video;
  const { insets, isLandscape } = screen;
  // What is written on a shared screen must not lie under anything.
  const shared = {
    left: insets.left,
    right: insets.right,
    bottom: insets.bottom + (isLandscape ? 0 : shareBarRoom(screen)),
  };
  const place = controlsShown ? { top: BAR_HEIGHT + insets.top, ...(isPeerSharing && shared) } : {};
  return (
    <View style={[styles.whole, place, isPeerSharing && styles.frame]}>
      <RemoteView
        stream={showsOwn ? camera.stream : video.remoteStream}
        fit={isPeerSharing ? 'contain' : likes.aspectRatio}
        mirror={showsOwn && camera.facing === 'front'}
        isScreen={isPeerSharing}
        ring={pointer.ring}
        onPoint={isPeerSharing && pointer.isOn ? pointer.point : null}
        onTap={video.toggleFullScreen}
      >
        {isPeerSharing ? <ScreenTag isStale={picture === 'stale'} /> : null}
        {!showsOwn && picture === 'gone' ? (
          <PeerCover {...screen} covered={controlsShown ? covered : { ...covered, top: insets.top + covered.top }} />
        ) : null}
      </RemoteView>
    </View>
  );
}

const styles = StyleSheet.create({
  whole: StyleSheet.absoluteFill,
  /** Nobody takes the other phone's screen for the own one. */
  frame: { borderWidth: 5, borderColor: '#E53935' },
});
