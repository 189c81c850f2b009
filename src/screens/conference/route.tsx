import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { isConferenceCall } from '../../calls/callKinds';
import type { RoomLinkSettings } from '../../conference/ShareConferenceLinkModal';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import type { ConferenceCall } from '../../nuvrartc/types';
import { Conference } from './Conference';
import { recordingOf } from './useRecording';

/** What a running conference's screen needs of the app. */
const roomSurroundings = (root: Nuvra) => ({
  /** The root's present message to the user. */
  systemMessage: root.state.navbarSystemMessage,
  muted: root._isCallMuted(),
  toggleMute: root.toggleMute,
  lookupContact: root.lookupContact,
  inviteToConferenceFunc: root.inviteToConference,
  goBackFunc: root.goBackToHomeFromConference,
  linkSettings: root._roomLinkSettings(),
  isLandscape: root.isLandscape,
  insets: root.state.insets,
});

const roomProperties = (root: Nuvra, currentCall: ConferenceCall | null) => ({
  ...roomSurroundings(root),
  /** Of a call by its id: the user may mute the microphone a moment before it is sent. */
  isMuted: root._isCallMuted,
  /** The room being entered. */
  targetUri: root.state.targetUri,
  /** The id of its conference. */
  callUUID: root._lastConferenceId,
  /** Running already when the screen comes back to it. */
  currentCall,
  /** Null until the room is being joined. */
  visit: root._visit,
  /** How long the user has been there. */
  callState: (currentCall && root.state.callsState[currentCall.id]) ?? null,
  proposedMedia: root.outgoingMedia,
  participantsToInvite: root.state.participantsToInvite,
  localMedia: root.state.localMedia,
  connection: root.state.connection,
  account: root.state.account,
  registrationState: root.state.registrationState,
  iceServers: root.state.iceServers,
  reconnectingCall: root.state.reconnectingCall,
  /** The phone is locked: no home screen lies under the room. */
  isAboveLock: root.phoneWasLocked,
  hideAboveLock: root._hideAboveLock,
  terminatedReason: root.state.terminatedReason,
  callContact: root.state.callContact,
  /** The user has agreed to this conference in a call just now. */
  skipCountdown: root.pendingConferenceSkipCountdown,
  countdownSkipped: root._countdownSkipped,
  enableFullScreen: root.enableFullScreen,
  disableFullScreen: root.disableFullScreen,
  hangupCall: root.hangupCall,
  startRingback: root.startRingback,
  stopRingback: root.stopRingback,
  /** While it is true, the home screen stays in view, and offers to cancel. */
  setAudioConferenceConnecting: root._setAudioConferenceConnecting,
  applyVideoEncoderParamsToPc: root.applyVideoEncoderParamsToPc,
  availableAudioDevices: root.state.availableAudioDevices,
  selectedAudioDevice: root.state.selectedAudioDevice,
  selectAudioDevice: (type: string): void => void root.selectAudioDevice(type),
  isTablet: root.state.isTablet,
  isFolded: root._uiIsFolded(),
});
export type ConferenceProps = ReturnType<typeof roomProperties>;

export const conferenceRoute = operations({
  conference(): ReactNode {
    const { callOnScreen } = this;
    const call = callOnScreen?.kind === 'current' && isConferenceCall(callOnScreen.call) ? callOnScreen.call : null;
    // Between a lost conference and the next one, the room keeps its screen.
    if (call) this._lastConferenceId = call.id;
    else if (callOnScreen?.kind === 'starting') this._lastConferenceId = callOnScreen.callUUID;
    return (
      <>
        {this._showsHomeUnderRoom ? (
          <View style={[StyleSheet.absoluteFill, this._bodyPadding()]}>{this.ready()}</View>
        ) : null}
        <Conference key={this._lastConferenceId} {...roomProperties(this, call)} />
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

  _endRoomRecording(): void {
    if (this._visit) void recordingOf({ visit: this._visit }).stop();
  },

  _countdownSkipped(): void {
    this.pendingConferenceSkipCountdown = false;
  },

  _setAudioConferenceConnecting(connecting: boolean, cancel?: () => void): void {
    this._cancelConnectingConference = cancel;
    if (connecting !== this.state.audioConfConnecting) this.setState({ audioConfConnecting: connecting });
  },
});
