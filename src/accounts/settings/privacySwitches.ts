import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import type { AccountSettings } from '../../foundation/accountSettings';

/** What the user reads when a flag turns on, and when it turns off. */
const notices = {
  dnd: ['Do not disturb with new calls', 'I am available for new calls'],
  rejectAnonymous: ['Reject anonymous callers', 'Allow anonymous callers'],
  readReceipts: ['Read receipts on', 'Read receipts off'],
  rejectNonContacts: ['Reject callers not in my contact list', 'Allow all callers'],
} as const;
type PrivacyFlag = keyof typeof notices;

const isOn = (settings: AccountSettings, flag: PrivacyFlag): boolean => Boolean(settings['privacy']?.[flag]);

/** Marked as the app's own doing: when the app is killed meanwhile, the next load of the settings releases it. */
const withHeldDnd = (settings: AccountSettings, held: boolean): AccountSettings => ({
  ...settings,
  privacy: { ...settings['privacy'], dnd: held, dndSetupOwned: held },
});

export const privacySwitches = operations({
  toggleDnd(): Promise<void> {
    return this._togglePrivacy('dnd');
  },
  toggleRejectAnonymous(): Promise<void> {
    return this._togglePrivacy('rejectAnonymous');
  },
  toggleReadReceipts(): Promise<void> {
    return this._togglePrivacy('readReceipts');
  },
  toggleRejectNonContacts(): Promise<void> {
    return this._togglePrivacy('rejectNonContacts');
  },

  async _togglePrivacy(flag: PrivacyFlag): Promise<void> {
    const on = !isOn(this.state.accountSetting, flag);
    notePrivacy(this, flag, on);
    const { accountId, addressBookServer } = this.state;
    const own = addressBookServer ? this.lookupContact(accountId) : null;
    if (own) void this._abQueue.add(this._abRules.normalizeUri(own.uri)); // first, or the server's older value returns
    await this.setAccountSetting(`privacy.${flag}`, on);
    if (own) void this._abReplicateToServer(own); // the user's other devices find it there
  },

  /** Nobody disturbs a long piece of work. Several may overlap: the last `endDnd` puts things back. */
  async beginDnd(silent = false): Promise<void> {
    this._dndTransferCount += 1;
    if (this._dndTransferCount > 1) return;
    this._dndAccount = this.state.accountId;
    await this._holdDnd(true, silent);
  },

  async endDnd(silent = false): Promise<void> {
    if (this._dndTransferCount === 0) return;
    this._dndTransferCount -= 1;
    if (this._dndTransferCount === 0) await this._holdDnd(false, silent);
  },

  /** What the user had switched on himself stays on. */
  async _holdDnd(held: boolean, silent: boolean): Promise<void> {
    const account = this._dndAccount;
    let isOurs = false;
    await this._changeSettings(account, (settings) => {
      if (held) this._dndWasOn = isOn(settings, 'dnd');
      isOurs = !this._dndWasOn;
      return isOurs ? withHeldDnd(settings, held) : settings;
    });
    if (!isOurs || account !== this.state.accountId) return;
    this.syncAppDndToNative(held);
    if (!silent) notePrivacy(this, 'dnd', held);
  },
});

function notePrivacy(root: Nuvra, flag: PrivacyFlag, on: boolean): void {
  root.postSystemNotification(notices[flag][on ? 0 : 1]);
}
