import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { Belongings } from '../../foundation/belongings';
import { setLogAccount } from '../../foundation/log';
import { setNumberDomain } from '../../foundation/phoneNumbers';
import { storedForm } from '../accountMaps';

export interface Enrolment {
  id: string;
  password: string;
  displayName: string;
  email?: string;
}

const LOOK_AGAIN_MS = 30_000;
const SIGN_IN_WITHIN_MS = 20_000;

interface Login {
  accountId: string;
  password: string;
  /** It has been registered before. */
  accountVerified: boolean;
}

export const signingIn = operations({
  async handleSignIn(address: string, password: string): Promise<void> {
    const accountId = storedForm(address, Object.keys(this.state.accounts));
    if (this._isOfAnother(accountId)) return this._leaveAccount().handleSignIn(accountId, password);
    const attempt = this._beginSignIn(accountId);
    this.signIn = true;
    await this._applyAccountSettings(accountId);
    if (attempt.lasts) this.handleRegistration(accountId, password, 'handleSignIn');
  },

  /** Done when the try has ended, one way or the other. */
  async _signInFromForm(address: string, password: string): Promise<void> {
    this.setState({ status: null });
    await this.handleSignIn(address, password);
    const { nuvra } = this.app;
    const attempt = nuvra._signInTry;
    const isOver = (): boolean => nuvra.state.status !== null || nuvra.state.registrationState === 'registered';
    await nuvra._waitUntil(() => !attempt.lasts || isOver(), SIGN_IN_WITHIN_MS);
  },

  async handleEnrollment(enrolment: Enrolment): Promise<void> {
    const { id, password, displayName, email = '' } = enrolment;
    if (this._isOfAnother(id)) return this._leaveAccount().handleEnrollment(enrolment);
    const attempt = this._beginSignIn(id);
    this._enrolledAccountId = id;
    this.signIn = true;
    this.changeRoute('/ready', 'enrollment');
    this.setState({ displayName, email, enrollment: true });
    await this._applyAccountSettings(id);
    if (attempt.lasts) this.handleRegistration(id, password, 'handleEnrollment');
  },

  /** The server in force until now must not see the account: nothing registers before the other one is found. */
  async _signInElsewhere(
    domains: readonly string[],
    { accountVerified, ...login }: Login,
    origin: string,
  ): Promise<void> {
    const attempt = this._beginSignIn(login.accountId);
    setLogAccount(login.accountId);
    this.setState({
      ...login,
      accountVerified: false,
      registrationState: null,
      registrationKeepalive: false,
      serverSettingsUrl: '',
      traceURL: '',
    });
    const settings = this._applyAccountSettings(login.accountId);
    const isFound = await findServer(this, domains, attempt);
    await settings;
    if (!attempt.lasts) return;
    if (!isFound) {
      this.showRegisterFailure(this.state.NuvraServerStatus || 'No server available');
      this._lookElsewhereAgain = () => void this._signInElsewhere(domains, { accountVerified, ...login }, origin);
      attempt.after(LOOK_AGAIN_MS, this._lookElsewhereAgain);
      return;
    }
    this.signIn = true;
    this.setState({ accountVerified });
    this.handleRegistration(login.accountId, login.password, origin);
  },

  /** Every sign-in leads through here. A fast connection may have registered the account by then. */
  handleRegistration(accountId: string, password: string, origin: string): void {
    if (this.signOut || !this.state.wsUrl) return;
    setLogAccount(accountId);
    void this.replayPersistedNativeLogs();
    void this._hydrateMeetingHandshakeState(accountId);
    if (this.state.account?.registrationState === 'registered') return;
    this.setState({ accountId, password });
    void this.refreshServerConfiguration(`signin-${origin}`);
    const { connection } = this.state;
    if (!connection) this.connectToNuvraServer(false, 'handleRegistration-pathA');
    else if (connection.state !== 'ready' && connection._accounts.has(accountId))
      this.connectToNuvraServer(true, 'handleRegistration-pathB2');
    // Also on a connection that is not ready yet: if it never is, the user hears of it.
    this.processRegistration(accountId, password);
  },

  /** The last try may have been another account's, that never got in. */
  _isOfAnother(account: string): boolean {
    return ![account, ''].includes(this.state.accountId);
  },

  /** What still waits for the last try is called off. In a root that has ended, the new one is over at once. */
  _beginSignIn(account: string): Belongings {
    this._signInTry.release();
    if (this.unmounted) return this._signInTry;
    this._signInTry = new Belongings();
    if (!this._session.lasts) this._session = new Belongings();
    this.signOut = false;
    this._lookElsewhereAgain = null;
    setNumberDomain(account);
    return this._signInTry;
  },

  _isServedHere(domain: string): boolean {
    return [this.state.nuvraDomain, this.state.defaultDomain].includes(domain);
  },
});

/** The first of these domains that has one is in force then. */
async function findServer(root: Nuvra, domains: readonly string[], attempt: Belongings): Promise<boolean> {
  for (const domain of domains) {
    await root.lookupNuvraServer(domain, false, true);
    if (!attempt.lasts) return false;
    if (root.state.nuvraDomain === domain) return true;
  }
  return false;
}
