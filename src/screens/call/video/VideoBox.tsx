import { type ReactElement, useEffect, useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, View } from 'react-native';
import { useWindowSize } from '../../../core/ui/screen';
import { EdgeToEdge } from '../../../core/ui/windowEdges';
import { phone } from '../../../platform/phone';
import { BAR_HEIGHT, CallOverlay } from '../CallOverlay';
import type { CallScreenProps } from '../CallScreenProps';
import { RoomInvitationDialog, useRoomInvitation } from '../conferenceRequest';
import { EscalateConferenceModal } from '../EscalateConferenceModal';
import { PickerMenu } from '../PickerMenu';
import { CameraPrompt } from './CameraPrompt';
import { Apart, ButtonRow, buttonSize, ShareBar, shareBarRoom, talkButtons } from './controlBars';
import { canInvite, InviteButton } from './InviteButton';
import { FiguresPanel } from './FiguresPanel';
import { EncryptionPlace, FiguresPlace, NoticesPlace } from './places';
import { Notice, PeerCover, PoorConnection, ScreenTag } from './pictureLayers';
import { RemoteView } from './RemoteView';
import { SelfView } from './SelfView';
import { useCallNews } from './useCallNews';
import { useCamera } from './useCamera';
import { useCameraPrompt } from './useCameraPrompt';
import { useControls } from './useControls';
import type { Area } from './useDragged';
import { useLikes } from './useLikes';
import { useRemotePointer } from './useRemotePointer';
import { useScreenRequest } from './useScreenRequest';
import { useScreenShare } from './useScreenShare';
import { remoteStreamOf, usePicture } from './usePicture';
import { videoMenu } from './videoMenu';
import type { VideoCallView } from './VideoCallView';
import type { Point } from './zoom';

export interface VideoBoxProps extends CallScreenProps {
  /** The other side has added video: the own camera shows nothing until the user wants it. */
  cameraInitiallyMuted: boolean;
}

