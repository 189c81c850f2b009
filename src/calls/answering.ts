import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { AnyCall, Call } from '../nuvrartc/types';
import { callEndReasons } from '../platform/callScreen';
import { phone } from '../platform/phone';
import { isTwoPersonCall } from './callKinds';
import type { AnswerOptions } from './CallManager';

/** Android may report one press twice. */
const SAME_PRESS_WITHIN_MS = 2000;

/** One answer reads as one numbered sequence in the log. */
const logStep = (callUUID: string, ...step: unknown[]): void =>
  timestampedLog(`[call] [ui] call_id=${callUUID}`, ...step);

export const answering = operations({
  /** The user answers on the notification, maybe before the call itself is here. The screen comes first. */
  async callKeepAcceptCall(
    callUUID: string,
    options: AnswerOptions & { event?: string; toUri?: string; fromUri?: string } = {},
  ): Promise<void> {
    const { event, fromUri, toUri, ...media } = options;
    const last = this._lastAcceptPress;
    if (last?.callUUID === callUUID && Date.now() - last.at < SAME_PRESS_WITHIN_MS)
      return logStep(callUUID, 'duplicate press ignored');
    this._lastAcceptPress = { callUUID, at: Date.now() };
    logStep(callUUID, '01 accept_pressed (callkeep)', options);
    if (this.unmounted) return;
    // Whoever hangs up or signs out meanwhile has answered nobody.
    const keeper = this.callKeeper;
    const isWanted = (): boolean => this.callKeeper === keeper && !keeper?._rejectedCalls.has(callUUID);
    const isConference = event === 'incoming_conference_request';
    const route = isConference ? '/conference' : '/call';
    logStep(callUUID, `04 route_change_${isConference ? 'conference' : 'call'}_requested (route-first)`);
    this.changeRoute(route, 'accept_call');
    logStep(callUUID, '05 route_change_returned');
    await this._yieldToEventLoop();
    if (!isWanted()) return logStep(callUUID, 'the answer was withdrawn');
    this.hideInternalAlertPanel('accept');
    logStep(callUUID, '02 alert_hidden');
    const target = isConference ? toUri : fromUri;
    if (target) this.setState({ targetUri: target });
    if (isConference && toUri) {
      const inviter = fromUri ?? '';
      const offered = { audio: media.audio !== false, video: media.video === true };
      this.incomingConference(callUUID, toUri, inviter, inviter, offered, 'push');
    }
    this.scheduleBackToForeground('callKeepAcceptCall:post-route');
    logStep(callUUID, '06 foreground_resumed');
    keeper?.stopWaiting(callUUID);
    const mayHear = await this.requestMicPermission('callKeepAcceptCall');
    logStep(callUUID, `08 mic_permission resolved allowed=${mayHear}`);
    if (!mayHear) {
      this.setState({ loading: null });
      this._leaveToOthers(callUUID);
      if (this._pushAcceptGate?.callUUID === callUUID) this._closePushAcceptGate('mic_permission_denied');
      if (this._mayGoHome()) this.changeRoute('/ready', 'mic_permission_denied');
      return;
    }
    if (media.video) {
      media.video = await this.requestCameraPermission();
      logStep(callUUID, `09 camera_permission resolved allowed=${media.video}`);
    }
    if (!isWanted()) return logStep(callUUID, 'the answer was withdrawn');
    logStep(callUUID, '10 callKeeper.acceptCall_invoked');
    keeper?.acceptCall(callUUID, media);
  },

  /** The user has answered, and the call is here. The answer leaves once the media are open. */
  async acceptCall(callUUID: string, { video: wantsVideo = true }: AnswerOptions = {}): Promise<void> {
    logStep(callUUID, '01 accept_pressed — User accepted', { video: wantsVideo });
    this._giveUpStart('another call was accepted');
    const call = findIncomingCall(this, callUUID);
    if (!call) return logStep(callUUID, 'the call is gone');
    if (this._arrivingCalls.has(call)) return logStep(callUUID, 'is answered as soon as the app follows it');
    if (!this._isParked(call)) this._cancelParkedCall('another call was accepted');
    const shown = this.callOnScreen;
    if (shown?.kind === 'answering' && shown.call.id !== callUUID) this.hangupCall(shown.call.id, 'accept_new_call');
    const { currentCall } = this.state;
    const video = Boolean(call.mediaTypes?.video && wantsVideo);
    if (!currentCall) {
      this.closeLocalMedia(); // of an ended call whose screen is still there
      this.setState({ incomingCall: call, terminatedReason: null });
      this._talkWith(call, video);
      logStep(callUUID, '04 route_change_call_requested (route-first)');
      this.changeRoute('/call', 'accept_call_early_route');
      this._followCallContact(); // else the screen begins to record whoever is never to be recorded
      logStep(callUUID, '05 route_change_returned');
      await this._yieldToEventLoop();
      if (this._idOnScreen() !== callUUID) return logStep(callUUID, 'nobody wants it any more');
    }
    this.hideInternalAlertPanel('accept');
    logStep(callUUID, '02 alert_hidden');
    this.scheduleBackToForeground('acceptCall:post-route');
    logStep(callUUID, '03 foreground_resumed');
    this.resetGoToReadyTimer();
    this.updateLoading(null, 'accept_call');
    if (this._isParked(call)) return logStep(callUUID, 'swap_park_duplicate');
    if (call.state === 'terminated') return logStep(callUUID, 'the caller has given up');
    if (currentCall) return this._swapCalls(call, video);
    this._applyContactCodecs(call.remoteIdentity.uri);
    void this.getLocalMedia({ audio: true, video }, null, callUUID);
    logStep(callUUID, '06 getLocalMedia_started');
  },

  /** Who accepts and then hangs up is not heard, whether the call is here already or not: it is refused then. */
  _withdrawAnswer(callUUID: string | null): void {
    const gate = this._pushAcceptGate;
    const id = callUUID ?? (this.callOnScreen ? null : (gate?.callUUID ?? null));
    const call = id && findIncomingCall(this, id);
    const hasGate = gate !== null && id === gate.callUUID;
    const isAwaited = hasGate || (id !== null && this.callKeeper?.awaitedCalls.includes(id));
    if (!id || (call ? call.state !== 'incoming' : !isAwaited)) return;
    if (hasGate) this._closePushAcceptGate('withdrawn');
    void phone.keyValue.remove(`pendingAction:${id}`).catch(() => undefined);
    this.callKeeper?.rejectCall(id);
  },

  /** Neither answered nor refused: the caller may still reach another phone. Here it is missed. */
  _leaveToOthers(callUUID: string): void {
    this.callKeeper?.endCall(callUUID, callEndReasons.unanswered);
    this._endRinging(callUUID, 'left to others');
  },

  /** Here, and what was opened for the answer closes. The call may go on ringing elsewhere, and be missed later. */
  _endRinging(callUUID: string, why: string): void {
    if (this._prewarmedMicCallUUID === callUUID) this._closePrewarmedMicStream(why);
    this._closePrewarmedCall(callUUID, why);
    if (this.state.incomingCall?.id === callUUID)
      this.setState({ incomingCall: this._ringsElse(callUUID), incomingCallUUID: null });
  },

  callKeepRejectCall(callUUID: string): void {
    timestampedLog('[call]', callUUID, 'refused on the notification');
    this.hideInternalAlertPanel('reject');
    this.callKeeper?.rejectCall(callUUID);
  },

  /** Comes from the call manager, for a call that still rings. */
  rejectCall(callUUID: string): void {
    timestampedLog('User rejected [call]', callUUID);
    const call = findIncomingCall(this, callUUID);
    this._unmissedCalls.add(callUUID);
    if (call) this._unmissedCalls.add(call._callId);
    if (!this._ringsElse(callUUID)) this.hideInternalAlertPanel('reject');
    if (call && this._isParked(call)) this._cancelParkedCall('rejected');
    else if (call && call.state !== 'terminated') call.terminate();
    if (this.state.incomingCall?.id === callUUID) this.updateLoading(null, 'rejected');
    this._endRinging(callUUID, 'rejected');
    if (this._mayGoHome()) this.changeRoute('/ready', 'rejected');
  },

  /** For a call that the user, or a rule, has refused, or that somebody has answered; by call UUID or SIP call id. */
  _wasDeclinedNotMissed(id: string): boolean {
    return this._unmissedCalls.has(id);
  },

  /** The call of somebody else who may disturb. */
  _ringsElse(callUUID: string): Call | null {
    const isHeard = (call: AnyCall): call is Call =>
      isTwoPersonCall(call) &&
      call.state === 'incoming' &&
      call.id !== callUUID &&
      !this._silencedCalls.has(call.id) &&
      !this.callKeeper!.isDecided(call.id);
    return [...(this.callKeeper?._calls.values() ?? [])].find(isHeard) ?? null;
  },
});

function findIncomingCall(root: Nuvra, callUUID: string): Call | null {
  const call = root.callKeeper?._calls.get(callUUID);
  return call && isTwoPersonCall(call) ? call : null;
}
