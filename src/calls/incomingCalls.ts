import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import type { Call, CallEvents } from '../nuvrartc/types';
import { callEndReasons } from '../platform/callScreen';
import { phone } from '../platform/phone';
import { answerInstead, isSameCaller, offerPicture } from './callingBack';
import { prewarmCall } from './prewarming';

/** A call can't wait any longer: then it rings, whoever it is. */
const KNOWN_WITHIN_MS = 15_000;

type Media = { audio: boolean; video: boolean };
type EarlyAnswer = 'accept_audio' | 'accept_video';

/** A call comes on two roads, by push and over the connection, in any order. Both ask the same rules. */
export const incomingCalls = operations({
  /**
   * A call may have started the app: without the user's settings and people nobody could be told from anybody else. While
   * these come to a new phone, it would ring for nobody. Whom the user has answered, nothing refuses or silences any more.
   */
  _knowsCallers(isAnswered = (): boolean => false): Promise<boolean> {
    return this._waitUntil(() => {
      const { _setupDndActive, accountId, contactsLoaded } = this.state;
      const hasSettings = accountId !== '' && accountId === this._accountSettingId;
      return hasSettings && (isAnswered() ? contactsLoaded : !_setupDndActive && this._knowsPeople());
    }, KNOWN_WITHIN_MS);
  },

  /** A call has arrived over the connection: the phone rings, unless the user has decided already. */
  async incomingCallFromWebSocket(call: Call, media: Media): Promise<void> {
    const keeper = this.callKeeper;
    if (this.unmounted || !keeper) return;
    call.mediaTypes = media;
    this._reviveCall(call.id);
    keeper.addWebsocketCall(call);
    this._clearFcmWssHealthcheck(call.id, 'wss_call_arrived');
    const end = watchEnd(call);
    const { _arrivingCalls } = this;
    _arrivingCalls.add(call);
    const answer = await takeEarlyAnswer(call.id);
    const isAccepted = (): boolean => answer !== null || keeper._acceptedCalls.has(call.id);
    const [isPhoneSilent] = await Promise.all([isOsDndOn(), this._knowsCallers(isAccepted)]);
    _arrivingCalls.delete(call);
    // The connection was lost meanwhile, or the account has left: others look after the call then.
    if (this.unmounted || keeper._calls.get(call.id) !== call) return;
    const change = end();
    const caller = call.remoteIdentity.uri;
    const isWanted = isAccepted();
    if (!isWanted && this._refusesCall(call)) return;
    if (change) return missCall(this, call, change);
    if (leaveToOwnCall(this, call) || isDecided(this, call)) return;
    const silence = isWanted || callsSomebody(this, caller) ? null : this._silenceFor(caller, isPhoneSilent);
    if (silence && phone.device.os === 'android') return this._handleDndDrop(call, silence);
    if (silence) this._silencedCalls.add(call.id);
    const isCalledBack = !isWanted && callsSomebody(this, caller) === 'starting';
    const isAnswered = !isCalledBack && (autoAcceptIncomingCall(this, call) || answer !== null);
    if (answer === 'accept_audio') media.video = false;
    this._followCall(call);
    if (!silence) {
      announceCaller(this, call);
      this.setState({ showCallMeMaybeModal: false });
      // One that the user has accepted keeps its place until the answer has left.
      if (this.callOnScreen?.kind !== 'answering') this.setState({ incomingCall: call });
      // Whom the user is about to call must stay the same.
      if (!this.callOnScreen) this.setState({ targetUri: caller });
      prewarmCall(this, call);
    }
    if (isCalledBack) return answerInstead(this, call, { ...this.outgoingMedia!, muted: this._isCallMuted() });
    if (isAnswered) this.changeRoute('/call', 'accept_call');
    keeper.incomingCallFromWebSocket(call, isAnswered, silence !== null);
  },

  /** A push, or a link, tells of a call that is still on its way. */
  async incomingCallFromPush(callUUID: string, caller: string, name: string, media: 'audio' | 'video'): Promise<void> {
    timestampedLog('[call]', callUUID, 'pushed', media, 'from', caller);
    await this._knowsCallers();
    const keeper = this.callKeeper;
    if (this.unmounted || !keeper) return;
    // The connection was faster. A card that the push has raised goes when the call is refused or over.
    if (keeper._calls.has(callUUID) && !keeper.isDecided(callUUID)) return;
    if (!keeper.isDecided(callUUID)) {
      if (this.autoRejectIncomingCall(callUUID, caller)) return;
      // Two people call each other: only the call itself shows which of the two stays.
      if (callsSomebody(this, caller)) return this.resetStartedByPush('calls the caller');
      if (this._isSilenced(caller)) {
        timestampedLog('[call]', callUUID, 'Do not disturb is enabled');
        this._silencedCalls.add(callUUID);
        return this.resetStartedByPush('silenced');
      }
      phone.events.emit('NuvraCallStarting', { callUUID, from: caller, direction: 'incoming', source: 'push' });
      void this._reviveDeletedContactForActivity(caller, Date.now(), 'call (push)');
      this.goToReadyNowAndCancelTimer();
      if (!this.callOnScreen) this.setState({ targetUri: caller });
    }
    keeper.incomingCallFromPush(callUUID, caller, name, media);
  },

  /**
   * The caller has given up, or another phone of the user has answered. Answers whether the call still rang here; for one
   * that is decided, nothing changes.
   */
  cancelIncomingCall(callUUID: string): boolean {
    const keeper = this.callKeeper;
    if (this.unmounted || !keeper) return false;
    const call = keeper._calls.get(callUUID);
    const isAnswered = keeper._acceptedCalls.has(callUUID) && (call || keeper._reusedPushConferences.has(callUUID));
    const isOver = keeper.isDecided(callUUID) || this._terminatedCalls.has(callUUID);
    if (isAnswered || isOver || this._silencedCalls.has(callUUID) || (call?.state && call.state !== 'incoming')) {
      timestampedLog('[call]', callUUID, 'is cancelled, which changes nothing');
      return false;
    }
    timestampedLog('[call]', callUUID, 'is cancelled', call ? '' : 'before it has arrived');
    const isAwaited = this._pushAcceptGate?.callUUID === callUUID;
    if (!this._ringsElse(callUUID)) this.hideInternalAlertPanel('cancel');
    keeper.endCall(callUUID, callEndReasons.remoteEnded);
    if (call) return true; // its end comes over the connection as well
    this._closePushAcceptGate('cancelled');
    this.updateLoading(null, 'cancel_incoming_call');
    if (isAwaited && this._mayGoHome()) this.changeRoute('/ready', 'incoming_call_cancelled');
    this.postSystemNotification('Incoming call was cancelled');
    return true;
  },

  /** The server tells of a call that never reached this phone. */
  async missedCall({ originator }: { originator: { uri: string; displayName: string } }): Promise<void> {
    timestampedLog('[call] missed from', originator.uri);
    await this._knowsCallers();
    if (this.unmounted || this.state.currentCall || this._refusalOf(originator.uri)) return;
    const name = this._ringingName(originator.uri, originator.displayName);
    this.postSystemNotification('Missed call', { body: `from ${name}` });
    if (phone.device.os === 'ios') phone.push.presentLocal(`Missed call from ${name}`);
  },

  /** The phone rings by itself: Android from the push, iOS when the call manager reports the call. */
  showAlertPanel(call: { id: string }, origin: string): void {
    timestampedLog('[call]', call.id, 'rings on the card of the phone:', origin);
  },
});

