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
    return togglePrivacy(this, 'dnd');
  },
  toggleRejectAnonymous(): Promise<void> {
    return togglePrivacy(this, 'rejectAnonymous');
  },
  toggleReadReceipts(): Promise<void> {
    return togglePrivacy(this, 'readReceipts');
  },
  toggleRejectNonContacts(): Promise<void> {
    return togglePrivacy(this, 'rejectNonContacts');
  },

  /** Nobody disturbs a long piece of work. Several may overlap: the last `endDnd` puts things back. */
  async beginDnd(silent = false): Promise<void> {
    this._dndTransferCount += 1;
    if (this._dndTransferCount > 1) return;
    this._dndAccount = this.state.accountId;
    await holdDnd(this, true, silent);
  },

  async endDnd(silent = false): Promise<void> {
    if (this._dndTransferCount === 0) return;
    this._dndTransferCount -= 1;
    if (this._dndTransferCount === 0) await holdDnd(this, false, silent);
  },
});

function notePrivacy(root: Nuvra, flag: PrivacyFlag, on: boolean): void {
  root.postSystemNotification(notices[flag][on ? 0 : 1]);
}

async function togglePrivacy(root: Nuvra, flag: PrivacyFlag): Promise<void> {
  const on = !isOn(root.state.accountSetting, flag);
  const { accountId, addressBookServer } = root.state;
  const own = addressBookServer ? root.lookupContact(accountId) : null;
  if (own) void root._abQueue.add(root._abRules.normalizeUri(own.uri)); // first, or the server's older value returns
  if (!(await root.setAccountSetting(`privacy.${flag}`, on))) return;
  notePrivacy(root, flag, on);
  if (own) void root._abReplicateToServer(own); // the user's other devices find it there
}

/** What the user had switched on himself stays on. */
async function holdDnd(root: Nuvra, held: boolean, silent: boolean): Promise<void> {
  const account = root._dndAccount;
  let isOurs = false;
  await root._changeSettings(account, (settings) => {
    if (held) root._dndWasOn = isOn(settings, 'dnd');
    isOurs = !root._dndWasOn;
    return isOurs ? withHeldDnd(settings, held) : settings;
  });
  if (!isOurs || !root._isSignedIn(account)) return;
  root.syncAppDndToNative(held);
  if (!silent) notePrivacy(root, 'dnd', held);
}
