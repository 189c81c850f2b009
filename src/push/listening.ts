import { operations } from '../core/operations';
import { tellNative } from '../core/nativeModules';
import { phone } from '../platform/phone';

export const pushListening = operations({
  /** From here on links and moves between front and background reach the app. */
  async listenForPushNotifications(): Promise<void> {
    this.setState(({ appState }) => (appState ? null : { appState: 'active' }));
    tellNative('setAppActive', () => phone.modules.NuvraBridge?.setAppActive(true));
    this.owned.add(phone.app.onUrl(this.updateLinkingURL));
    this.owned.add(phone.app.onState(this._handleAppStateChange));
    try {
      const launchUrl = await phone.app.launchUrl();
      if (launchUrl && !this.unmounted) this.eventFromUrl(launchUrl);
    } catch (error) {
      console.warn('Error getting initial URL:', error);
    }
  },
});
