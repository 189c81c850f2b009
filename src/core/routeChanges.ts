import { timestampedLog } from '../foundation/log';
import { routerHistory } from '../foundation/routerHistory';
import { minimizeApp } from './nativeModules';
import type { Nuvra } from './Nuvra';
import { operations } from './operations';
import { isStaleCall, planRoute } from './routeRules';
import { isCallRoute, type Route, type RouteChangeReason } from './routes';

export const routeChanges = operations({
  /** The only way from one route to another. Some reasons leave the user where they are. */
  changeRoute(to: Route, reason: RouteChangeReason): void {
    if (this.unmounted) return;
    const from = this.currentRoute;
    if (reason === 'back to home') this._leaveStartBehind();
    timestampedLog('[app] Route', from, '->', to, ':', reason, `inCall=${Boolean(this.activeCall)}`);
    const plan = planRoute({
      from,
      to,
      reason,
      awaitsCall: reason === 'start_up' && this._isPushAcceptGateActive(),
      heldCalls: this.callKeeper?.countCalls ?? 0,
      currentCall: this.state.currentCall,
    });
    crossCallBorder(this, from, to);
    if (plan === 'wait for the call') {
      noteHeldRoute(this, to);
      return;
    }
    if (to === '/ready' || to === '/login') {
      // The chat may close on the way, or still be open.
      this.setState({ contactIsSharing: false, totalMessageExceeded: false }, this._tellOpenChat);
    }
    if (plan === 'nothing') return;
    if (plan === 'tidy up home') {
      tidyUpHome(this, reason);
      return;
    }
    prepareRoute(this, to);
    if (plan !== 'go' && !this._leaveCall(plan, reason)) return;
    this.currentRoute = to;
    routerHistory.push(to);
    if (!isCallRoute(to)) this._hideAboveLock();
    if (to === '/ready') this._askNext();
  },

  /** Whoever has answered without unlocking the phone sees the call, or the room, and nothing else. The call goes on. */
  _hideAboveLock(): void {
    if (!this.phoneWasLocked) return;
    this.phoneWasLocked = false;
    minimizeApp();
  },

  /**
   * The phone's back button closes what was opened last. False when there is nothing left: the phone puts the app away then,
   * and calls, uploads and shared places go on.
   */
  backPressed(): boolean {
    const { historyFilter, incomingCallUUID, selectedContact, showLogsModal, showQRCodeScanner } = this.state;
    if (incomingCallUUID) {
      this.hideInternalAlertPanel('back button');
      return false;
    }
    if (showQRCodeScanner) this.cancelQRCodeScanner();
    else if (showLogsModal) this.hideLogsModal();
    else if (isCallRoute(this.currentRoute)) this.goBackToHome();
    else if (this.currentRoute === '/ready') {
      if (selectedContact) this.goBackToHome();
      else if (historyFilter) this.filterHistory(null);
      else if (this.sharingAction) this.endShareContent();
      else return false;
    }
    return true;
  },
});

function noteHeldRoute(root: Nuvra, to: Route): void {
  const gate = root._pushAcceptGate;
  if (!gate || isCallRoute(root.currentRoute)) return;
  timestampedLog(
    `[call] [ui] call_id=${gate.callUUID}`,
    'push_accept_gate blocking start_up route to',
    to,
    '— remaining on /call until call arrives or 45 s elapse',
  );
}

/** What a contact's own choices changed for the call lasts as long as the call's screen. */
function crossCallBorder(root: Nuvra, from: Route | null, to: Route): void {
  if (to === '/conference') root.setNativeInConferenceFlag(true);
  else if (from === '/conference') root.setNativeInConferenceFlag(false);
  if ((to === '/ready' || to === '/login') && root.state.answeringCallOverlayUUID)
    root.setState({ answeringCallOverlayUUID: null });
  if (isCallRoute(from) && from !== to) root._restoreAccountVideoCodec();
}

function prepareRoute(root: Nuvra, to: Route): void {
  const { selectedContact } = root.state;
  if (to === '/ready' && selectedContact) void root.getMessages(selectedContact, { origin: '/ready' });
  if (isCallRoute(to)) {
    root.scheduleBackToForeground(`changeRoute:${to}`);
    // Whatever the user was reading, the call lies on top.
    root.setState({ showLogsModal: false, showQosSummaryModal: false });
  }
  if (to === '/conference') root.setState({ inviteContacts: false });
}

function tidyUpHome(root: Nuvra, reason: RouteChangeReason): void {
  const { currentCall, incomingCall, selectedContact } = root.state;
  const call = currentCall ?? incomingCall;
  if (call && isStaleCall(call, root.callKeeper?._calls)) {
    timestampedLog('[app] clearing stale call state on /ready', call.id, 'state=', call.state, 'reason=', reason);
    root.setState({
      currentCall: null,
      incomingCall: null,
      outgoingCallUUID: null,
      reconnectingCall: false,
    });
  }
  if (selectedContact) {
    root.setState({ contactMessages: [], selectedContact: null, searchMessages: false, targetUri: '' });
    return;
  }
  root.setState({ contactMessages: [], messageZoomFactor: 1, totalMessageExceeded: false, searchMessages: false });
  root.endShareContent();
}
