import { type ReactElement, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { MenuCloser } from '../../../core/ui/MenuCloser';
import { useWindowSize } from '../../../core/ui/screen';
import { EdgeToEdge } from '../../../core/ui/windowEdges';
import { MediaInfoPanel } from '../../../quality/MediaInfoPanel';
import { NetworkSpeedometer } from '../../../quality/NetworkSpeedometer';
import { BAR_HEIGHT, CallOverlay } from '../CallOverlay';
import type { CallScreenProps } from '../CallScreenProps';
import { RoomInvitationDialog } from '../conferenceRequest';
import { EscalateConferenceModal } from '../EscalateConferenceModal';
import { useEncryption } from '../encryption/useEncryption';
import type { OverlayActions, OverlayFacts } from '../overlay/CallOverlayProps';
import { useNoRecording } from '../recording/useCallRecording';
import { useScreenOn } from '../useScreenOn';
import { CameraPrompt } from './CameraPrompt';
import { CallNews } from './CallNews';
import { BottomControls, inlineButtons } from './controlBars';
import { FiguresPanel } from './FiguresPanel';
import { MainPicture } from './MainPicture';
import { EncryptionPlace, NoticesPlace } from './places';
import { SelfView } from './SelfView';
import type { Area } from './useDragged';
import { useVideoCall, type VideoCall } from './useVideoCall';
import type { VideoCallView } from './VideoCallView';
import type { Point } from './zoom';

export interface VideoBoxProps extends CallScreenProps {
  /** The other side has added a picture: does the user want to be seen too? */
  asksForCamera: boolean;
  showMyself(): void;
  stayUnseen(): void;
}

/** A call in which people see each other, or one sees the other's phone. */
export function VideoBox(props: VideoBoxProps): ReactElement {
  useScreenOn();
  useNoRecording(props.call);
  const video = useVideoCall(props);
  const { controlsShown, invitation, picker, setPicker } = video;
  const { asksForCamera } = props;
  const [figuresOpen, setFiguresOpen] = useState(false);
  const [infoShown, setInfoShown] = useState(false);
  const [columnHeight, setColumnHeight] = useState(0);
  const [newsHeight, setNewsHeight] = useState(0);
  const free = useFreeArea(props, controlsShown, newsHeight);
  const encryption = useEncryption(props, { raisesAlarm: false });
  const showMediaInfo = (): void => setInfoShown(true);
  const view: VideoCallView = { ...viewOf(video), encryption, showMediaInfo };
  return (
    <EdgeToEdge style={styles.screen}>
      {props.reconnectingCall ? (
        <ActivityIndicator size="large" color="#D32F2F" style={styles.whole} />
      ) : (
        <MainPicture video={video} covered={{ top: newsHeight, bottom: columnHeight }} />
      )}
      {picker ? <MenuCloser close={() => setPicker(null)} /> : null}
      <SmallPicture video={video} free={free} />
      <CallOverlay
        {...props}
        {...overlayOf(video)}
        showUsage={figuresOpen}
        toggleUsage={() => setFiguresOpen(!figuresOpen)}
        figuresOf={figuresOpen ? props.call : null}
        showMediaInfo={showMediaInfo}
        show={controlsShown}
        inlineButtons={inlineButtons(video)}
      />
      <CallNews video={video} measured={setNewsHeight} />
      <View style={styles.column} onLayout={({ nativeEvent }) => setColumnHeight(nativeEvent.layout.height)}>
        <EncryptionPlace {...view} />
        <BottomControls video={video} />
      </View>
      {asksForCamera ? (
        <CameraPrompt
          enable={props.showMyself}
          keepAudioOnly={props.stayUnseen}
          name={props.remoteDisplayName || props.remoteUri || 'The other party'}
          isFolded={props.isFolded}
        />
      ) : null}
      {asksForCamera ? null : (
        <FiguresPanel isOpen={figuresOpen} setOpen={setFiguresOpen} free={free}>
          <NetworkSpeedometer call={props.call} showResolution />
          {props.remoteUserAgent ? (
            <Text numberOfLines={2} style={styles.client}>
              {props.remoteUserAgent}
            </Text>
          ) : null}
        </FiguresPanel>
      )}
      <NoticesPlace {...view} />
      <MediaInfoPanel
        call={props.call}
        visible={infoShown}
        onClose={() => setInfoShown(false)}
        mediaStuck={encryption.mediaStuck}
      />
      <RoomInvitationDialog invitation={invitation} peer={props} />
      <EscalateConferenceModal {...props} />
    </EdgeToEdge>
  );
}

/** Mostly the user. It stays where it was left while it is hidden. */
function SmallPicture({ free, video }: { free: Area; video: VideoCall }): ReactElement | null {
  const { camera, isPeerSharing, likes, remoteStream, screen, showsOwn } = video;
  const [place, setPlace] = useState<Point | null>(null);
  if (!likes.enableMyVideo || camera.isMuted || screen.asksForCamera || isPeerSharing) return null;
  return (
    <SelfView
      stream={showsOwn ? remoteStream : camera.stream}
      mirror={!showsOwn && camera.facing === 'front'}
      isFolded={screen.isFolded}
      free={free}
      place={place}
      setPlace={setPlace}
      toggleCamera={() => likes.selectCamera(camera, camera.facing === 'front' ? 'back' : 'front')}
      close={likes.hideMyVideo}
    />
  );
}

const viewOf = ({
  controlsShown,
  isPeerSharing,
  ownScreen,
  picker,
  screen,
}: VideoCall): Omit<VideoCallView, 'encryption' | 'showMediaInfo'> => ({
  ...screen,
  controlsShown,
  pickerShown: picker !== null,
  isPeerSharing,
  isSharing: ownScreen.isSharing,
  isAsking: screen.asksForCamera,
});

/** What the bar tells, and what it can do beside all that every call can. */
function overlayOf(video: VideoCall): OverlayFacts & OverlayActions {
  const { hangUp, isPeerSharing, likes, ownScreen, pointer, screenRequest } = video;
  return {
    media: 'video',
    hangupCall: hangUp,
    enableMyVideo: likes.enableMyVideo,
    toggleMyVideo: likes.toggleMyVideo,
    swapVideo: likes.swapVideo,
    toggleAspectRatio: likes.toggleAspectRatio,
    remotePeerSharing: isPeerSharing,
    screenSharing: ownScreen.isSharing,
    stopScreenShare: ownScreen.stopScreenShare,
    screenRequestPending: screenRequest.isPending,
    ...(screenRequest.send && { requestScreenShare: screenRequest.send }),
    pointerMode: pointer.isOn,
    ...(pointer.togglePointerMode && { togglePointerMode: pointer.togglePointerMode }),
  };
}

const EDGE = 8;

/** Where small things may lie: clear of the phone's own camera, and of the bar and the news while those are there. */
function useFreeArea({ insets }: CallScreenProps, controlsShown: boolean, newsHeight: number): Area {
  const { height, width } = useWindowSize();
  const { bottom, left, right } = insets;
  const top = insets.top + newsHeight + EDGE;
  return controlsShown
    ? { left: left + EDGE, top: top + BAR_HEIGHT, right: width - right - EDGE, bottom: height - bottom - EDGE }
    : { left: EDGE, top, right: width - EDGE, bottom: height - EDGE };
}

const styles = StyleSheet.create({
  screen: { backgroundColor: 'black' },
  whole: StyleSheet.absoluteFill,
  column: { position: 'absolute', zIndex: 11, left: 0, right: 0, bottom: 0, gap: 14, pointerEvents: 'box-none' },
  /** As wide as the figures above it. */
  client: { width: 0, minWidth: '100%', color: '#d5dde5', fontSize: 11, lineHeight: 15, textAlign: 'center' },
});
