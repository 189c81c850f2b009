import type { Nuvra } from '../core/Nuvra';
import { isCallRoute } from '../core/routes';
import { timestampedLog } from '../foundation/log';
import type { AnyCall, CallStateData } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { qosStats } from '../quality/qosStats';
import { isConferenceCall, isTwoPersonCall } from './callKinds';
import { callsAfter } from './callsAfter';
import { endNotice } from './callTexts';
import { Immersive } from './deviceShims';
import { type CallEnd, callEnd } from './endReasons';
import { keepRecordOfCall } from './history/callBookkeeping';
import { type CallRecord, recordOfCall } from './history/callRecord';

const PAYMENT_INFO_AFTER_MS = 800;
const PAYMENT_PAGE_AFTER_MS = 2000;
/** Time to read why the call has ended. */
const GO_HOME_AFTER_MS = 5000;
const GO_HOME_AFTER_CANCEL_MS = 10;

/** Frees the screen and the sound at once. What is written down about the call follows when the app is at rest. */
export function callEnded(root: Nuvra, call: AnyCall, before: string | null, data: CallStateData): void {
  // To the server, giving up is the same whoever does it.
  const reason = call._nuvraTimedOut ? undefined : data.reason;
  const took = stopwatch(call.id);
  if (isTwoPersonCall(call)) qosStats.stopQosLogging(call._callId);
  const { callsState, currentCall, incomingCall } = root.state;
  const onlyRang = before === 'incoming' && !currentCall;
  const isRoom = isConferenceCall(call);
  const end = callEnd(reason, before, isRoom);
  const record = recordOfCall(call, {
    before,
    reason,
    end,
    startTime: callsState[call.id]?.startTime ?? null,
    wasDeclined: (id) => root._wasDeclinedNotMissed(id),
  });
  timestampedLog('[call]', call.id, 'ended:', reason, '->', record.reason);
  // The server counts a talk that is over at once as none.
  if (record.callId && !record.missedAs) root._unmissedCalls.add(record.callId);
  root._markSwapTeardown('terminated');
  leaveFullScreen(call);
  if (call === incomingCall && !root._ringsElse(call.id)) root.hideInternalAlertPanel('terminated');
  dropCall(root, call);
  took('before audio teardown');
  closeMedia(root, call);
  endSound(root, call, end, record.wasEstablished);
  took('after audio teardown');
  tellUser(root, call, record, before);
  root.callKeeper?.endCall(call.id, end.native);
  root.callKeeper?.forgetCall(call.id);
  took('after native end');
  keepRecordOfCall(root, record);
  root._refreshHistoryLater();
  goHome(root, call, isRoom || before === 'established', onlyRang ? GO_HOME_AFTER_CANCEL_MS : GO_HOME_AFTER_MS);
}

function dropCall(root: Nuvra, call: AnyCall): void {
  const { currentCall } = root.state;
  if (call.id === root.state.incomingCallUUID) {
    root.setState({ incomingCallUUID: null });
    root.updateLoading(null, 'incoming_call');
  }
  if (call.direction === 'outgoing') root.setNativeActiveCall(null);
  root._terminatedCalls.set(call.id, true);
  const ringsElse = root._ringsElse(call.id);
  root.setState(({ callsState, currentCall, incomingCall }) => ({
    ...callsAfter({ currentCall, incomingCall }, call, 'terminated', ringsElse),
    callsState: Object.fromEntries(Object.entries(callsState).filter(([id]) => id !== call.id)),
    searchContacts: false,
  }));
  // A lost call that is placed again is the current one by then: with its end, nobody waits any more.
  if (call === currentCall) root.setState({ reconnectingCall: false });
}

function leaveFullScreen({ id }: AnyCall): void {
  try {
    phone.modules.AudioRouteModule?.cleanupTelecomConnection?.(id);
    phone.window.setStatusBar({ hidden: false });
  } catch (error) {
    timestampedLog('[call]', id, 'is not tidied up on the phone:', error);
  }
  Immersive.off();
}

