import type { ReactNode } from 'react';
import { phone } from '../../platform/phone';
import { Call } from './controller/Call';
import type { CallProps } from './controller/CallProps';
import { operations } from '../../core/operations';

/** The screen of a call between two people: its controller with all that it needs. */
export const callRoute = operations({
  call(): ReactNode {
    const properties = this._callProperties();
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
    if (!shown || this.currentRoute !== '/call') return;
    const address = shown.kind === 'starting' ? this.state.targetUri : shown.call.remoteIdentity.uri;
    const hasCalled = shown.kind === 'current' && shown.call.direction === 'incoming';
    const contact = hasCalled ? this._callerAt(address) : this.lookupContact(address);
    if (contact && contact !== this.state.callContact) this.setState({ callContact: contact });
  },

  _callProperties(): CallProps {
    const { state } = this;
    const callOfTwo = this._shownCallOfTwo();
    const call = callOfTwo?.call;
    return {
      callOfTwo,
      callUUID: this._idOnScreen(),
      targetUri: state.targetUri,
      localMedia: state.localMedia,
      phoneBook: state.contacts,
      callContact: state.callContact,
      callState: (call && state.callsState[call.id]) ?? null,
      reconnectingCall: state.reconnectingCall,
      terminatedReason: state.terminatedReason,
      pushAcceptInProgress: state.pushAcceptInProgress,
      callerName: state.remoteDisplayName,
      systemMessage: state.navbarSystemMessage,
      hangupCall: (reason) => this.hangupCall(callOfTwo?.id ?? null, reason),
      goBackFunc: this.goBackToHomeFromCall,
      // They name everybody whom the user knows.
      showLogs: () => (this.phoneWasLocked ? this._hideAboveLock() : void this.showLogs()),
      shareLocationFromCall: this.shareLocationFromCall,
      requestLocationFromCall: this.requestLocationFromCall,

      muted: state.muted,
      toggleMute: this.toggleMute,
      callKeepSendDtmf: this.callKeepSendDtmf,
      availableAudioDevices: state.availableAudioDevices,
      audioInputs: state.audioInputs,
      selectedAudioDevice: state.selectedAudioDevice,
      selectAudioDevice: (type) => void this.selectAudioDevice(type),

      saveVideoCallPrefs: (address, preferences) => void this.saveVideoCallPrefs(address, preferences),
      enableFullScreen: this.enableFullScreen,
      disableFullScreen: this.disableFullScreen,

      accountId: state.accountId,
      defaultConferenceDomain: state.defaultConferenceDomain || phone.deployment.conferenceDomain,
      // Receivers of something shared are nobody to talk to.
      selectedContacts: this.sharingAction ? [] : state.selectedContacts,
      sendMessage: this.sendMessage,
      escalateToConference: this.escalateToConference,
      finishInvite: this.finishInviteToConference,

      insets: state.insets,
      recordsCalls: state.accountSetting['rtp']?.['enableAudioRecording'] === true,
      recordingAnswers: this._recordingAnswers,
      saveCallRecording: this.saveCallRecording,

      isLandscape: this.isLandscape,
      isTablet: state.isTablet,
      isFolded: this._uiIsFolded(),

      getZrtpSession: this.getZrtpSession,
      markZrtpVerified: this.markZrtpVerified,
      resetContactZrtp: this.resetContactZrtp,
    };
  },
});
