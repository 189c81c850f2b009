import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { phone } from '../platform/phone';
import { setSipPassword } from './accountApi';
import { validateSipPassword } from './signingIn/sipPassword';

const RENEW_ESCROW_AFTER_MS = 5000;

export const passwordChange = operations({
  /** On the server first: what it refuses changes nothing here. */
  async changeSipPassword(newPassword: string): Promise<{ ok: true }> {
    const login = this._serverLogin();
    const refusal = validateSipPassword(newPassword);
    if (refusal) throw new Error(refusal);
    await setSipPassword({ ...login, newPassword });

    const { account } = login;
    if (this._isSignedIn(account)) this.setState({ password: newPassword });
    this.setState(({ accountPasswords }) => ({ accountPasswords: { ...accountPasswords, [account]: newPassword } }));
    await storePassword(this, account, newPassword);
    if (this._isSignedIn(account)) this._session.after(RENEW_ESCROW_AFTER_MS, () => void renewKeyEscrow(this, account));
    this.postSystemNotification('Password successfully changed');
    return { ok: true };
  },
});

async function storePassword(root: Nuvra, account: string, password: string): Promise<void> {
  try {
    const hidden = await phone.secrets.protect(password);
    await root.ExecuteQuery('update accounts set password = ? where account = ?', [hidden, account]);
    await root.app.nuvra.loadAccounts();
  } catch (error) {
    console.log('changeSipPassword: SQL update failed:', (error as Error).message);
  }
}

/** Under the old password, the account's next phone could not open it. The next registration tries again. */
async function renewKeyEscrow(root: Nuvra, account: string): Promise<void> {
  const { keys, password } = root.state;
  if (!keys?.private) return;
  await root._keyEscrowEnsure(account, { force: true, password }).catch((error: Error) => {
    console.log('changeSipPassword: re-escrow of encrypted key failed:', error.message);
  });
}
