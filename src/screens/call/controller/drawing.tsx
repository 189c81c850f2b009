import type { ReactNode } from 'react';
import { View } from 'react-native';
import { AudioCallBox } from '../AudioCallBox';
import type { CallScreenProps } from '../CallScreenProps';
import { LocalMedia } from '../LocalMedia';
import { CameraOpening } from '../preview/CameraOpening';
import { VideoBox } from '../video/VideoBox';
import { chosenScreen, type ScreenFacts } from './chosenScreen';
import { controllerOperations } from './controllerOperations';
import { hasVideo } from './controllerState';
import { IncomingCameraPrompt } from './IncomingCameraPrompt';
import { type ShownPeer, shownPeer } from './shownPeer';
import { UpgradePrompt } from './UpgradePrompt';

/** What the user sees of the call. */
export const drawing = controllerOperations({
  _draw(): ReactNode {
    return (
      <View style={{ flex: 1 }}>
        {this._drawScreen()}
        {this._drawPrompt()}
      </View>
    );
  },

  _drawScreen(): ReactNode {
    const screen = this._screenProperties();
    switch (chosenScreen(this._screenFacts())) {
      case 'opening':
        return <CameraOpening {...screen} />;
      case 'video':
        return <VideoBox {...screen} cameraInitiallyMuted={this.state.cameraInitiallyMuted} />;
      case 'preview':
        return <LocalMedia {...screen} localMedia={screen.localMedia!} media="video" />;
      case 'audio':
        return <AudioCallBox {...screen} />;
    }
  },

  _screenFacts(): ScreenFacts {
    const { localMedia, outgoingMediaIsVideo, reconnectingCall } = this.props;
    const { call } = this;
    const { audioOnly, callState, forceAudioView } = this.state;
    return {
      hasLocalMedia: localMedia !== null,
      showsAudio: audioOnly || forceAudioView,
      direction: call?.direction ?? 'outgoing',
      state: callState,
      reconnecting: reconnectingCall,
      wantsVideo: outgoingMediaIsVideo,
    };
  },

  _screenProperties(): CallScreenProps {
    const { localMedia, reconnectingCall, terminatedReason } = this.props;
    const { call } = this;
    const { audioOnly, failure, remoteUserAgent, userStartedCall } = this.state;
    const { name, photo, uri } = this._peer();
    return {
      ...this.props,
      call,
      remoteUri: uri,
      remoteDisplayName: name,
      photo,
      remoteUserAgent,
      localMedia,
      terminatedReason: failure ?? terminatedReason,
      awaitingUserCallStart: this._awaitsPlacing() && !userStartedCall && !reconnectingCall,
      confirmStartCall: this.confirmStartCall,
      hangupCall: this.hangupCall,
      callHasVideo: !audioOnly,
      startVideo: () => void this.startVideo(),
      switchCallView: this.toggleCallView,
    };
  },

  _peer(): ShownPeer {
    const { ABContacts, callContact, callerName } = this.props;
    const { call } = this;
    const { address } = this.state;
    return shownPeer({
      address,
      identity: call?.remoteIdentity ?? (callerName ? { uri: address, displayName: callerName } : null),
      contactName: callContact?.name ?? null,
      phoneBook: ABContacts,
    });
  },

  _drawPrompt(): ReactNode {
    const { call } = this;
    const { audioOnly, incomingCameraPrompt, upgrade } = this.state;
    const peer = this._peer();
    if (upgrade)
      return (
        <UpgradePrompt
          {...upgrade}
          name={peer.name || peer.uri || 'The other party'}
          flip={this.flipUpgradeCamera}
          cancel={this.onCancelUpgrade}
          enable={this.onEnableCamera}
        />
      );
    if (!incomingCameraPrompt || audioOnly) return null;
    return (
      <IncomingCameraPrompt
        peer={peer}
        remoteVideo={call?.getRemoteStreams().find(hasVideo) ?? null}
        onAudio={this.onIncomingCameraAudioOnly}
        onVideo={this.onIncomingCameraEnable}
      />
    );
  },

  toggleCallView(): void {
    if (!this.state.audioOnly) this.setState(({ forceAudioView }) => ({ forceAudioView: !forceAudioView }));
  },
});
