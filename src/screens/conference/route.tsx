import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import type { RoomLinkSettings } from '../../conference/ShareConferenceLinkModal';
import { isConferenceCall } from '../../calls/callKinds';
import { Conference } from './Conference';
import { operations } from '../../core/operations';

export const conferenceRoute = operations({
  conference(): ReactNode {
    const { callOnScreen, state } = this;
    const call = callOnScreen?.kind === 'current' && isConferenceCall(callOnScreen.call) ? callOnScreen.call : null;
    // Between a lost conference and the next one, the room keeps its screen.
    if (call) this._lastConferenceId = call.id;
    else if (callOnScreen?.kind === 'starting') this._lastConferenceId = callOnScreen.callUUID;
    return (
      <>
        {this._showsHomeUnderRoom ? (
          <View style={[StyleSheet.absoluteFill, this._bodyPadding()]}>{this.ready()}</View>
        ) : null}
        <Conference
          key={this._lastConferenceId}
          targetUri={state.targetUri}
          callUUID={this._lastConferenceId}
          currentCall={call}
          proposedMedia={this.outgoingMedia}
          participantsToInvite={state.participantsToInvite}
          localMedia={state.localMedia}
          connection={state.connection}
          account={state.account}
          registrationState={state.registrationState}
          iceServers={state.iceServers}
          reconnectingCall={state.reconnectingCall}
          isAboveLock={this.phoneWasLocked}
          terminatedReason={state.terminatedReason}
          callContact={state.callContact}
          skipCountdown={this.pendingConferenceSkipCountdown}
          countdownSkipped={this._countdownSkipped}
          visit={this._visit}
          callState={(call && state.callsState[call.id]) ?? null}
          enableFullScreen={this.enableFullScreen}
          disableFullScreen={this.disableFullScreen}
          systemMessage={state.navbarSystemMessage}
          muted={state.muted}
          toggleMute={this.toggleMute}
          lookupContact={this.lookupContact}
          inviteToConferenceFunc={this.inviteToConference}
          goBackFunc={this.goBackToHomeFromConference}
          linkSettings={this._roomLinkSettings()}
          hangupCall={this.hangupCall}
          startRingback={this.startRingback}
          stopRingback={this.stopRingback}
          setAudioConferenceConnecting={this._setAudioConferenceConnecting}
          applyVideoEncoderParamsToPc={this.applyVideoEncoderParamsToPc}
          availableAudioDevices={state.availableAudioDevices}
          selectedAudioDevice={state.selectedAudioDevice}
          selectAudioDevice={(type) => void this.selectAudioDevice(type)}
          isLandscape={this.isLandscape}
          isTablet={state.isTablet}
          isFolded={this._uiIsFolded()}
          insets={this.state.insets}
        />
      </>
    );
  },

  /** While a room without pictures connects. Above the phone's lock nobody looks around there. */
  get _showsHomeUnderRoom(): boolean {
    return this.currentRoute === '/conference' && this.state.audioConfConnecting && !this.phoneWasLocked;
  },

  _roomLinkSettings(): RoomLinkSettings {
    const { conferenceSettings, nuvraDomain, publicUrl } = this.state;
    return { conferenceSettings, nuvraDomain, publicUrl, notify: this.postSystemNotification };
  },

  _countdownSkipped(): void {
    this.pendingConferenceSkipCountdown = false;
  },

  _setAudioConferenceConnecting(connecting: boolean, cancel?: () => void): void {
    this._cancelConnectingConference = cancel;
    if (connecting !== this.state.audioConfConnecting) this.setState({ audioConfConnecting: connecting });
  },
});
