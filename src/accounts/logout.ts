import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { setLogAccount, timestampedLog } from '../foundation/log';

export const loggingOut = operations({
  /** The account stays on the phone with its data and its password, and the connection stays open. */
  logout(): void {
    void this._logOut({ skipRoute: false });
  },

  /**
   * Done when the account has left: at once, unless somebody must hear first that the user's place is shared no longer.
   * Answers the root in which the next account signs in; null when the user has left in another way meanwhile.
   */
  async _logOut({ skipRoute }: { skipRoute: boolean }): Promise<Nuvra | null> {
    const { accountId } = this.state;
    const telling = this._stopSharingPlaces();
    if (telling) await telling;
    if (this._leavesForGood) return null; // which leads to the sign-in form, too
    if (this.unmounted) return skipRoute ? null : stayOut(this.app.nuvra);
    this._snapshotLogoutState('logout()');
    const next = this._leaveAccount();
    if (accountId) void next.saveSqlAccount(accountId, 0);
    setLogAccount();
    if (!skipRoute) {
      next._endSwitch();
      next.changeRoute('/login', 'user logout');
    }
    return next;
  },

  /** What is stored of it stays as it is. Answers the root in which the next account signs in. */
  _leaveAccount(): Nuvra {
    void this._stopSharingPlaces();
    this._signOffFromServer();
    return this.resetState();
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

  /** Nothing of the account is left in memory: another root takes the place of this one. */
  resetState(): Nuvra {
    this._flushContactDeleteBurst();
    this._keptMemos.end();
    if (this._isSharing) this.setState({ sharedContent: [] }); // it is on its way: nobody else is asked what to do with it
    this._end();
    this.callKeeper?.setAvailable(false);
    this._serverChoices += 1; // a server that is still looked for was to be this account's
    return this.app.changeRoot();
  },

  /** With its account, or with the app. What is still underway is stored for the account, and nobody sees it. */
  _end(): void {
    this._signInTry.release();
    this._session.release();
    this.owned.release();
    this.callKeeper?.destroy();
    this.signOut = true;
    this.unmounted = true;
  },

  _snapshotLogoutState(label: string): void {
    const { accountId, accountVerified, nuvraDomain, registrationState } = this.state;
    const { signIn, signOut } = this;
    console.log('[logout]', label, { accountId, accountVerified, nuvraDomain, registrationState, signIn, signOut });
  },
});

/** The user was on the way to another account, and has thought better of it while somebody was being told. */
function stayOut(next: Nuvra): null {
  if (next.unmounted || next.state.accountId) return null;
  next._signInTry.release();
  next._endSwitch();
  next.changeRoute('/login', 'user logout');
  return null;
}
