import { isTwoPersonCall } from '../calls/callKinds';
import { POINTER_VISIBILITY } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { driftReport, unreadByAddress } from '../messaging/unreadDrift';
import type { AppState } from '../platform/app';
import { phone } from '../platform/phone';
import { tellActiveChat, tellNative } from './nativeModules';
import type { Nuvra } from './Nuvra';
import { operations } from './operations';

/** What happens when the app comes to the front and when it leaves. */
export const foreground = operations({
  _handleAppStateChange(state: AppState): void {
    const { appState: before } = this.state;
    const inCall = Boolean(this.activeCall);
    timestampedLog('[app] state', before, '->', state, 'route=', this.currentRoute, `inCall=${inCall}`);
    this.setState({ appState: state });
    tellPointerVisibility(this, state === 'active');
    if (state === 'active') comeToFront(this, inCall);
    else leaveFront(this, state, before === 'active');
  },
});

/** A peer who points at the shared screen must know whether anybody sees it. */
function tellPointerVisibility(root: Nuvra, inApp: boolean): void {
  const call = root.activeCall;
  if (phone.device.os !== 'ios' || !call?._nuvraScreenShare || !isTwoPersonCall(call)) return;
  try {
    call.sendMessage(JSON.stringify({ inApp }), POINTER_VISIBILITY, {}, () => undefined);
    timestampedLog('[pointer] sent visibility inApp=', inApp);
  } catch {}
}

/** Only the log learns of a difference: nothing is corrected here. */
async function reportUnreadDrift(root: Nuvra): Promise<void> {
  const { UnreadModule } = phone.modules;
  if (!UnreadModule) return;
  try {
    const report = driftReport(unreadByAddress(root.state.allContacts), await UnreadModule.getAllUnread());
    for (const line of report) timestampedLog(line);
  } catch {}
}

function comeToFront(root: Nuvra, inCall: boolean): void {
  const { selectedContact } = root.state;
  const { NuvraBridge } = phone.modules;
  const isIos = phone.device.os === 'ios';
  root._orphanReconcileDoneThisForeground = false;
  root._iosBadgeSyncedThisForeground = false;
  if (isIos) root.updateTotalUnread();
  root._confirmOpenChat('app_foreground');
  root._detectOrientation(phone.window.size());
  if (!inCall) void reportUnreadDrift(root);
  tellNative('setAppActive', () => NuvraBridge?.setAppActive(true));
  root.respawnConnection('active');
  void root.fetchSharedItemsiOS();
  void root.checkPendingActions();
  void root._locationEngine._takeUpWaitingShares();
  void root._drainTappedNotificationOnForeground();
  if (!selectedContact) return;
  root._tellOpenChat();
  if (!isIos) root._nativeResetUnread(selectedContact.uri);
}

function leaveFront(root: Nuvra, state: AppState, wasActive: boolean): void {
  const { NuvraBridge } = phone.modules;
  root._invalidateNativeUnreadCache();
  root._abMarkGroupsStale(`app ${state}`);
  if (!wasActive) return;
  root.setFullScreen(false);
  void root.purgeSharedFiles();
  if (!NuvraBridge) return;
  tellActiveChat(null);
  tellNative('setAppActive', () => NuvraBridge.setAppActive(false));
}
