import { Proximity } from '../calls/deviceShims';
import { timestampedLog } from '../foundation/log';
import { routerHistory } from '../foundation/routerHistory';
import { phone } from '../platform/phone';
import type { IncomingShare } from '../platform/pickers';
import { minimizeApp } from './nativeModules';
import type { Nuvra } from './Nuvra';
import { operations } from './operations';
import { darkMode } from './ui/darkMode';

/** Where the phone's events go. All of it ends with the root. */
export const listening = operations({
  /** What may come while the app is still starting. */
  _listenFromTheStart(): void {
    this.owned.add(routerHistory.listen(() => this.forceUpdate()));
    darkMode.addListener(this.onDarkModeChanged);
    this.owned.add(phone.app.onUrl(this.updateLinkingURL));
    this.owned.add(phone.callScreen.on('startCallInBackground', this._dialledOutside));
    this._hear('nuvraScreenShareStopped', () => screenShareStopped(this));
    this._hear('WiredHeadset', this._wiredHeadsetDetect);
    if (phone.device.os === 'ios') {
      this._hear('nuvraAutoAnswered', this.autoAnsweredEventHandler);
      return;
    }
    this._hear<IncomingShare>('ShareIntentReceived', (share) => void this.handleAndroidShare(share));
    this._hear<{ url?: string }>('NuvraDeepLink', ({ url }) => deepLinkReceived(this, url));
    this._hear<{ source?: string }>('NuvraVoiceCommand', ({ source = 'unknown' }) => {
      timestampedLog('[headset-redial] voice command event, source=', source);
      void this.headsetRedial('voice-command');
    });
    this._hear<{ call_id?: string }>('NuvraAudioCallBoxMounted', ({ call_id = '?' }) => {
      if (!this.state.answeringCallOverlayUUID) return;
      timestampedLog(`[call] [ui] call_id=${call_id}`, 'overlay_dismissed_on_mount');
      this.setState({ answeringCallOverlayUUID: null });
    });
  },

  _hear<Payload>(event: string, handler: (payload: Payload) => void): void {
    this.owned.add(phone.events.on(event, handler));
  },

  /** Tapped notifications open chats, so the database is there first. */
  _listenForTaps(): void {
    if (phone.device.os === 'ios') {
      this._hear('NuvraRemoteNotification', this.onRemoteNotification);
      this._hear('NuvraNotificationTapped', this.onLocalNotification);
      this._hear('NuvraPushTapped', this.onPushTapped);
      return;
    }
    this._hear('notificationTapped', this.onNotificationTapped);
    const where = (): string[] => ['route=', String(this.currentRoute), `inCall=${Boolean(this.activeCall)}`];
    this._hear('onScreenLock', () => {
      timestampedLog('[app] screen off', ...where());
      minimizeApp();
    });
    this._hear('onScreenOn', () => timestampedLog('[app] screen on', ...where()));
    this._hear('onScreenUnlock', () => {
      this.phoneWasLocked = false;
      this.forceUpdate();
      timestampedLog('[app] screen unlocked', ...where());
    });
  },

  _listenToScreen(): void {
    this.owned.add(phone.keyboard.onShow(this._keyboardDidShow));
    this.owned.add(phone.keyboard.onHide(this._keyboardDidHide));
    this.owned.add(phone.app.onBack(this.backPressed));
    this.owned.add(phone.window.onSize(this._detectOrientation));
  },

  _listenToProximity(): void {
    this.owned.add(Proximity.addListener(this.handleProximity));
    timestampedLog('[proximity] listener attached', 'listener=true');
  },
});

function screenShareStopped(root: Nuvra): void {
  if (root.currentRoute === '/call') return;
  timestampedLog('[screen-share] stopped outside the app — returning to the call screen');
  root.goBackToCall();
}

function deepLinkReceived(root: Nuvra, url?: string): void {
  if (!url) return;
  timestampedLog('[app] NuvraDeepLink received url=', url);
  root.updateLinkingURL({ url });
}
