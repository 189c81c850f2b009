import { tellNative } from '../core/nativeModules';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { isVideoCall } from './callKinds';

/** What the phone's own side is told of calls, and when it is asked to show the app. */
export const nativeCallFlags = operations({
  setNativeInConferenceFlag(flag: boolean): void {
    const { NuvraBridge, SharedDataModule } = phone.modules;
    tellNative('setNativeInConferenceFlag', () => (NuvraBridge ?? SharedDataModule)?.setInConference(flag));
  },

  setNativeActiveCall(uri: string | null): void {
    const { NuvraBridge, SharedDataModule } = phone.modules;
    tellNative('setNativeActiveCall', () => (NuvraBridge ?? SharedDataModule)?.setActiveCall(uri));
  },

  /** However often it is asked for in one turn, the app comes to the front once, after that turn. */
  scheduleBackToForeground(_reason: string): void {
    if (this._backToForegroundPending) return;
    this._backToForegroundPending = true;
    queueMicrotask(() => {
      this._backToForegroundPending = false;
      try {
        if (!this.unmounted) this.backToForeground();
      } catch (error) {
        timestampedLog('scheduleBackToForeground threw:', error);
      }
    });
  },

  /** A call with a picture is held before the eyes, and not to the ear. */
  videoCallNow(): boolean {
    return this.activeCall !== null && isVideoCall(this.activeCall);
  },

  /** Nobody has answered an invitation to a conference. */
  timeoutCall(callUUID: string, inviter: string): void {
    timestampedLog('[call]', callUUID, 'invitation of', inviter, 'was not answered');
    void this.addHistoryEntry(inviter, callUUID, 'incoming');
  },
});
