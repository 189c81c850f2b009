import { tellNative } from '../core/nativeModules';
import { operations } from '../core/operations';
import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';

export interface LastDialled {
  uri: string;
  video: boolean;
  ts: number;
}

/** Who has pressed a button waits for a call no longer than this. */
const WAITS_FOR_MS = 120_000;
/** The home screen comes first. */
const REDIAL_AFTER_MS = 1500;

const storedUnder = (account: string): string => `lastDialedUri:${account}`;

/** A headset's button, or a voice command, calls the last person again. */
export const headsetRedial = operations({
  async headsetRedial(source: string): Promise<void> {
    const { accountId, registrationState } = this.state;
    // Whoever signs in next has never called them.
    if (this.currentRoute === '/login') return timestampedLog('[headset-redial] ignored — nobody is signed in');
    if (this.activeCall) return timestampedLog('[headset-redial] ignored — a call is already in progress');
    if (registrationState !== 'registered') {
      timestampedLog('[headset-redial]', source, 'waits for the registration');
      this._pendingHeadsetRedial = Date.now();
      return this.respawnConnection('headset-redial');
    }
    const last = this._lastDialedUri ?? (await jsonStore.get<LastDialled>(storedUnder(accountId)).catch(() => null));
    if (!this._isSignedIn(accountId)) return;
    if (last?.uri) await this.callKeepStartCall(last.uri, { audio: true, video: last.video, skipCountdown: true });
    else this.postSystemNotification('No recent call to redial');
  },

  /** The button may have started the app. */
  _armHeadsetRedial(): void {
    tellNative('consumeVoiceCommandTs', () => {
      this._pendingHeadsetRedial = phone.modules.NuvraBridge?.consumeVoiceCommandTs() ?? 0;
    });
    if (this._pendingHeadsetRedial)
      timestampedLog('[headset-redial] cold-start voice command consumed — redial armed for registration');
  },

  _redialOnceRegistered(): void {
    const isAwaited = Date.now() - this._pendingHeadsetRedial < WAITS_FOR_MS;
    this._pendingHeadsetRedial = 0;
    if (isAwaited) this._session.after(REDIAL_AFTER_MS, () => void this.headsetRedial('registered-deferred'));
  },

  /** Also for the next start. */
  _rememberDialled(uri: string, video: boolean): void {
    this._lastDialedUri = { uri, video, ts: Date.now() };
    void jsonStore.set(storedUnder(this.state.accountId), this._lastDialedUri).catch(() => undefined);
  },
});
