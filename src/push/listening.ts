import { operations } from '../core/operations';
import { tellNative } from '../core/nativeModules';
import { phone } from '../platform/phone';

export const pushListening = operations({
  /** From here on links and moves between front and background are followed. */
  async listenForPushNotifications(): Promise<void> {
    const appState = phone.app.state(); // the user may have left while the app was starting
    this.setState({ appState });
    tellNative('setAppActive', () => phone.modules.NuvraBridge?.setAppActive(appState === 'active'));
    this.owned.add(phone.app.onState(this._handleAppStateChange));
    try {
      const launchUrl = await phone.app.launchUrl();
      if (launchUrl) this._earlyLinks?.unshift(launchUrl);
    } catch (error) {
      console.warn('Error getting initial URL:', error);
    }
    await this._followEarlyLinks();
  },
});
