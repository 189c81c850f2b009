import { type ReactElement, useLayoutEffect, useReducer } from 'react';
import { View } from 'react-native';
import { hasVideo } from '../../../calls/ofTwo/pictures';
import type { TwoPersonCall } from '../../../calls/ofTwo/TwoPersonCall';
import { AudioCallBox } from '../AudioCallBox';
import type { CallScreenProps } from '../CallScreenProps';
import { LocalMedia } from '../LocalMedia';
import { CameraOpening } from '../preview/CameraOpening';
import type { CallProps } from '../route';
import { VideoBox } from '../video/VideoBox';
import { type ChosenScreen, chosenScreen } from './chosenScreen';
import { IncomingCameraPrompt } from './IncomingCameraPrompt';
import { type ShownPeer, shownPeer } from './shownPeer';
import { UpgradePrompt } from './UpgradePrompt';

/** What the user sees of a call between two people. */
export function Call(props: CallProps): ReactElement {
  const { callOfTwo } = props;
  const [, redraw] = useReducer((news: number) => news + 1, 0);
  // From this drawing on: what follows from it may already change the call.
  useLayoutEffect(() => callOfTwo?.watch(redraw), [callOfTwo]);
  const peer = peerOf(props);
  return (
    <View style={{ flex: 1 }}>
      <Screen {...screenProperties(props, peer)} chosen={chooseScreen(props)} callOfTwo={callOfTwo} />
      {callOfTwo ? <CameraDialogs callOfTwo={callOfTwo} peer={peer} /> : null}
    </View>
  );
}

function chooseScreen({ callOfTwo, localMedia, reconnectingCall }: CallProps): ChosenScreen {
  const call = callOfTwo?.call;
  return chosenScreen({
    hasLocalMedia: localMedia !== null,
    showsAudio: !callOfTwo?.pictures.showsVideo,
    direction: call?.direction ?? 'outgoing',
    state: call?.state ?? null,
    reconnecting: reconnectingCall,
  });
}

type ScreenProps = CallScreenProps & { chosen: ChosenScreen; callOfTwo: TwoPersonCall | null };

function Screen({ callOfTwo, chosen, ...screen }: ScreenProps): ReactElement {
  switch (chosen) {
    case 'opening':
      return <CameraOpening {...screen} />;
    case 'video':
      return (
        <VideoBox
          {...screen}
          asksForCamera={callOfTwo?.pictures.question === 'overPicture'}
          showMyself={() => void callOfTwo?.pictures.showMyself()}
          stayUnseen={() => callOfTwo?.pictures.stayUnseen()}
        />
      );
    case 'preview':
      return <LocalMedia {...screen} localMedia={screen.localMedia!} media="video" />;
    case 'audio':
      return <AudioCallBox {...screen} />;
  }
}

function peerOf({ callContact, callerName, callOfTwo, phoneBook, targetUri }: CallProps): ShownPeer {
  const address = callOfTwo?.address ?? targetUri;
  const peer = shownPeer({
    address,
    identity: callOfTwo?.call?.remoteIdentity ?? (callerName ? { uri: address, displayName: callerName } : null),
    contactName: callContact?.name ?? null,
    phoneBook,
  });
  return { ...peer, photo: peer.photo ?? callContact?.photo ?? null };
}

function screenProperties({ callOfTwo, ...props }: CallProps, { name, photo, uri }: ShownPeer): CallScreenProps {
  const pictures = callOfTwo?.pictures;
  return {
    ...props,
    call: callOfTwo?.call ?? null,
    remoteUri: uri,
    remoteDisplayName: name,
    photo,
    remoteUserAgent: callOfTwo?.call?._cdrRemoteUserAgent ?? null,
    terminatedReason: callOfTwo?.failure ?? props.terminatedReason,
    awaitingUserCallStart: callOfTwo?.awaitsStart === true,
    confirmStartCall: () => callOfTwo?.start(),
    lacksKeys: callOfTwo?.lacksKeys === true,
    goOnWithoutKeys: () => callOfTwo?.goOnWithoutKeys(),
    callHasVideo: pictures?.hasVideo === true,
    startVideo: () => void pictures?.openPreview(),
    switchCallView: () => pictures?.switchView(),
  };
}

/** The user sees themselves before anybody else does, or says whether anybody is to. */
function CameraDialogs({ callOfTwo, peer }: { callOfTwo: TwoPersonCall; peer: ShownPeer }): ReactElement | null {
  const { call, pictures } = callOfTwo;
  if (pictures.preview)
    return (
      <UpgradePrompt
        {...pictures.preview}
        name={peer.name || peer.uri || 'The other party'}
        flip={() => pictures.flipPreview()}
        cancel={() => pictures.closePreview()}
        enable={() => pictures.sendPreview()}
      />
    );
  if (!pictures.hasVideo || pictures.question !== 'beforePicture') return null;
  return (
    <IncomingCameraPrompt
      peer={peer}
      remoteVideo={call?.getRemoteStreams().find(hasVideo) ?? null}
      onAudio={() => pictures.stayUnseen()}
      onVideo={() => void pictures.showMyself()}
    />
  );
}
