import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { AudioRoutePicker } from '../AudioRoutePicker';
import { CallButton } from '../CallButton';
import type { CallScreenProps } from '../CallScreenProps';
import { MuteButton } from '../MuteButton';
import { PickerMenu } from '../PickerMenu';
import { canInvite, InviteButton } from './InviteButton';
import type { VideoCall } from './useVideoCall';
import { videoMenu } from './videoMenu';

const SHARE_BAR_GAP = 5;
const SHARE_BAR_TOP = 6;
/** In the bar at the top. */
const SMALL = 40;

const buttonSize = ({ isTablet }: Pick<CallScreenProps, 'isTablet'>): number => (isTablet ? 60 : 48);
const shareRowHeight = ({ isTablet }: Pick<CallScreenProps, 'isTablet'>): number => (isTablet ? 72 : 54);
/** What the bar takes from the shared screen above it. */
export const shareBarRoom = (screen: Pick<CallScreenProps, 'isTablet'>): number =>
  shareRowHeight(screen) + SHARE_BAR_TOP + 2 * SHARE_BAR_GAP;

/** What every call needs, whatever is on its screen. */
function talkButtons(
  { hangUp, picker, screen, setPicker }: VideoCall,
  size: number,
): Record<'mute' | 'route' | 'end', ReactElement> {
  const { availableAudioDevices, call, muted, selectAudioDevice, selectedAudioDevice, toggleMute } = screen;
  return {
    mute: <MuteButton key="mute" call={call} muted={muted} toggleMute={toggleMute} size={size} />,
    route: (
      <AudioRoutePicker
        key="route"
        switchesAtOnce
        routes={availableAudioDevices}
        selected={selectedAudioDevice}
        size={size}
        isOpen={picker === 'route'}
        setOpen={(open) => setPicker(open ? 'route' : null)}
        opens={size === SMALL ? 'below' : 'above'}
        select={selectAudioDevice}
      />
    ),
    end: <CallButton key="end" icon="phone-hangup" label="Hangup" tone="hangup" size={size} onPress={hangUp} />,
  };
}

/** A phone on its side has no height to spare while it shows another one's screen. */
export function inlineButtons(video: VideoCall): ReactElement[] {
  if (!video.isPeerSharing || !video.screen.isLandscape) return [];
  const { end, mute, route } = talkButtons(video, SMALL);
  return [mute, route, end];
}

/** Over the lower edge of the picture, or under the other phone's screen, of which they cover nothing. */
export function BottomControls({ video }: { video: VideoCall }): ReactElement | null {
  const { controlsShown, invitation, isPeerSharing, ownScreen, screen } = video;
  const { insets, isLandscape } = screen;
  if (!controlsShown || (isPeerSharing && isLandscape)) return null;
  const size = buttonSize(screen);
  const { end, mute, route } = talkButtons(video, size);
  const place = isPeerSharing
    ? [styles.shareBar, { marginBottom: SHARE_BAR_GAP + insets.bottom, height: shareRowHeight(screen) + SHARE_BAR_TOP }]
    : [styles.row, { marginBottom: insets.bottom + (isLandscape ? 16 : 28) }];
  return (
    <View role="toolbar" aria-label="Call" style={[styles.bar, ...place]}>
      {screen.reconnectingCall ? null : (
        <>
          {!isPeerSharing && canInvite(screen) ? <InviteButton invitation={invitation} size={size} /> : null}
          {mute}
          {isPeerSharing || ownScreen.isSharing ? null : <VideoPicker video={video} size={size} />}
          {route}
        </>
      )}
      <View style={screen.reconnectingCall ? null : styles.apart}>{end}</View>
    </View>
  );
}

function VideoPicker({ size, video }: { size: number; video: VideoCall }): ReactElement {
  const { camera, likes, ownScreen, picker, setPicker } = video;
  const entries = videoMenu({
    ...camera,
    ...likes,
    selectCamera: (facing) => likes.selectCamera(camera, facing),
    selectScreenShare: ownScreen.selectScreenShare,
  });
  return (
    <PickerMenu
      icon="video"
      label="Camera"
      size={size}
      isCrossed={camera.isMuted}
      entries={entries}
      isOpen={picker === 'video'}
      setOpen={(open) => setPicker(open ? 'video' : null)}
    />
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    columnGap: 14,
  },
  row: { pointerEvents: 'box-none' },
  shareBar: {
    marginHorizontal: 10,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: 'rgba(255, 255, 255, 0.3)',
    borderRadius: 14,
    backgroundColor: 'rgba(0, 0, 0, 0.85)',
  },
  /** So that nobody hangs up by a slip of the finger. */
  apart: { marginLeft: 16 },
});
