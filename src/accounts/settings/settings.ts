import { ownName } from '../../contacts/saveRules';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import type { AccountSettings } from '../../foundation/accountSettings';
import { rowsOf } from '../../foundation/database';
import { timestampedLog } from '../../foundation/log';
import { textOf } from '../../foundation/outsideInput';
import { applyAccountSettingDefaults } from '../../foundation/settingsDefaults';
import type { PstnRules } from '../signingIn/serverConfiguration';
import {
  effectivePstnRules,
  hasLeakedDnd,
  parseSettingPath,
  readSettings,
  repairSettings,
  withSetting,
} from './settingRules';

type Change = (settings: AccountSettings) => AccountSettings;

/**
 * The settings of the signed-in account. Loads and changes take turns, and each change belongs to an account: one made
 * while the settings are still read, or while another account takes over, is neither lost nor written to the wrong row.
 */
export const settings = operations({
  async _applyAccountSettings(account: string): Promise<void> {
    if (!account) return;
    await Promise.all([
      this._accountTurns.take('settings', () => loadSettings(this, account)),
      loadOwnName(this, account),
    ]);
  },

  /** Without a value the setting goes. Answers all settings, or nothing when it isn't kept. */
  async setAccountSetting(path: string, value: unknown): Promise<AccountSettings | undefined> {
    const { accountId } = this.state;
    const place = parseSettingPath(path);
    if (!place) console.log('setAccountSetting: expected "section.key", not', path);
    if (!place || !accountId) return undefined;

    let before: AccountSettings = {};
    const after = await this._changeSettings(accountId, (present) => {
      before = present;
      return withSetting(present, place, value);
    });
    const { nuvra } = this.app;
    if (after && nuvra._isSignedIn(accountId)) nuvra._followSetting(path, after, before);
    return after;
  },

  async _changeSettings(account: string, change: Change): Promise<AccountSettings | undefined> {
    if (!account) return undefined;
    const changed = await this._accountTurns.take('settings', async () => {
      const root = this.app.nuvra; // whoever has signed out and in again sees the change there
      if (root._isSignedIn(account) && this._accountSettingId !== account) await loadSettings(root, account);
      const isCurrent = root._isSignedIn(account);
      const before = isCurrent ? root.state.accountSetting : await storedSettingsOf(this, account);
      const after = before && change(before);
      if (!after || after === before) return { after };

      // Written within the turn, so that whoever loads next reads it. What could not be read is not replaced.
      const isRead = !isCurrent || this._accountSettingId === account;
      const written = isRead ? this._persistAccountSettings(account, after) : undefined;
      if (isCurrent) root.setState({ accountSetting: after });
      return { after, written };
    });
    if ((await changed.written) !== false) return changed.after ?? undefined;
    if (this._isSignedIn(account)) await this._accountTurns.take('settings', () => loadSettings(this, account));
    return undefined;
  },

  /** A new account has had no row until it was registered: what was set before goes there now. */
  async _storeFirstSettings(account: string): Promise<void> {
    await this._accountTurns.take('settings', async () => {
      const isRead = account === this.state.accountId && account === this._accountSettingId;
      if (isRead) await this._persistAccountSettings(account, this.state.accountSetting);
    });
  },

  /** False when the database refuses. */
  async _persistAccountSettings(account: string, accountSetting: AccountSettings): Promise<boolean> {
    const text = JSON.stringify(accountSetting);
    try {
      await this.ExecuteQuery('update accounts set settings = ? where account = ?', [text, account]);
      return true;
    } catch (error) {
      console.log('The account settings are not stored:', error);
      return false;
    }
  },

  getEffectivePstnRules(): PstnRules {
    return effectivePstnRules(this.state.pstnRules, this.state.accountSetting);
  },
});

/** Others see it from the first registration on, and that doesn't wait for the contacts. */
async function loadOwnName(root: Nuvra, account: string): Promise<void> {
  const attempt = root._signInTry;
  const query = 'select name, uri from contacts where account = ?1 and uri = ?1 collate nocase and deleted is not 1';
  const [row] = await root.ExecuteQuery(query, [account]).then(rowsOf, () => []);
  const displayName = row ? ownName({ name: String(row['name'] ?? ''), uri: String(row['uri']) }) : '';
  if (displayName && attempt.lasts) root.setState({ displayName });
}

async function loadSettings(root: Nuvra, account: string): Promise<void> {
  const stored = await storedSettingsOf(root, account);
  if (root.unmounted) return;
  const accountSetting = repairSettings(stored ?? applyAccountSettingDefaults());
  if (stored && hasLeakedDnd(stored)) {
    const dnd = Boolean(stored['privacy']?.['dnd']);
    timestampedLog(`[ab] [migrate] leaked setup DND found on load for ${account} (dnd=${dnd}) — releasing`);
  }
  if (stored && accountSetting !== stored) void root._persistAccountSettings(account, accountSetting);
  root._accountSettingId = stored && account;
  root._useSettings(accountSetting);
  root.setState({ accountSetting });
  root.syncAppDndToNative();
  if (account === root.state.accountId) root._abMaybeRun('accountSettingsLoaded');
}

/** Null when the database fails. */
async function storedSettingsOf(root: Nuvra, account: string): Promise<AccountSettings | null> {
  try {
    const [row] = rowsOf(await root.ExecuteQuery('select settings from accounts where account = ?', [account]));
    return readSettings(textOf(row?.['settings']));
  } catch (error) {
    console.log('The account settings cannot be read:', error);
    return null;
  }
}