/** Until the app follows the call, its end must not be lost. Answers how it has ended, if it has, and stops watching. */
function watchEnd(call: Call): () => CallEvents['stateChanged'] | null {
  let end: CallEvents['stateChanged'] | null = null;
  const notice = (...change: CallEvents['stateChanged']): void => {
    if (change[1] === 'terminated') end = change;
  };
  call.on('stateChanged', notice);
  return () => {
    call.off('stateChanged', notice);
    return end;
  };
}

/** What the user has pressed on the card before the app was there. */
async function takeEarlyAnswer(callUUID: string): Promise<EarlyAnswer | null> {
  const key = `pendingAction:${callUUID}`;
  const kept = await jsonStore.get<{ choice?: unknown }>(key).catch((error) => {
    timestampedLog('[call]', callUUID, 'an answer is unreadable and goes:', error);
    return null;
  });
  await phone.keyValue.removeMany([key, `incomingCall:${callUUID}`]).catch(() => undefined);
  const choice = kept?.choice;
  return choice === 'accept_audio' || choice === 'accept_video' ? choice : null;
}

async function isOsDndOn(): Promise<boolean> {
  try {
    return Boolean(await phone.modules.AndroidSettings?.isOsDndOn());
  } catch (error) {
    timestampedLog('[dnd] the phone does not say whether it is silent:', error);
    return false;
  }
}

