import type { ReactNode } from 'react';
import { ConferenceRequestModal } from '../../calls/ConferenceRequestModal';
import type { HangupReason } from '../../calls/hangupReasons';
import { ScreenShareRequestModal } from '../../calls/ScreenShareRequestModal';
import type { LocalProperties } from '../../contacts/contact';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import type { Call as TwoCall } from '../../nuvrartc/types';
import { phone } from '../../platform/phone';
import { Call } from './controller/Call';
import { Preview } from './Preview';
import { endRecording, tellRecording } from './recording/useCallRecording';

/** What every screen of a call gets. The controller hands it on as it is: what a screen misses is added here. */
const callSurroundings = (root: Nuvra, call: TwoCall | null) => ({
  /** Also of one that is still to be placed. */
  callUUID: root._idOnScreen(),
  callContact: root.state.callContact,
  /** How long the call has been going on. */
  callState: (call && root.state.callsState[call.id]) ?? null,
  /** The root's present message to the user. */
  systemMessage: root.state.navbarSystemMessage,
  pushAcceptInProgress: root.state.pushAcceptInProgress,
  /** To the chat with the other side. */
  goBackFunc: root.goBackToHomeFromCall,
  /** They name everybody whom the user knows. */
  showLogs: (): void => (root.phoneWasLocked ? root._hideAboveLock() : void root.showLogs()),
  /** The dialogs in which places are shared and asked for, over the chat with the other side. */
  shareLocationFromCall: root.shareLocationFromCall,
  requestLocationFromCall: root.requestLocationFromCall,

  muted: root._isCallMuted(),
  toggleMute: root.toggleMute,
  callKeepSendDtmf: root.callKeepSendDtmf,
  availableAudioDevices: root.state.availableAudioDevices,
  audioInputs: root.state.audioInputs,
  selectedAudioDevice: root.state.selectedAudioDevice,
  selectAudioDevice: (type: string): void => void root.selectAudioDevice(type),

  /** How the user likes the pictures of calls with somebody. */
  saveVideoCallPrefs: (address: string, preferences: NonNullable<LocalProperties['videoCallPrefs']>): void =>
    void root.saveVideoCallPrefs(address, preferences),
  enableFullScreen: root.enableFullScreen,
  disableFullScreen: root.disableFullScreen,

  /** The user's own address. */
  accountId: root.state.accountId,
  defaultConferenceDomain: root.state.defaultConferenceDomain || phone.deployment.conferenceDomain,
  /** Whom the user has chosen for a conference. Receivers of something shared are nobody to talk to. */
  selectedContacts: root.sharingAction ? [] : root.state.selectedContacts,
  sendMessage: root.sendMessage,
  /** Ends the call, and meets its people and these others in a room. */
  escalateToConference: root.escalateToConference,
  /** Nobody is chosen any more. */
  finishInvite: root.finishInviteToConference,

  /** What the system's bars and the phone's own camera cover of the window. */
  insets: root.state.insets,
  isLandscape: root.isLandscape,
  isTablet: root.state.isTablet,
  isFolded: root._uiIsFolded(),

  /** The user wants all calls recorded. */
  recordsCalls: root.state.accountSetting['rtp']?.['enableAudioRecording'] === true,
  /** By call UUID: whether the user has agreed to a recording. */
  recordingAnswers: root._recordingAnswers,
  saveCallRecording: root.saveCallRecording,

  /** Null: the two phones have no keys of their own for the call. */
  getZrtpSession: root.getZrtpSession,
  markZrtpVerified: root.markZrtpVerified,
  resetContactZrtp: root.resetContactZrtp,
});
export type CallSurroundings = ReturnType<typeof callSurroundings>;

function callProperties(root: Nuvra) {
  const { state } = root;
  const callOfTwo = root._shownCallOfTwo();
  return {
    ...callSurroundings(root, callOfTwo?.call ?? null),
    /** Null as long as an accepted call is only announced. */
    callOfTwo,
    /** Who is announced: address and name. */
    targetUri: state.targetUri,
    callerName: state.remoteDisplayName,
    phoneBook: state.contacts,
    localMedia: state.localMedia,
    /** A lost call is placed again. */
    reconnectingCall: state.reconnectingCall,
    terminatedReason: state.terminatedReason,
    hangupCall: (reason: HangupReason): void => root.hangupCall(callOfTwo?.id ?? null, reason),
  };
}
export type CallProps = ReturnType<typeof callProperties>;

/** The screen of a call between two people: its controller with all that it needs. */
export const callRoute = operations({
  call(): ReactNode {
    const properties = callProperties(this);
    return (
      <>
        <Call key={properties.callOfTwo?.id ?? this._pushAcceptGate?.callUUID} {...properties} />
        {this._drawCallRequests()}
      </>
    );
  },

  /** The call's own contact, whichever chat was open when it began. */
  _followCallContact(): void {
    const shown = this.callOnScreen;
    if (!shown) return;
    const address = shown.kind === 'starting' ? this.state.targetUri : shown.call.remoteIdentity.uri;
    const hasCalled = shown.kind !== 'starting' && shown.call.direction === 'incoming';
    const contact = hasCalled ? this._callerAt(address) : this.lookupContact(address);
    if (!contact) return;
    tellRecording(this.state.currentCall, { callContact: contact });
    if (this.currentRoute === '/call' && contact !== this.state.callContact) this.setState({ callContact: contact });
  },

  /** Whoever turns it off has left the screen of their call for that, and believes that nothing runs any more. */
  _endAutomaticRecording(): void {
    tellRecording(this.state.currentCall, { recordsCalls: false });
  },

  _endCallRecording(): void {
    endRecording(this.state.currentCall);
  },

  /** What the other side of a call asks, wherever the user is meanwhile. */
  _drawCallRequests(): ReactNode {
    const { conferenceRequestModal, screenShareRequestModal } = this.state;
    const { fromUri } = screenShareRequestModal;
    const name = fromUri ? this.lookupContact(fromUri)?.name : null;
    return (
      <>
        <ConferenceRequestModal
          show={conferenceRequestModal.show}
          fromUri={conferenceRequestModal.fromUri}
          onAccept={this._acceptConferenceRequest}
          onDecline={this._declineConferenceRequest}
          close={this._closeConferenceRequestModal}
        />
        <ScreenShareRequestModal
          show={screenShareRequestModal.show}
          fromUri={fromUri}
          fromName={name ?? null}
          onAccept={this._acceptScreenShareRequest}
          onDecline={this._declineScreenShareRequest}
          close={this._closeScreenShareRequestModal}
        />
      </>
    );
  },
});

/** The user's own camera and microphone, before anybody is called. */
export const previewRoute = operations({
  startPreview(): void {
    void this.getLocalMedia({ audio: true, video: true }, '/preview');
  },

  preview(): ReactNode {
    const { cameraDevice, micDevice } = this.state.accountSetting['device'] ?? {};
    return (
      <Preview
        localMedia={this.state.localMedia}
        isLandscape={this.isLandscape}
        systemMessage={this.state.navbarSystemMessage}
        hangupCall={this.hangupCall}
        setDevice={(device) => void this.setDevice(device)}
        selectedDevices={{ camera: idOf(cameraDevice), mic: idOf(micDevice) }}
      />
    );
  },
});

const idOf = (chosen: unknown): string | null => {
  const { deviceId } = Object(chosen) as { deviceId?: unknown };
  return typeof deviceId === 'string' ? deviceId : null;
};
