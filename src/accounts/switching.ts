import { operations } from '../core/operations';
import { phone } from '../platform/phone';
import { serversOf } from './accountMaps';

/** The signed-in account leaves first. */
const SIGN_IN_AFTER_MS = 50;
const SWITCH_WITHIN_MS = 20_000;

export const switching = operations({
  /** The user stays on the screen while another stored account takes the place of the present one. */
  async switchAccount(accountId: string, password: string): Promise<void> {
    if (!accountId || !password || this._isBeingDeleted) return;
    this._beginSwitch();
    const { accountPasswords, accounts } = this.state;
    const isStored = accountPasswords?.[accountId] === password;
    const servers = serversOf(accountId, accounts[accountId]);
    await this._logOut({ skipRoute: true });
    this._signInTry.after(SIGN_IN_AFTER_MS, () => {
      if (isStored) void this._signInStored(accountId);
      else if (!servers[0] || this._isServedHere(servers[0])) void this.handleSignIn(accountId, password);
      else void this._signInElsewhere(servers, { accountId, password, accountVerified: false }, 'switchAccount');
    });
  },

  get _switchInProgress(): boolean {
    return this._switchInProgressTimer !== null;
  },

  _beginSwitch(): void {
    this._endSwitch();
    this._switchInProgressTimer = phone.timers.after(SWITCH_WITHIN_MS, () => this._endSwitch());
  },

  _endSwitch(): void {
    phone.timers.cancel(this._switchInProgressTimer);
    this._switchInProgressTimer = null;
  },
});