/** The caller has given up before anything rang: maybe to answer the user's own call. */
function missCall(root: Nuvra, call: Call, change: CallEvents['stateChanged']): void {
  if (callsSomebody(root, call.remoteIdentity.uri)) root._markDeclined(call);
  root._followCall(call);
  root.callStateChanged(...change);
}

/** The user has refused it on the card, or a push has withdrawn it, before it was here; or it has rung long enough. */
function isDecided(root: Nuvra, call: Call): boolean {
  const { _acceptedCalls, _cancelledCalls, _rejectedCalls, _terminatedCalls } = root.callKeeper!;
  const isRefused = _rejectedCalls.has(call.id);
  const hasRung = _terminatedCalls.has(call.id) && !_acceptedCalls.has(call.id);
  if (!isRefused && !_cancelledCalls.has(call.id) && !hasRung) return false;
  root._followCall(call);
  if (isRefused) root.rejectCall(call.id);
  return true;
}

/** For callers who pass: others must leave no trace. */
function announceCaller(root: Nuvra, { id: callUUID, remoteIdentity: { displayName, uri } }: Call): void {
  phone.events.emit('NuvraCallStarting', { callUUID, from: uri, direction: 'incoming', source: 'websocket' });
  void root._reviveDeletedContactForActivity(uri, Date.now(), 'call (wss)');
  if (displayName) root.applyPushDisplayName(uri, displayName, 'wssDisplayName');
  root.goToReadyNowAndCancelTimer();
}

/** The user calls them, or is about to, and so wants to talk to them whatever the settings say. Null when not. */
export function callsSomebody(root: Nuvra, address: string): 'starting' | 'unanswered' | 'answered' | null {
  const shown = root.callOnScreen;
  const isThem = (uri: string): boolean => isSameCaller(root, uri, address);
  if (shown?.kind === 'starting') return isThem(root.state.targetUri) ? 'starting' : null;
  if (shown?.kind !== 'current' || shown.call.direction !== 'outgoing' || !isThem(shown.call.remoteIdentity.uri))
    return null;
  return shown.call.state === 'accepted' || shown.call.state === 'established' ? 'answered' : 'unanswered';
}

/**
 * Of two calls between the same two people one must stay, and both phones must choose the same: that of the lower
 * address. The other one is left alone, for its caller takes it back.
 */
function leaveToOwnCall(root: Nuvra, call: Call): boolean {
  const caller = call.remoteIdentity.uri.toLowerCase();
  if (callsSomebody(root, caller) !== 'unanswered' || root.state.accountId.toLowerCase() > caller) return false;
  timestampedLog('[call]', call.id, 'comes from whom the user calls, whose answer is awaited');
  root._markDeclined(call);
  root._followCall(call);
  return true;
}

/** True when the user's own call has made way. The talk is the same: whoever was not to be heard still isn't. */
function autoAcceptIncomingCall(root: Nuvra, call: Call): boolean {
  const calling = callsSomebody(root, call.remoteIdentity.uri);
  if (!calling) return false;
  if (calling === 'unanswered') offerPicture(root, call, root.outgoingMedia!);
  const isMuted = root._isCallMuted();
  root.hangupCall(root._idOnScreen(), 'accept_new_call');
  root.setState({ currentCall: null });
  root.toggleMute(call.id, isMuted);
  return true;
}