/** On the call screen the picture stays until the user leaves it; behind other screens nobody would close it. */
function closeMedia(root: Nuvra, call: AnyCall): void {
  if (root._prewarmedMicCallUUID === call.id) root._closePrewarmedMicStream('terminated');
  root._closePrewarmedCall(call.id, 'terminated');
  const { localMedia } = root.state;
  const isTheirs = localMedia !== null && call.getLocalStreams().includes(localMedia);
  // They may still be on their way to a call that was accepted and left.
  const isForNobody = root._callOfTwo?.id === call.id && !root.callOnScreen;
  if ((isTheirs || isForNobody) && !isCallRoute(root.currentRoute)) root.closeLocalMedia();
}

/** Two people hear the end of their talk, and a busy tone when there was none. */
function endSound(root: Nuvra, call: AnyCall, { isSilent }: CallEnd, wasEstablished: boolean): void {
  const isQuiet = isSilent || root.skipNextHangupTone;
  root.skipNextHangupTone = false;
  if (root.callOnScreen || root._hasOtherLiveCalls(call.id))
    return timestampedLog('[call]', call.id, 'ends without a sound, another call goes on');
  root.stopRingback();
  const isBusy = !isQuiet && !wasEstablished && !isConferenceCall(call);
  root.audioManagerStop(call.id, isBusy);
  if (wasEstablished && !isQuiet) root.playHangupTone();
}

function tellUser(root: Nuvra, call: AnyCall, record: CallRecord, before: string | null): void {
  const { reason, uri, wasRemoved } = record;
  if (record.needsPayment) explainPayment(root, uri);
  // The room closes at once, and nobody could read it there.
  if (wasRemoved) root._tellRemoval(uri);
  if (isCallRoute(root.currentRoute)) {
    // What the screen shows by now is not about this call.
    const isOver = !root.callOnScreen && !root._pendingSwapAccept && !root.state.reconnectingCall;
    if (!isOver) return;
    root.setState({ terminatedReason: reason });
    // Whoever waits before a room that doesn't open has no screen that says it.
    if (isConferenceCall(call) && before !== 'established' && !wasRemoved)
      root.postSystemNotification(reason, { body: uri });
  } else if (call.direction === 'incoming') {
    const notice = endNotice(record);
    if (notice) root.postSystemNotification(notice);
  }
}

function explainPayment(root: Nuvra, uri: string): void {
  root._session.after(PAYMENT_INFO_AFTER_MS, () => root._openCreditInfo());
  const { pstnAccessUrl } = root.state;
  if (!pstnAccessUrl) return;
  root._session.after(PAYMENT_PAGE_AFTER_MS, () => {
    const text = `Visit ${pstnAccessUrl} for how to call PSTN numbers`;
    void root.saveSystemMessage(uri, text, 'incoming', { system: false });
  });
}

/** The other side was asked for it. Whoever accepts also hangs up, and that may arrive first. */
const mayGoOnInRoom = ({ pendingOutgoingConferenceRequests: asked }: Nuvra, call: AnyCall): boolean =>
  Array.from(asked.values()).some((request) => request.call === call);

/** A call that only rings holds no screen. */
function goHome(root: Nuvra, call: AnyCall, atOnce: boolean, afterMs: number): void {
  if (root._isCallSwapOpen(call.id) || root._hasOtherLiveCalls(call.id))
    return timestampedLog('[call]', call.id, 'leaves the screen to another call');
  if (!root._mayGoHome()) return;
  if (atOnce && !mayGoOnInRoom(root, call)) root.changeRoute('/ready', 'remote_hangup_call');
  else root._goHomeLater(afterMs, 'no_more_calls');
}

/** Tells how long each step has taken: the end of a call must free the screen at once. */
function stopwatch(callUUID: string): (step: string) => void {
  const since = Date.now();
  let last = since;
  return (step) => {
    const now = Date.now();
    timestampedLog('[terminated-timing]', callUUID, step, `+${now - last} ms, ${now - since} ms since entry`);
    last = now;
  };
}
