import type { Nuvra } from '../core/Nuvra';
import { tellNative } from '../core/nativeModules';
import { operations } from '../core/operations';
import { phone } from '../platform/phone';
import { askForToken, fetchPushToken } from './registration';

export const pushListening = operations({
  /** From here on pushes, links and moves between front and background are followed. */
  async listenForPushNotifications(): Promise<void> {
    const appState = phone.app.state(); // the user may have left while the app was starting
    this.setState({ appState });
    tellNative('setAppActive', () => phone.modules.NuvraBridge?.setAppActive(appState === 'active'));
    this.owned.add(phone.app.onState((state) => this.app.nuvra._handleAppStateChange(state)));
    if (phone.device.os === 'ios') listenOnIos(this);
    else listenOnAndroid(this);
    try {
      const launchUrl = await phone.app.launchUrl();
      if (launchUrl) this._earlyLinks?.unshift(launchUrl);
    } catch (error) {
      console.warn('Error getting initial URL:', error);
    }
    await this.app.nuvra._followEarlyLinks();
  },
});

function listenOnAndroid(root: Nuvra): void {
  root.owned.add(phone.push.onMessage(({ data }) => void root.app.nuvra.handleFirebasePush(data)));
  void fetchPushToken((token) => root.app.nuvra._onPushRegistered(token));
  phone.push.launchMessage().then(
    (message) => {
      if (!message) return;
      void root.app.nuvra._closeChatOfOthers(message.data);
      void root.app.nuvra.handleFirebasePush(message.data);
    },
    (error) => console.warn('The push that has opened the app is lost:', error),
  );
}

/** Pushes for messages come as events, and only those for calls by themselves. */
function listenOnIos(root: Nuvra): void {
  root._hear('apnsToken', (present, token: string) => present._onPushRegistered(token));
  askForToken();
  root.owned.add(phone.push.onToken((token) => root.app.nuvra._onPushkitRegistered(token)));
  root.owned.add(phone.push.onMessage(({ data }) => void root.app.nuvra._onNotificationReceivedBackground(data)));
}
