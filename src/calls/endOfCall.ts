import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { closesChat, newRoomNumber, redialOptions, ringingCallToKeep, type RoutePlan } from '../core/routeRules';
import { isCallRoute, type Route, type RouteChangeReason } from '../core/routes';
import { isConferenceUri } from '../foundation/addresses';
import { timestampedLog } from '../foundation/log';
import { noticeSleep } from '../foundation/sleep';
import { phone } from '../platform/phone';
import { asIn, isConferenceCall } from './callKinds';

/** Time for the network to come back. */
const REDIAL_AFTER_MS = 5000;

/** What a move to the home screen does with the call that it leaves behind. */
export const endOfCall = operations({
  /** Answers whether the user really goes home. */
  _leaveCall(plan: RoutePlan, reason: RouteChangeReason): boolean {
    const from = this.currentRoute;
    phone.sounds.cancelVibration();
    if (plan === 'keep the other calls') {
      timestampedLog('[app] Change route cancelled because we still have calls');
      return false;
    }
    if (plan === 'end the call') {
      this._giveUpStart(reason);
      forgetEndedCall(this, reason);
    } else this._redialLostCall(plan === 'redial in place');
    closeCallScreen(this, from, reason);
    if (reason === 'escalate_to_conference' && isCallRoute(from)) {
      startEscalatedConference(this); // its screen is there at once: nobody passes by home
      return false;
    }
    if (plan !== 'redial in place') return true;
    timestampedLog('[app] Route kept at', from, '(media-loss reconnect — staying on call screen):', reason);
    return false;
  },

  _redialLostCall(screenStays: boolean): void {
    timestampedLog(
      '[app] [media-loss] reconnect branch: currentRoute=',
      this.currentRoute,
      `keepCallRouteForReconnect=${screenStays}`,
    );
    const call = this.state.currentCall!;
    const target = call.remoteIdentity.uri.toLowerCase();
    const asked = redialOptions(this.outgoingMedia, call.getLocalStreams());
    // Whoever has answered with sound alone is not asked for a picture again.
    const hasPicture = this._callOfTwo?.id !== call.id || this._callOfTwo.pictures.hasVideo;
    const options = { ...asked, video: asked.video && hasPicture, ...asIn(call) };
    this._lostVisit = isConferenceCall(call) ? this._visit : null;
    this.exitContactSelectMode();
    this.setState({
      outgoingCallUUID: null,
      currentCall: null,
      reconnectingCall: true,
    });
    this._cancelRedial?.();
    const hasSlept = noticeSleep(REDIAL_AFTER_MS);
    this._cancelRedial = this.owned.after(REDIAL_AFTER_MS, () => {
      // The user may have hung up, taken another call or signed out meanwhile.
      if (!this.state.reconnectingCall || this.callOnScreen || !this.state.accountId || this.signOut) return;
      if (hasSlept()) return giveUpRedial(this);
      // Who didn't want this talk recorded is not asked again in the middle of it, and what was begun by hand goes on.
      const callUUID = phone.crypto.uuid();
      const answer = this._recordingAnswers.get(call.id);
      if (answer) this._recordingAnswers.set(callUUID, answer);
      if (isConferenceUri(target, this.state.defaultConferenceDomain))
        void this.callKeepStartConference(target, options);
      else void this.callKeepStartCall(target, { ...options, callUUID });
    });
  },
});

function forgetEndedCall(root: Nuvra, reason: RouteChangeReason): void {
  const kept = ringingCallToKeep(root.state.incomingCall, reason, root._terminatedCalls);
  if (kept && reason !== 'user_hangup_call')
    timestampedLog(
      `[call] changeRoute /ready (${reason}) —`,
      'holding still-ringing incoming call',
      kept.id,
      'instead of discarding it',
    );
  root.exitContactSelectMode();
  root.setState({
    outgoingCallUUID: null,
    currentCall: null,
    callContact: null,
    inviteContacts: false,
    sourceContact: null,
    incomingCall: kept,
    reconnectingCall: false,
  });
  // Home lies under a room that is on its way, and the user may read there.
  if (!closesChat(reason) || root.state.audioConfConnecting) return;
  root.setState({ selectedContact: null, contactMessages: [] });
}

/** Hours later, nobody expects the phone to call by itself. */
function giveUpRedial(root: Nuvra): void {
  root.setState({ reconnectingCall: false });
  if (isCallRoute(root.currentRoute)) root.changeRoute('/ready', 'connection_failed');
}

function closeCallScreen(root: Nuvra, from: Route | null, reason: RouteChangeReason): void {
  const leavesCall = isCallRoute(from);
  if (leavesCall && reason !== 'user_hangup_call') root.stopRingback();
  if (leavesCall || reason === 'user_hangup_call' || reason === 'no_more_calls') root.audioManagerStop();
  if (leavesCall) root.closeLocalMedia();
  if (reason === 'no_more_calls') {
    root.updateLoading(null, 'incoming_call');
    root.setState({ incomingCallUUID: null, terminatedReason: null });
  }
}

/** The call's people meet again in a room of their own. */
function startEscalatedConference(root: Nuvra): void {
  const { audio = true, muted = false, video = true } = root.outgoingMedia ?? {};
  const participants = root.participantsToInvite;
  root.participantsToInvite = [];
  void root.callKeepStartConference(`${newRoomNumber()}@${root.state.defaultConferenceDomain}`, {
    audio,
    video,
    muted,
    participants,
    skipHistory: true,
  });
}
