import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isCallRoute, type RouteChangeReason } from '../core/routes';
import { timestampedLog } from '../foundation/log';
import { callEndReasons } from '../platform/callScreen';
import { type HangupReason, isByUser } from './hangupReasons';

const GO_HOME_AFTER_MS = 6000;
/** A room that was left by mistake can be entered again from its own screen. */
const LEAVE_CONFERENCE_AFTER_MS = 15_000;
/** The old call's sound must be gone before the room's begins. */
const JOIN_ROOM_AFTER_MS = 1500;

type HangUp = (root: Nuvra, callUUID: string | null, reason: HangupReason) => void;

const followUps: Record<HangupReason, HangUp> = {
  accept_new_call: makeWay,
  accepted_conference_request: moveIntoRoom,
  answer_failed: goHomeAtOnce,
  autodialer_hangup: goHomeSoon,
  callkeep_hangup_call: goHomeAtOnce,
  cancel_media: goHomeSoon,
  cancelled_call: goHomeSoon,
  connection_failed: loseCall,
  escalate_to_conference: goHomeAtOnce,
  local_media_timeout: giveUpMedia,
  outgoing_connection_failed: redial,
  stop_preview: goHomeAtOnce,
  swap_park_failed: goHomeSoon,
  timeout: giveUp,
  user_cancel_call: goHomeAtOnce,
  user_cancelled: goHomeSoon,
  user_cancelled_conference: leaveConference,
  user_hangup_call: goHomeAtOnce,
  user_hangup_conference: leaveConference,
  user_hangup_conference_confirmed: goHomeAtOnce,
  user_hangup_local_media: goHomeAtOnce,
  user_reject_call: goHomeSoon,
};

export const hangingUp = operations({
  /** The one way to end a call. The reason decides what happens next. */
  hangupCall(callUUID: string | null, reason: HangupReason): void {
    timestampedLog('[call]', callUUID, 'hangup with reason:', reason);
    if (reason !== 'accepted_conference_request') this._withdrawConferenceRequest(callUUID);
    if (isByUser(reason)) {
      if (this._pendingSwapAccept) this._withdrawAnswer(this._pendingSwapAccept.callUUID);
      this._withdrawAnswer(callUUID);
      this._cancelRoomEntry?.();
      this._autodialerStop(`manual hangup (${reason})`);
    }
    if (callUUID && callUUID === this._pushAcceptGate?.callUUID) this._closePushAcceptGate(reason);
    this.setState({ loading: null });
    this.disableFullScreen();
    const shown = this._idOnScreen();
    terminate(this, callUUID);
    if (callUUID && shown && callUUID !== shown) return timestampedLog('[call]', shown, 'keeps the screen');
    followUps[reason](this, callUUID, reason);
  },

  /** With the account go its calls, and whatever was to call by itself. */
  _leaveCalls(): void {
    this._autodialerStop('signed out');
    this._closePushAcceptGate('signed out');
    this._pendingSwapAccept = null;
    for (const call of this.callKeeper?._calls.values() ?? []) {
      this.stopZrtpForCall(call); // by its end, the account's calls are forgotten
      call.terminate();
    }
    this.callKeeper?.leave();
    this._closePrewarmedMicStream('signed out');
    for (const id of this._prewarmedPcCalls.keys()) this._closePrewarmedCall(id, 'signed out');
    this.stopRingback();
    endPresentCall(this);
    // Under a room that is on its way lies the home screen, from which the user may take another account.
    if (isCallRoute(this.currentRoute)) this.changeRoute('/ready', 'no_more_calls');
  },

  /** Home, unless the user is in another call by then. */
  _goHomeLater(afterMs: number, reason: RouteChangeReason): void {
    this.resetGoToReadyTimer();
    this.goToReadyTimer = this._session.after(afterMs, () => {
      this.goToReadyTimer = null;
      if (this._mayGoHome()) this.changeRoute('/ready', reason);
    });
  },
});

/** Whoever is home already stays in the open chat. */
function goHomeAtOnce(root: Nuvra, callUUID: string | null, reason: HangupReason): void {
  if (reason === 'user_hangup_conference_confirmed') stopLeavingConference(root);
  root.setState({ inviteContacts: false });
  if (root.currentRoute !== '/ready') root.changeRoute('/ready', reason);
  root.audioManagerStop(callUUID ?? undefined);
}

