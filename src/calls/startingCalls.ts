import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { RouteChangeReason } from '../core/routes';
import { cleanDialHandle } from '../foundation/addresses';
import { timestampedLog } from '../foundation/log';
import type { Call } from '../nuvrartc/types';
import { callEndReasons } from '../platform/callScreen';
import { phone } from '../platform/phone';
import { answerInstead, findCallFrom } from './callingBack';
import { TwoPersonCall } from './ofTwo/TwoPersonCall';
import type { OutgoingConferenceOptions, OutgoingCallOptions } from './outgoingMedia';

/** The sound of the call begins once the screen is there. */
const START_SOUND_AFTER_MS = 100;
/** The server has to say something by then. */
const PROGRESS_WITHIN_MS = 60_000;
const OFFER_SETTINGS_AFTER_MS = 2000;
const MEDIA_WITHIN_MS = 10_000;

/** From the press on a call button until the server has the call. */
export const startingCalls = operations({
  /** Checks, permissions and media, with the call screen on the way. Whatever ends the start ends it for good. */
  async callKeepStartCall(target: string, options: OutgoingCallOptions): Promise<void> {
    this.resetGoToReadyTimer();
    const media = { ...options, callUUID: options.callUUID ?? phone.crypto.uuid() };
    const { callUUID } = media;
    const typed = cleanDialHandle(target).trim().toLowerCase();
    const targetUri = typed.includes('@') ? typed : `${typed}@${this.state.defaultDomain}`;
    if (this.state.currentCall) {
      // One call at a time: who wants to leave this one hangs up first.
      timestampedLog('[call]', targetUri, 'is not called during another call');
      this.callKeeper?.endCall(callUUID, callEndReasons.failed);
      return this.goBackToCall();
    }
    const theirs = findCallFrom(this, targetUri);
    if (!theirs && this._pstnGateBlocks(targetUri)) {
      this.callKeeper?.endCall(callUUID, callEndReasons.failed);
      return;
    }
    this._rememberDialled(targetUri, media.video);
    if (theirs) return answerInstead(this, theirs, media);
    this._leaveOtherCalls('another call was started', media);
    this.closeLocalMedia(); // of an ended call whose screen is still there
    this.outgoingMedia = media;
    this.setState(({ reconnectingCall, selectedContact }) => ({
      targetUri,
      callContact: selectedContact,
      outgoingCallUUID: callUUID,
      terminatedReason: null,
      loading: null,
      reconnectingCall: Boolean(media.reconnect) && reconnectingCall,
    }));
    if (media.muted) this.toggleMute(callUUID, true);
    const atOnce = Boolean(media.skipCountdown || media.reconnect);
    this._beginCallOfTwo(TwoPersonCall.dialled(this, { id: callUUID, target: targetUri, video: media.video, atOnce }));
    void this.addHistoryEntry(targetUri, callUUID, 'outgoing');
    this.changeRoute('/call', 'callKeepStartCall');

    if (!(await mayStart(this, targetUri, media))) return;
    this.respawnConnection();
    this.startCallWhenReady(targetUri, media);
    this._session.after(PROGRESS_WITHIN_MS, () => {
      const { currentCall } = this.state;
      if (currentCall?.id !== callUUID || currentCall.state !== 'progress') return;
      currentCall._nuvraTimedOut = true;
      this.hangupCall(callUUID, 'timeout');
    });
  },

  startCallWhenReady(
    targetUri: string,
    options: OutgoingConferenceOptions & { conference?: boolean; domain?: string | null },
  ): void {
    const conference = Boolean(options.conference);
    this.resetGoToReadyTimer();
    this.backToForeground();
    phone.events.emit('NuvraCallStarting', { targetUri, direction: 'outgoing', conference });
    if (conference) this.startConference(targetUri, options);
    else this.startCall(targetUri, options);
  },

  /** It is placed once the media are open. */
  startCall(targetUri: string, { callUUID, video }: OutgoingCallOptions): void {
    this._session.after(START_SOUND_AFTER_MS, () => {
      if (this.callOnScreen) this.audioManagerStart();
    });
    this._applyContactCodecs(targetUri);
    void this.getLocalMedia({ audio: true, video }, '/call', callUUID);
    const giveUp = async (): Promise<void> => {
      const isAsked = await asksForMedia(video); // whoever still reads the phone's question may yet allow it
      const { localMedia, outgoingCallUUID, registrationState } = this.state;
      if (callUUID !== outgoingCallUUID || this.callOnScreen?.kind !== 'starting' || localMedia) return;
      if (isAsked) this._session.after(MEDIA_WITHIN_MS, () => void giveUp());
      else if (registrationState === 'registered') this.hangupCall(callUUID!, 'local_media_timeout');
    };
    this._session.after(MEDIA_WITHIN_MS, () => void giveUp());
  },

  /** The call is on its way. */
  outgoingCall(call: Call): void {
    this._followCall(call);
    this.setState({ currentCall: call });
    this.callKeeper?.startOutgoingCall(call);
    this.updateLoading(null, 'outgoing_call');
    const { uri } = call.remoteIdentity;
    if (uri === this.state.accountId) this.setNativeActiveCall(uri);
  },

  /** One call at a time: whoever calls or enters a room leaves the call, the room or the start that there was. */
  _leaveOtherCalls(why: string, { reconnect }: Pick<OutgoingCallOptions, 'reconnect'>): void {
    const { callOnScreen } = this;
    this._cancelParkedCall(why);
    if (!reconnect) for (const callUUID of this.callKeeper?.awaitedCalls ?? []) this._withdrawAnswer(callUUID);
    if (callOnScreen && callOnScreen.kind !== 'starting') this.hangupCall(callOnScreen.call.id, 'accept_new_call');
    else if (!reconnect) this._giveUpStart(why);
  },

  /** A start that no call carries yet, and a redial that is still to come, end here; what was opened for them closes. */
  _giveUpStart(why: string): void {
    const { callOnScreen } = this;
    this._cancelRedial?.();
    this.setState({ reconnectingCall: false });
    if (callOnScreen?.kind !== 'starting') return;
    timestampedLog('[call]', callOnScreen.callUUID, 'is not placed:', why);
    this.callKeeper?.endCall(callOnScreen.callUUID, callEndReasons.failed);
    this.setState({ outgoingCallUUID: null });
    this.audioManagerStop();
    this.closeLocalMedia();
  },

  /** Whoever goes back before the call is placed does not want it: nobody must hear an open microphone. */
  _leaveStartBehind(): void {
    if (this.callOnScreen?.kind !== 'starting') return;
    this._autodialerStop('manual hangup (back)');
    this._giveUpStart('the user went back');
  },

  _leaveStart(reason: RouteChangeReason): void {
    this.setState({ loading: null });
    this.changeRoute('/ready', reason);
  },
});

async function asksForMedia(video: boolean): Promise<boolean> {
  const needed = video ? (['microphone', 'camera'] as const) : (['microphone'] as const);
  return (await Promise.all(needed.map((device) => phone.permissions.check(device)))).includes('denied');
}

/** Asks for whatever the call needs, while the user may change their mind. */
async function mayStart(root: Nuvra, targetUri: string, media: OutgoingCallOptions): Promise<boolean> {
  const isWanted = (): boolean => !root.unmounted && root.state.outgoingCallUUID === media.callUUID;
  const hasNumber = await root.ensurePstnCallerIdCaptured(targetUri);
  if (!isWanted()) return false;
  if (!hasNumber) {
    root._leaveStart('phone_permission_denied');
    root.setState({ showSetCallerIdModal: true });
    return false;
  }
  const mayHear = await root.requestMicPermission('callKeepStartCall');
  if (!isWanted()) return false;
  if (!mayHear) {
    root._leaveStart('mic_permission_denied');
    root._session.after(OFFER_SETTINGS_AFTER_MS, () => root.openAppSettings('Microphone permission must be allowed'));
    return false;
  }
  if (media.video) media.video = await root.requestCameraPermission();
  return isWanted();
}
