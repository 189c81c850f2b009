import { Proximity } from '../calls/deviceShims';
import { timestampedLog } from '../foundation/log';
import { routerHistory } from '../foundation/routerHistory';
import { phone } from '../platform/phone';
import type { IncomingShare } from '../platform/pickers';
import { minimizeApp } from './nativeModules';
import type { Nuvra } from './Nuvra';
import { operations } from './operations';
import { darkMode } from './ui/darkMode';

/** Where the phone's events go. All of it ends with the app. */
export const listening = operations({
  /** What may come while the app is still starting. */
  _listenFromTheStart(): void {
    const { app } = this;
    app.owned.add(routerHistory.listen(() => app.nuvra.forceUpdate()));
    darkMode.addListener((dark) => app.tell((root) => root.onDarkModeChanged(dark)));
    app.owned.add(phone.window.onInsets((insets) => app.tell((root) => root.onInsetsChange(insets))));
    app.owned.add(phone.app.onUrl((link) => app.tell((root) => root.updateLinkingURL(link))));
    const dialled = phone.callScreen.on('startCallInBackground', (call) =>
      app.tell((root) => root._dialledOutside(call)),
    );
    app.owned.add(dialled);
    this._hear('nuvraScreenShareStopped', screenShareStopped);
    this._hear('WiredHeadset', (root, plug: { isPlugged: boolean }) => root._wiredHeadsetDetect(plug));
    if (phone.device.os === 'ios') {
      this._hear('nuvraAutoAnswered', (root, call: { callUUID: string }) => root.autoAnsweredEventHandler(call));
      return;
    }
    this._hear('ShareIntentReceived', (root, share: IncomingShare) => void root.handleAndroidShare(share));
    this._hear('NuvraDeepLink', deepLinkReceived);
    this._hear('NuvraVoiceCommand', (root, { source = 'unknown' }: { source?: string }) => {
      timestampedLog('[headset-redial] voice command event, source=', source);
      void root.headsetRedial('voice-command');
    });
    this._hear('NuvraAudioCallBoxMounted', (root, { call_id = '?' }: { call_id?: string }) => {
      if (!root.state.answeringCallOverlayUUID) return;
      timestampedLog(`[call] [ui] call_id=${call_id}`, 'overlay_dismissed_on_mount');
      root.setState({ answeringCallOverlayUUID: null });
    });
  },

  _hear<Payload>(event: string, handler: (root: Nuvra, payload: Payload) => void): void {
    const { app } = this;
    app.owned.add(phone.events.on(event, (payload: Payload) => app.tell((root) => handler(root, payload))));
  },

  /** Tapped notifications open chats, so the database is there first. */
  _listenForTaps(): void {
    if (phone.device.os === 'ios') {
      this._hear('NuvraRemoteNotification', (root, notice: never) => root.onRemoteNotification(notice));
      this._hear('NuvraNotificationTapped', (root, notice: never) => root.onLocalNotification(notice));
      this._hear('NuvraPushTapped', (root, notice: never) => root.onPushTapped(notice));
      return;
    }
    this._hear('notificationTapped', (root, notice: never) => root.onNotificationTapped(notice));
    const where = ({ activeCall, currentRoute }: Nuvra): string[] => [
      'route=',
      String(currentRoute),
      `inCall=${Boolean(activeCall)}`,
    ];
    this._hear('onScreenLock', (root) => {
      timestampedLog('[app] screen off', ...where(root));
      minimizeApp();
    });
    this._hear('onScreenOn', (root) => timestampedLog('[app] screen on', ...where(root)));
    this._hear('onScreenUnlock', (root) => {
      root.phoneWasLocked = false;
      root.forceUpdate();
      timestampedLog('[app] screen unlocked', ...where(root));
    });
  },

  _listenToScreen(): void {
    const { app } = this;
    app.owned.add(phone.keyboard.onShow(() => app.tell((root) => root._keyboardDidShow())));
    app.owned.add(phone.keyboard.onHide(() => app.tell((root) => root._keyboardDidHide())));
    app.owned.add(phone.app.onBack(() => app.nuvra.backPressed()));
    app.owned.add(phone.window.onSize((size) => app.tell((root) => root._detectOrientation(size))));
  },

  _listenToProximity(): void {
    const { app } = this;
    app.owned.add(Proximity.addListener((near) => app.tell((root) => root.handleProximity(near))));
    timestampedLog('[proximity] listener attached', 'listener=true');
  },
});

function screenShareStopped(root: Nuvra): void {
  if (root.currentRoute === '/call') return;
  timestampedLog('[screen-share] stopped outside the app — returning to the call screen');
  root.goBackToCall();
}

function deepLinkReceived(root: Nuvra, { url }: { url?: string }): void {
  if (!url) return;
  timestampedLog('[app] NuvraDeepLink received url=', url);
  root.updateLinkingURL({ url });
}