function goHomeSoon(root: Nuvra, _callUUID: string | null, reason: HangupReason): void {
  root._goHomeLater(GO_HOME_AFTER_MS, reason);
}

/** A call tells of its end by itself; a room that could not be joined in all that time has none. */
function giveUp(root: Nuvra, callUUID: string | null, reason: HangupReason): void {
  const { currentCall, outgoingCallUUID, targetUri } = root.state;
  goHomeAtOnce(root, callUUID, reason);
  if (!currentCall && callUUID === outgoingCallUUID) root.postSystemNotification('Call timeout', { body: targetUri });
}

/** The screen, the root and the other side may all notice that nothing is heard any more. One redial is enough. */
function redial(root: Nuvra, callUUID: string | null, reason: HangupReason): void {
  const { currentCall } = root.state;
  if (currentCall?.id !== callUUID) return timestampedLog('[call]', callUUID, 'was given up already');
  // Whoever reads the chat meanwhile wants to go on talking too.
  if (root.currentRoute === '/ready' && currentCall?.direction === 'outgoing') root._redialLostCall(false);
  goHomeAtOnce(root, callUUID, reason);
}

function giveUpMedia(root: Nuvra, callUUID: string | null, reason: HangupReason): void {
  goHomeAtOnce(root, callUUID, reason);
  root.postSystemNotification('Cannot get local media');
}

function loseCall(root: Nuvra, callUUID: string | null, reason: HangupReason): void {
  const { currentCall, incomingCall } = root.state;
  if (currentCall?.id === callUUID)
    root.setState({ currentCall: null, outgoingCallUUID: null, reconnectingCall: false });
  if (incomingCall?.id === callUUID) root.setState({ incomingCall: null });
  goHomeSoon(root, callUUID, reason);
}

function leaveConference(root: Nuvra, callUUID: string | null): void {
  root.audioManagerStop(callUUID ?? undefined);
  if (root.conferenceEndedTimer !== null) return;
  root.conferenceEndedTimer = root._session.after(LEAVE_CONFERENCE_AFTER_MS, () => {
    root.conferenceEndedTimer = null;
    if (root._mayGoHome()) root.changeRoute('/ready', 'conference_really_ended');
  });
}

function stopLeavingConference(root: Nuvra): void {
  root.conferenceEndedTimer?.();
  root.conferenceEndedTimer = null;
}

/** Nothing of the old call is left when the next one comes. The screen stays. */
function makeWay(root: Nuvra): void {
  endPresentCall(root);
  root.setState({ contactMessages: [], terminatedReason: null });
  root.stopRingback();
}

function endPresentCall(root: Nuvra): void {
  root.exitContactSelectMode();
  root.setState({
    outgoingCallUUID: null,
    currentCall: null,
    incomingCall: null,
    callContact: null,
    selectedContact: null,
    sourceContact: null,
    inviteContacts: false,
    reconnectingCall: false,
  });
  root.audioManagerStop();
  root.closeLocalMedia();
}

/** Both sides have agreed to go on in a conference. */
function moveIntoRoom(root: Nuvra): void {
  const {
    pendingConferenceJoinMedia: media,
    pendingConferenceJoinMuted: muted,
    pendingConferenceJoinRoom: room,
  } = root;
  root.pendingConferenceJoinRoom = null;
  root.pendingConferenceJoinMedia = null;
  root.resetGoToReadyTimer();
  endPresentCall(root);
  if (!room) return root.changeRoute('/ready', 'no_more_calls');
  const options = { audio: true, video: media === 'video', muted, skipCountdown: true };
  root._cancelRoomEntry?.();
  const stopWaiting = root._session.after(JOIN_ROOM_AFTER_MS, () => {
    root._cancelRoomEntry = null;
    if (root.callOnScreen) return timestampedLog('[conference-request] another call has begun, not dialing', room);
    root.resetGoToReadyTimer();
    timestampedLog('[conference-request] dialing room now', room, 'video=', options.video);
    void root.callKeepStartConference(room, options);
  });
  root._cancelRoomEntry = () => {
    stopWaiting();
    root._cancelRoomEntry = null;
  };
}

/** Also a start that no call carries yet. */
function terminate(root: Nuvra, callUUID: string | null): void {
  const call = root.callKeeper?._calls.get(callUUID ?? '');
  if (call) {
    root.stopZrtpForCall(call);
    call.terminate();
    root.vibrate();
  } else if (callUUID) root.callKeeper?.endCall(callUUID, callEndReasons.failed);
}
