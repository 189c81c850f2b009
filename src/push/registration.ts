import type { Nuvra } from '../core/Nuvra';
import { tellNative } from '../core/nativeModules';
import { operations } from '../core/operations';
import { PUSH_APP_ID } from '../foundation/deviceTexts';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';

/** How the server reaches the phone while the app is closed. */
export const pushRegistration = operations({
  _onPushkitRegistered(token: string): void {
    this.pushkittoken = token;
    sendLateToken(this, 'pushkit');
  },

  _onPushRegistered(token: string): void {
    this.pushtoken = token;
    sendLateToken(this, phone.device.os === 'ios' ? 'apns' : 'fcm');
  },

  /** The phone itself judges callers by the contacts that are here, so nobody may wake it before they are. */
  async _letPushesCome(): Promise<void> {
    const session = this._session;
    if (this._awaitsFirstBook()) {
      await this._oncePeopleKnown();
      await this._waitUntil(() => !this.state._setupDndActive);
    }
    if (session.lasts) this._sendPushToken();
  },

  /** Once for each text and connection, between signing in and signing out. */
  _sendPushToken(): void {
    const { pushkittoken, pushtoken } = this;
    const { account, connection } = this.state;
    if (!account) return;
    if (!pushtoken) return timestampedLog('[account] Error: no push token available');
    const { os } = phone.device;
    const token = os === 'ios' ? `${pushkittoken ?? ''}-${pushtoken}` : pushtoken;
    const sent = this.pushTokenSent;
    // A connection that is replaced before it has registered takes the token with it.
    if (token === sent?.token && connection === sent.connection) return;
    account.setDeviceToken(token, os, this.deviceId, false, PUSH_APP_ID);
    this.pushTokenSent = { token, connection };
  },

  async requestPushNotificationPermission(): Promise<void> {
    const { APNSTokenModule } = phone.modules;
    try {
      if (APNSTokenModule) await APNSTokenModule.requestNotificationPermission();
      else {
        await phone.push.requestPermission();
        await fetchPushToken((token) => this.app.tell((root) => root._onPushRegistered(token)));
      }
    } catch (error) {
      console.log('[push] requestPushNotificationPermission failed:', error);
    }
  },

  /** The call that woke the app is over, or never rang: what had to wait for it follows. */
  resetStartedByPush(origin: string): void {
    this.startedByPush = false;
    if (!this._accountInfoPostponed) return;
    this._accountInfoPostponed = false;
    timestampedLog('[account] postponed account info is fetched now:', origin);
    this._session.after(0, () => void this.refreshAccountInfo().catch(() => undefined));
  },

  /** After an invitation: one that doesn't ring holds nothing back. */
  _startedForNothing(callUUID: string): void {
    if (!this.callKeeper?._incoming_conferences.has(callUUID)) this.resetStartedByPush('not announced');
  },
});

/** Android. Without a token, everything but pushes goes on. */
export async function fetchPushToken(registered: (token: string) => void): Promise<void> {
  try {
    const token = await phone.push.getToken();
    if (token) registered(token);
  } catch (error) {
    console.log('[push] no token:', error);
  }
}

/** iOS. The phone may have got its token before anybody listened. */
export const askForToken = (): void =>
  tellNative('emitCachedAPNSToken', () => phone.modules.APNSTokenModule?.emitCachedAPNSToken());

/** Before signing in nothing happens: that sends it itself. */
function sendLateToken(root: Nuvra, kind: string): void {
  if (root.state.account) timestampedLog('[push] a token has come after the account was set up:', kind);
  void root._letPushesCome();
}
