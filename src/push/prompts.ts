import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { showThemedAlert } from '../core/ui/themedAlert';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';

const ASK_AFTER_MS = 1500;

/** When the user is asked to let the app notify: not before it has shown what for. */
export const permissionPrompts = operations({
  async requestNotificationsPermission(): Promise<void> {
    if (phone.device.os !== 'android') return;
    if (hasSyncedOnce(this)) await phone.permissions.request('notifications');
    else deferPrompt(this);
  },

  _maybeTriggerPushPermissionAfterKeys(source: string): void {
    if (this._pushPermissionRequested || !this.state.keys?.private) return;
    if (!hasSyncedOnce(this)) return deferPrompt(this);
    this._pushPermissionRequested = true;
    timestampedLog('[push] asking for permission after', source);
    this.app.owned.after(ASK_AFTER_MS, () => void this.requestPushNotificationPermission());
  },

  /** Android, once for each account: without access, nobody gets through the phone's own do-not-disturb. */
  async requestDndPermission(): Promise<void> {
    const { AndroidSettings } = phone.modules;
    const isAsked = (): boolean => Boolean(this.state.accountSetting['disclaimers']?.['askedDndPermission']);
    if (!AndroidSettings || this._isAskingForDndAccess || isAsked()) return;
    this._isAskingForDndAccess = true; // messages may arrive together
    const { accountId } = this.state;
    try {
      if ((await AndroidSettings.hasDndAccess()) || !this._isSignedIn(accountId) || isAsked()) return;
      showThemedAlert(
        'Allow Priority Notifications',
        'To receive messages or calls during Do Not Disturb / Bedtime mode, Nuvra needs permission.',
        [
          { text: 'Cancel', style: 'cancel' },
          { text: 'Open Settings', onPress: () => void AndroidSettings.openDndAccessSettings() },
        ],
      );
      await this.setAccountSetting('disclaimers.askedDndPermission', true);
    } catch (error) {
      timestampedLog('[dnd] access is not known:', error);
    } finally {
      this._isAskingForDndAccess = false;
    }
  },

  async _refreshBattOptExempt(): Promise<void> {
    if (phone.device.os !== 'android') return;
    const { AndroidSettings } = phone.modules;
    if (!AndroidSettings) {
      this._battOptExempt = 'nomodule';
      return;
    }
    try {
      const isExempt = await AndroidSettings.isIgnoringBatteryOptimizations();
      if (isExempt !== this._battOptExempt)
        timestampedLog(
          `[battopt] doze allowlist exempt=${isExempt}`,
          ...(isExempt ? [] : ['— background sockets may be suspended with the screen off']),
        );
      this._battOptExempt = isExempt;
    } catch {
      this._battOptExempt = 'error';
    }
  },
});

const hasSyncedOnce = (root: Nuvra): boolean => root._firstJournalSyncDone || Boolean(root.state.lastSyncId);

function deferPrompt(root: Nuvra): void {
  root._notifPromptDeferred = true;
  timestampedLog('[push] the prompt waits for the first journal sync');
}
