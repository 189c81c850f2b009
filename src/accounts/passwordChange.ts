import { operations } from '../core/operations';
import { phone } from '../platform/phone';
import { setSipPassword } from './accountApi';
import { withSetting } from './settingRules';
import { validateSipPassword } from './sipPassword';

const RENEW_ESCROW_AFTER_MS = 5000;
const escrowIsOutdated = { section: 'account', key: 'escrowOutdated' };

export const passwordChange = operations({
  /** On the server first: what it refuses changes nothing here. */
  async changeSipPassword(newPassword: string): Promise<{ ok: true }> {
    const login = this._serverLogin();
    const hasPrivateKey = Boolean(this.state.keys?.private);
    const refusal = validateSipPassword(newPassword);
    if (refusal) throw new Error(refusal);
    await setSipPassword({ ...login, newPassword });

    const { account } = login;
    if (this._isSignedIn(account)) this.setState({ password: newPassword });
    this.setState(({ accountPasswords }) => ({ accountPasswords: { ...accountPasswords, [account]: newPassword } }));
    await this._storePassword(account, newPassword);
    if (hasPrivateKey) {
      await this._changeSettings(account, (settings) => withSetting(settings, escrowIsOutdated, true));
      this._session.after(RENEW_ESCROW_AFTER_MS, () => void this._renewKeyEscrow());
    }
    this.postSystemNotification('Password successfully changed');
    return { ok: true };
  },

  async _storePassword(account: string, password: string): Promise<void> {
    try {
      const hidden = await phone.secrets.protect(password);
      await this.ExecuteQuery('update accounts set password = ? where account = ?', [hidden, account]);
      await this.loadAccounts();
    } catch (error) {
      console.log('changeSipPassword: SQL update failed:', (error as Error).message);
    }
  },

  /**
   * The server keeps the private key under the account password: under the old one, the next phone could not open it.
   * Tried at each registration until it has worked.
   */
  async _renewKeyEscrow(): Promise<void> {
    const { accountId, accountSetting, password } = this.state;
    if (!accountSetting[escrowIsOutdated.section]?.[escrowIsOutdated.key]) return;
    this._abRestoreFailedSig = null;
    this._abEscrowVerifiedSig = null;
    try {
      await this._keyEscrowEnsure(accountId, { force: true, password });
      await this._changeSettings(accountId, (settings) => withSetting(settings, escrowIsOutdated, null));
    } catch (error) {
      console.log('changeSipPassword: re-escrow of encrypted key failed:', (error as Error).message);
    }
  },
});
