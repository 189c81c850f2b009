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
  const { one } = props;
  const [, redraw] = useState(0);
  useEffect(() => {
    const stop = one?.watch(() => redraw((count) => count + 1));
    return () => {
      stop?.();
      one?.lookAway();
    };
  }, [one]);
  const screen = screenProperties(props);
  return (
    <View style={{ flex: 1 }}>
      {drawScreen(props, screen)}
      {drawPrompt(props)}
    </View>
  );
}

function drawScreen(
  { localMedia, one, outgoingMediaIsVideo, reconnectingCall }: CallProps,
  screen: CallScreenProps,
): ReactNode {
  const call = one?.call;
  const chosen = chosenScreen({
    hasLocalMedia: localMedia !== null,
    showsAudio: !one || one.audioOnly || one.forceAudioView,
    direction: call?.direction ?? 'outgoing',
    state: call?.state ?? null,
    reconnecting: reconnectingCall,
    wantsVideo: outgoingMediaIsVideo,
  });
  switch (chosen) {
    case 'opening':
      return <CameraOpening {...screen} />;
    case 'video':
      return <VideoBox {...screen} cameraInitiallyMuted={one!.cameraInitiallyMuted} />;
    case 'preview':
      return <LocalMedia {...screen} localMedia={localMedia!} media="video" />;
    case 'audio':
      return <AudioCallBox {...screen} />;
  }
}

function screenProperties(props: CallProps): CallScreenProps {
  const { hangupCall, one, reconnectingCall, terminatedReason } = props;
  const { name, photo, uri } = peerOf(props);
  return {
    ...props,
    call: one?.call ?? null,
    remoteUri: uri,
    remoteDisplayName: name,
    photo,
    remoteUserAgent: one?.remoteUserAgent ?? null,
    terminatedReason: one?.failure ?? terminatedReason,
    awaitingUserCallStart: Boolean(one?.awaitsPlacing && !one.userStartedCall && !reconnectingCall),
    confirmStartCall: () => one?.confirmStart(),
    hangupCall: (reason) => (one ? one.hangup(reason) : hangupCall(null, reason)),
    callHasVideo: Boolean(one && !one.audioOnly),
    startVideo: () => void one?.startVideo(),
    switchCallView: () => one?.toggleView(),
  };
}

function peerOf({ ABContacts, callContact, callerName, one, targetUri }: CallProps): ShownPeer {
  const address = one?.address ?? targetUri;
  return shownPeer({
    address,
    identity: one?.call?.remoteIdentity ?? (callerName ? { uri: address, displayName: callerName } : null),
    contactName: callContact?.name ?? null,
    phoneBook: ABContacts,
  });
}

function drawPrompt(props: CallProps): ReactNode {
  const { one } = props;
  if (!one) return null;
  const { asksForCamera, audioOnly, call, upgrade } = one;
  const peer = peerOf(props);
  if (upgrade)
    return (
      <UpgradePrompt
        {...upgrade}
        name={peer.name || peer.uri || 'The other party'}
        flip={() => one.flipUpgrade()}
        cancel={() => one.cancelUpgrade()}
        enable={() => one.sendUpgrade()}
      />
    );
  if (!asksForCamera || audioOnly) return null;
  return (
    <IncomingCameraPrompt
      peer={peer}
      remoteVideo={call?.getRemoteStreams().find(hasVideo) ?? null}
      onAudio={() => one.stayUnseen()}
      onVideo={() => one.enableCamera()}
    />
  );
}
