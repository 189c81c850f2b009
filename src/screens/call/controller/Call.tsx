import { type ReactElement, type ReactNode, useEffect, useState } from 'react';
import { View } from 'react-native';
import { hasVideo } from '../../../calls/ofTwo/pictures';
import { AudioCallBox } from '../AudioCallBox';
import type { CallScreenProps } from '../CallScreenProps';
import { LocalMedia } from '../LocalMedia';
import { CameraOpening } from '../preview/CameraOpening';
import { VideoBox } from '../video/VideoBox';
import type { CallProps } from './CallProps';
import { chosenScreen } from './chosenScreen';
import { IncomingCameraPrompt } from './IncomingCameraPrompt';
import { type ShownPeer, shownPeer } from './shownPeer';
import { UpgradePrompt } from './UpgradePrompt';

/** What the user sees of a call between two people. */
export function Call(props: CallProps): ReactElement {
  const { callOfTwo } = props;
  const [, redraw] = useState(0);
  useEffect(() => {
    const stop = callOfTwo?.watch(() => redraw((count) => count + 1));
    return () => {
      stop?.();
      callOfTwo?.lookAway();
    };
  }, [callOfTwo]);
  const screen = screenProperties(props);
  return (
    <View style={{ flex: 1 }}>
      {drawScreen(props, screen)}
      {drawPrompt(props)}
    </View>
  );
}

function drawScreen(
  { localMedia, callOfTwo, outgoingMediaIsVideo, reconnectingCall }: CallProps,
  screen: CallScreenProps,
): ReactNode {
  const call = callOfTwo?.call;
  const chosen = chosenScreen({
    hasLocalMedia: localMedia !== null,
    showsAudio: !callOfTwo || callOfTwo.audioOnly || callOfTwo.forceAudioView,
    direction: call?.direction ?? 'outgoing',
    state: call?.state ?? null,
    reconnecting: reconnectingCall,
    wantsVideo: outgoingMediaIsVideo,
  });
  switch (chosen) {
    case 'opening':
      return <CameraOpening {...screen} />;
    case 'video':
      return <VideoBox {...screen} cameraInitiallyMuted={callOfTwo!.cameraInitiallyMuted} />;
    case 'preview':
      return <LocalMedia {...screen} localMedia={localMedia!} media="video" />;
    case 'audio':
      return <AudioCallBox {...screen} />;
  }
}

function screenProperties(props: CallProps): CallScreenProps {
  const { hangupCall, callOfTwo, reconnectingCall, terminatedReason } = props;
  const { name, photo, uri } = peerOf(props);
  return {
    ...props,
    call: callOfTwo?.call ?? null,
    remoteUri: uri,
    remoteDisplayName: name,
    photo,
    remoteUserAgent: callOfTwo?.remoteUserAgent ?? null,
    terminatedReason: callOfTwo?.failure ?? terminatedReason,
    awaitingUserCallStart: Boolean(callOfTwo?.awaitsPlacing && !callOfTwo.userStartedCall && !reconnectingCall),
    confirmStartCall: () => callOfTwo?.confirmStart(),
    hangupCall: (reason) => (callOfTwo ? callOfTwo.hangup(reason) : hangupCall(null, reason)),
    callHasVideo: Boolean(callOfTwo && !callOfTwo.audioOnly),
    startVideo: () => void callOfTwo?.startVideo(),
    switchCallView: () => callOfTwo?.toggleView(),
  };
}

function peerOf({ ABContacts, callContact, callerName, callOfTwo, targetUri }: CallProps): ShownPeer {
  const address = callOfTwo?.address ?? targetUri;
  return shownPeer({
    address,
    identity: callOfTwo?.call?.remoteIdentity ?? (callerName ? { uri: address, displayName: callerName } : null),
    contactName: callContact?.name ?? null,
    phoneBook: ABContacts,
  });
}

function drawPrompt(props: CallProps): ReactNode {
  const { callOfTwo } = props;
  if (!callOfTwo) return null;
  const { asksForCamera, audioOnly, call, upgrade } = callOfTwo;
  const peer = peerOf(props);
  if (upgrade)
    return (
      <UpgradePrompt
        {...upgrade}
        name={peer.name || peer.uri || 'The other party'}
        flip={() => callOfTwo.flipUpgrade()}
        cancel={() => callOfTwo.cancelUpgrade()}
        enable={() => callOfTwo.sendUpgrade()}
      />
    );
  if (!asksForCamera || audioOnly) return null;
  return (
    <IncomingCameraPrompt
      peer={peer}
      remoteVideo={call?.getRemoteStreams().find(hasVideo) ?? null}
      onAudio={() => callOfTwo.stayUnseen()}
      onVideo={() => callOfTwo.enableCamera()}
    />
  );
}
