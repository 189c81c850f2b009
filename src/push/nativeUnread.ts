import { tellNative } from '../core/nativeModules';
import { operations } from '../core/operations';

/** Android counts unread messages by sender on its own, for the pushes that arrive while the app is away. */
export const nativeUnread = operations({
  /** False when the phone needed not be told. */
  _nativeSetUnread(address: string, count: number): boolean {
    const { UnreadModule } = this._modules;
    if (!UnreadModule || this._lastNativeUnread.get(address) === count) return false;
    tellNative('setUnreadForContact', () => {
      UnreadModule.setUnreadForContact(address, count);
      this._lastNativeUnread.set(address, count);
    });
    return true;
  },

  _nativeResetUnread(address: string): boolean {
    const { UnreadModule } = this._modules;
    if (!UnreadModule || this._lastNativeUnread.get(address) === 0) return false;
    tellNative('resetUnreadForContact', () => {
      UnreadModule.resetUnreadForContact(address);
      this._lastNativeUnread.set(address, 0);
    });
    return true;
  },

  /** The phone goes on counting without the app. */
  _invalidateNativeUnreadCache(): void {
    this._lastNativeUnread.clear();
  },
});
