import { fieldsOfAccount } from '../core/fields';
import { operations } from '../core/operations';
import { stateOfAccount } from '../core/state';
import { setLogAccount, timestampedLog } from '../foundation/log';

export const loggingOut = operations({
  /** The account stays on the phone with its data and its password, and the connection stays open. */
  logout(): void {
    void this._logOut({ skipRoute: false });
  },

  /** Done when the account has left: at once, unless somebody must hear first that the user's place is shared no longer. */
  async _logOut({ skipRoute }: { skipRoute: boolean }): Promise<void> {
    if (this._isBeingDeleted) return;
    const { accountId } = this.state;
    const session = this._session;
    const telling = this._stopSharingPlaces();
    if (telling) {
      await telling;
      if (!session.lasts) return; // signed out twice
    }
    this._snapshotLogoutState('logout()');
    this._leaveAccount();
    if (accountId) void this.saveSqlAccount(accountId, 0);
    setLogAccount();
    if (!skipRoute) {
      this._endSwitch();
      this.changeRoute('/login', 'user logout');
    }
  },

  /** What is stored of it stays as it is. */
  _leaveAccount(): void {
    this.signOut = true;
    void this._stopSharingPlaces();
    this._signOffFromServer();
    this.resetState();
  },

  /** Null when nothing was shared; else done when everybody has been told, or can't be. */
  _stopSharingPlaces(): Promise<void> | null {
    try {
      return this._locationEngine.stopAllSharesForLogout();
    } catch (error) {
      timestampedLog('[location] shares not stopped:', error);
      return null;
    }
  },

  /** The server stops bringing calls and messages to this phone. */
  _signOffFromServer(): void {
    this._leaveCalls();
    this.state.account?.unregister();
    this._dropAccount();
  },

  /**
   * Nothing of the signed-in account is left in memory, and nothing goes on for it: what the folders keep of an account
   * begins anew, whatever it is.
   */
  resetState(): void {
    this.signOut = true;
    this._endSession();
    this.callKeeper?.setAvailable(false);
    this._flushContactDeleteBurst();
    this._serverChoices += 1; // a server that is still looked for was to be this account's
    this._keptMemos.end();
    Object.assign(this, fieldsOfAccount());
    // What came from another app may well wait for the next sign-in.
    this.setState(({ sharedContent }) => ({ ...stateOfAccount(), shareToContacts: sharedContent.length > 0 }));
  },

  _snapshotLogoutState(label: string): void {
    const { accountId, accountVerified, nuvraDomain, registrationState } = this.state;
    const { signIn, signOut } = this;
    console.log('[logout]', label, { accountId, accountVerified, nuvraDomain, registrationState, signIn, signOut });
  },
});
