import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { phone } from '../platform/phone';
import { serversOf } from './accountMaps';

/** The signed-in account leaves first. */
const SIGN_IN_AFTER_MS = 50;
const SWITCH_WITHIN_MS = 20_000;

export const switching = operations({
  /** The user stays on the screen while another stored account takes the place of the present one. */
  async switchAccount(accountId: string, password: string): Promise<void> {
    if (!accountId || !password || this.unmounted || this._leavesForGood) return;
    beginSwitch(this);
    const { accountPasswords, accounts } = this.state;
    const isStored = accountPasswords?.[accountId] === password;
    const servers = serversOf(accountId, accounts[accountId]);
    const next = await this._logOut({ skipRoute: true });
    next?._signInTry.after(SIGN_IN_AFTER_MS, () => {
      if (isStored) void next._signInStored(accountId);
      else if (!servers[0] || next._isServedHere(servers[0])) void next.handleSignIn(accountId, password);
      else void next._signInElsewhere(servers, { accountId, password, accountVerified: false }, 'switchAccount');
    });
  },

  get _switchInProgress(): boolean {
    return this._switchInProgressTimer !== null;
  },

  _endSwitch(): void {
    phone.timers.cancel(this._switchInProgressTimer);
    this._switchInProgressTimer = null;
  },
});

function beginSwitch(root: Nuvra): void {
  root._endSwitch();
  root._switchInProgressTimer = phone.timers.after(SWITCH_WITHIN_MS, () => root._endSwitch());
}
