import type { App } from '../core/App';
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
    const { app } = this;
    app.owned.add(phone.app.onState((state) => app.tell((root) => root._handleAppStateChange(state))));
    if (phone.device.os === 'ios') listenOnIos(app);
    else listenOnAndroid(app);
    try {
      const launchUrl = await phone.app.launchUrl();
      if (launchUrl && !(await this._isNoticeOfOthers())) this._earlyLinks?.unshift(launchUrl);
    } catch (error) {
      console.warn('Error getting initial URL:', error);
    }
    app.tell((root) => void root._followEarlyLinks());
  },
});

function listenOnAndroid(app: App): void {
  app.owned.add(phone.push.onMessage(({ data }) => app.tell((root) => void root.handleFirebasePush(data))));
  void fetchPushToken((token) => app.tell((root) => root._onPushRegistered(token)));
  void app.nuvra._pushOfLaunch().then((push) => {
    if (push) app.tell((root) => void root.handleFirebasePush(push));
  });
}

/** Pushes for messages come as events, and only those for calls by themselves. */
function listenOnIos(app: App): void {
  app.nuvra._hear('apnsToken', (root, token: string) => root._onPushRegistered(token));
  askForToken();
  app.owned.add(phone.push.onToken((token) => app.tell((root) => root._onPushkitRegistered(token))));
  app.owned.add(
    phone.push.onMessage(({ data }) => app.tell((root) => void root._onNotificationReceivedBackground(data))),
  );
}