/** A call in which people see each other, or one sees the other's phone. */
export function VideoBox(props: VideoBoxProps): ReactElement {
  const { call, hangupCall, insets, isFolded, isLandscape, reconnectingCall } = props;
  useCallNews(call);
  useScreenOn();
  const isPeerSharing = call?._remotePeerSharing === true;
  const camera = useCamera(call, props.localMedia);
  const question = useCameraPrompt(props, camera);
  const { isShown: controlsShown, toggleFullScreen } = useControls({
    ...props,
    isPeerSharing,
    isAsking: question.isOpen,
  });
  const picture = usePicture(call, isPeerSharing);
  const likes = useLikes(props, camera.facing);
  const ownScreen = useScreenShare(call, props.goBackFunc);
  const screenRequest = useScreenRequest(props);
  const invitation = useRoomInvitation(props, 'video');
  const pointer = useRemotePointer(call, isPeerSharing);
  const [picker, setPicker] = useState<'video' | 'route' | null>(null);
  const [figuresOpen, setFiguresOpen] = useState(false);
  const [selfPlace, setSelfPlace] = useState<Point | null>(null);
  if (picker && !controlsShown) setPicker(null);

  const remoteStream = remoteStreamOf(call);
  // A camera that is off has nothing to show, and a shared screen is what everybody wants to see.
  const showsOwn = likes.isSwapped && !isPeerSharing && !camera.isMuted;
  const showsMyself = likes.enableMyVideo && !camera.isMuted && !question.isOpen && !isPeerSharing;
  const isOwnMirrored = camera.facing === 'front';

  const isUpright = !isLandscape;
  const hangUp = (): void => {
    call?._nuvraScreenShare?.signalStop(); // while the call can still carry it
    hangupCall('user_hangup_call');
  };
  const talk = talkButtons({
    screen: props,
    size: isPeerSharing && !isUpright ? 40 : buttonSize(props),
    routesOpen: picker === 'route',
    setRoutesOpen: (open) => setPicker(open ? 'route' : null),
    opens: isPeerSharing && !isUpright ? 'below' : 'above',
    hangUp,
  });
  const view: VideoCallView = {
    ...props,
    controlsShown,
    pickerShown: picker !== null,
    isPeerSharing,
    isSharing: ownScreen.isSharing,
    isAsking: question.isOpen,
  };
  const free = useFreeArea(props, controlsShown);
  const top = controlsShown ? BAR_HEIGHT + insets.top : 0;
  const sides = isPeerSharing && controlsShown ? { left: insets.left, right: insets.right } : { left: 0, right: 0 };
  const bottom = isPeerSharing && controlsShown ? insets.bottom + (isUpright ? shareBarRoom(props) : 0) : 0;
  return (
    <EdgeToEdge style={styles.screen}>
      {reconnectingCall ? (
        <ActivityIndicator size="large" color="#D32F2F" style={StyleSheet.absoluteFill} />
      ) : (
        <View style={[styles.picture, sides, { top, bottom }, isPeerSharing && styles.shared]}>
          <RemoteView
            stream={showsOwn ? camera.stream : remoteStream}
            fit={isPeerSharing ? 'contain' : likes.aspectRatio}
            mirror={showsOwn && isOwnMirrored}
            isScreen={isPeerSharing}
            ring={pointer.ring}
            onPoint={isPeerSharing && pointer.isOn ? pointer.point : null}
            onTap={toggleFullScreen}
          >
            {isPeerSharing ? <ScreenTag isStale={picture === 'stale'} /> : null}
            {!showsOwn && picture === 'poor' ? <PoorConnection /> : null}
            {!showsOwn && picture === 'gone' ? <PeerCover {...props} /> : null}
          </RemoteView>
        </View>
      )}
      {picker ? (
        <Pressable
          role="button"
          aria-label="Close menu"
          tabIndex={-1}
          style={styles.whole}
          onPress={() => setPicker(null)}
        />
      ) : null}
      {showsMyself ? (
        <SelfView
          stream={showsOwn ? remoteStream : camera.stream}
          mirror={!showsOwn && isOwnMirrored}
          isFolded={isFolded}
          free={free}
          place={selfPlace}
          setPlace={setSelfPlace}
          toggleCamera={() => likes.selectCamera(camera, camera.facing === 'front' ? 'back' : 'front')}
          close={likes.hideMyVideo}
        />
      ) : null}
      <CallOverlay
        {...props}
        show={controlsShown || reconnectingCall}
        media="video"
        hangupCall={hangUp}
        remotePeerSharing={isPeerSharing}
        enableMyVideo={likes.enableMyVideo}
        toggleMyVideo={likes.toggleMyVideo}
        swapVideo={likes.swapVideo}
        toggleAspectRatio={likes.toggleAspectRatio}
        {...(FiguresPlace && { showUsage: figuresOpen, toggleUsage: () => setFiguresOpen(!figuresOpen) })}
        screenSharing={ownScreen.isSharing}
        stopScreenShare={ownScreen.stopScreenShare}
        screenRequestPending={screenRequest.isPending}
        {...(screenRequest.send && { requestScreenShare: screenRequest.send })}
        pointerMode={pointer.isOn}
        {...(pointer.togglePointerMode && { togglePointerMode: pointer.togglePointerMode })}
        inlineButtons={isPeerSharing && !isUpright ? [talk.mute, talk.route, talk.end] : []}
      />
      {controlsShown && !isPeerSharing ? (
        <ButtonRow bottom={insets.bottom + (isUpright ? 28 : 16)}>
          {canInvite(props) ? <InviteButton invitation={invitation} size={buttonSize(props)} /> : null}
          {talk.mute}
          {ownScreen.isSharing ? null : (
            <PickerMenu
              icon="video"
              label="Camera"
              size={buttonSize(props)}
              isCrossed={camera.isMuted}
              entries={videoMenu({
                ...camera,
                ...likes,
                selectCamera: (facing) => likes.selectCamera(camera, facing),
                selectScreenShare: ownScreen.selectScreenShare,
              })}
              isOpen={picker === 'video'}
              setOpen={(open) => setPicker(open ? 'video' : null)}
            />
          )}
          {talk.route}
          <Apart>{talk.end}</Apart>
        </ButtonRow>
      ) : null}
      {controlsShown && isPeerSharing && isUpright ? (
        <ShareBar screen={props}>
          {talk.mute}
          {talk.route}
          <Apart>{talk.end}</Apart>
        </ShareBar>
      ) : null}
      {screenRequest.notice ? <Notice text={screenRequest.notice} /> : null}
      <EncryptionPlace {...view} />
      {question.isOpen ? (
        <CameraPrompt
          name={props.remoteDisplayName || props.remoteUri || 'The other party'}
          isFolded={isFolded}
          enable={question.enable}
          keepAudioOnly={question.keepAudioOnly}
        />
      ) : null}
      {FiguresPlace && !question.isOpen ? (
        <FiguresPanel isOpen={figuresOpen} setOpen={setFiguresOpen} free={free}>
          <FiguresPlace {...view} />
        </FiguresPanel>
      ) : null}
      <NoticesPlace {...view} />
      <RoomInvitationDialog invitation={invitation} peer={props} />
      <EscalateConferenceModal {...props} />
    </EdgeToEdge>
  );
}

const EDGE = 8;

/** Where small things may lie: clear of the phone's own camera, and of the bar while that is there. */
function useFreeArea({ insets }: CallScreenProps, controlsShown: boolean): Area {
  const { height, width } = useWindowSize();
  const { bottom, left, right, top } = insets;
  return controlsShown
    ? { left: left + EDGE, top: top + BAR_HEIGHT + EDGE, right: width - right - EDGE, bottom: height - bottom - EDGE }
    : { left: EDGE, top: top + EDGE, right: width - EDGE, bottom: height - EDGE };
}

function useScreenOn(): void {
  useEffect(() => {
    phone.callAudio.keepScreenOn(true);
    return () => phone.callAudio.keepScreenOn(false);
  }, []);
}

const styles = StyleSheet.create({
  screen: { backgroundColor: 'black' },
  picture: { position: 'absolute' },
  /** Nobody takes the other phone's screen for the own one. */
  shared: { borderWidth: 5, borderColor: '#E53935' },
  whole: StyleSheet.absoluteFill,
});
