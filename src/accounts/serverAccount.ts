import type { ContactChange } from '../contacts/changeContact';
import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { getAccountInfo } from './accountApi';
import { AccountApiError, type ServerLogin } from './digestRequest';
import { findPendingValue, pendingKeys, withServerAccount } from './settings/pendingSettings';
import type { ServerAccountInfo } from './signingIn/serverConfiguration';

const RETRY_MS = 60_000;

/** What the server knows of the signed-in account. */
export const serverAccount = operations({
  _canAskServer(): boolean {
    const { accountId, password, serverSettingsUrl } = this.state;
    return Boolean(accountId && password && serverSettingsUrl);
  },

  /** Fails when there is nothing to ask with, or another account is signed in by now. */
  _serverLogin(account?: string): ServerLogin {
    const { accountId, password, serverSettingsUrl } = this.state;
    if (!this._canAskServer() || (account ?? accountId) !== accountId) throw new Error('No SIP credentials available');
    return { account: accountId, password, url: serverSettingsUrl };
  },

  /** Once after each sign-in, and whenever forced. One question at a time: meanwhile the last answer has to do. */
  async refreshAccountInfo({ force = false } = {}): Promise<ServerAccountInfo | null> {
    if (!this._canAskServer()) return null;
    if (this.startedByPush) {
      this._accountInfoPostponed = true;
      return null;
    }
    if (this._accountInfoInFlight) this._accountInfoOutdated ||= force;
    if (this._accountInfoInFlight || (this._accountInfoFetchedThisSession && !force)) return this.state.accountInfo;

    const login = this._serverLogin();
    const session = this._session;
    this._accountInfoInFlight = true;
    this._accountInfoOutdated = false;
    const answer = await getAccountInfo(login).catch((error: Error) => error);
    if (!session.lasts) return null;
    this._accountInfoInFlight = false;
    const isOutdated = this._accountInfoOutdated || login.password !== this.state.password;
    if (isOutdated) return this.refreshAccountInfo({ force: true });
    this._cancelAccountInfoRetry?.();
    if (answer instanceof Error) {
      accountInfoFailed(this, answer);
      throw answer;
    }
    this._accountInfoFetchedThisSession = true;
    await this._takeAccountInfo(login.account, answer);
    return answer;
  },

  _refreshAccountInfoNow(): Promise<ServerAccountInfo | null> {
    return this.refreshAccountInfo({ force: true });
  },

  async _takeAccountInfo(account: string, info: ServerAccountInfo): Promise<void> {
    const { allow_delete, email: known, groups, owner, pstn } = info;
    const summary = { account, email: known, owner, allow_delete, groups, pstn };
    console.log('[account] [server] snapshot received', JSON.stringify(summary));
    const { accountInfoError, accountSetting, pstnRules, registrationState } = this.state;
    // What the user has changed here may still be on its way, and not every server knows an address.
    const onServer = (findPendingValue(accountSetting, 'email') ?? info.email)?.trim();
    const email = onServer || this.lookupContact(account)?.email || account;
    this.setState({ accountInfo: info, accountInfoError: null, email });
    if (accountInfoError && registrationState === 'registered') this.setState({ registerErrorCode: null });

    const settings = await this._changeSettings(account, (present) =>
      withServerAccount(present, info, pstnRules, Date.now()),
    );
    if (!this._isSignedIn(account)) return;
    if (settings && pendingKeys(settings).length > 0) this._startReconciliationTimer();
    await keepOwnEmail(this, account, onServer).catch((error: Error) => {
      console.log('The own contact keeps its e-mail address:', error.message);
    });
    if (info.call_history) void this.processServerCallHistory(info.call_history);
  },
});

async function keepOwnEmail(root: Nuvra, account: string, onServer?: string): Promise<void> {
  const change = ({ email }: Contact): ContactChange => ({ email: onServer || email || account });
  const contact = root.lookupContact(account);
  if (!contact || contact.email === change(contact).email) return;
  await root.changeContact(contact.id, change, 'editContact'); // the address book says the same
}

/** The former answer stays until the server gives another one. */
function accountInfoFailed(root: Nuvra, error: Error): void {
  console.log('refreshAccountInfo failed:', error.message);
  root.setState({ accountInfoError: error.message });
  if (error instanceof AccountApiError && error.status >= 400) {
    root.setState({ registerErrorCode: String(error.status) });
  }
  root._cancelAccountInfoRetry = root._session.after(RETRY_MS, () => {
    root.refreshAccountInfo({ force: true }).catch(() => undefined);
  });
}
