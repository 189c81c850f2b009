import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import type { PushPayload } from '../platform/push';
import { isMeantFor, readPush } from '../push/pushPayload';
import { tellNative } from './nativeModules';
import { operations } from './operations';

/** The last segment of a tapped notification's address: its sender. */
export const senderOf = (launchMessage: string | null): string | null => launchMessage?.split('/').at(-1) || null;

/** Android: what the app was opened for. */
export const launch = operations({
  /** Its newest messages may come later. */
  async _openLaunchedChat(): Promise<void> {
    let sender: string | null = null;
    tellNative('consumeLaunchMessageUri', () => {
      sender = senderOf(phone.modules.NuvraBridge?.consumeLaunchMessageUri() ?? null);
    });
    if (!sender || (await this._isNoticeOfOthers())) return;
    timestampedLog('[chat-overlay] launched by a message from', sender);
    this.app.nuvra._openChatAtOnce(sender);
  },

  /** The push behind the notice that has started the app. The phone tells it once. */
  _pushOfLaunch(): Promise<PushPayload | null> {
    this._launchPush ??= phone.push.launchMessage().then(
      (message) => message?.data ?? null,
      (error) => {
        console.warn('The push that has opened the app is lost:', error);
        return null;
      },
    );
    return this._launchPush;
  },

  /** It may have stayed in the tray since somebody else used this phone, and only its push tells for whom it was. */
  async _isNoticeOfOthers(): Promise<boolean> {
    if (phone.device.os === 'ios') return false; // its notices tell by themselves
    const pushed = readPush(await this._pushOfLaunch());
    if (pushed?.event !== 'message') return false;
    await this._accountsRead;
    return !isMeantFor(this.app.nuvra.state.accountId, pushed);
  },
});
