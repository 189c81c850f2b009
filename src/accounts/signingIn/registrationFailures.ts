import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { timestampedLog } from '../../foundation/log';
import { objectSerial } from '../../foundation/objectSerial';
import { codeIn, readRefusal, retryDelay } from './registrationRules';

/** A verified account that hears nothing for so long is registered anew. */
const REGISTER_WITHIN_MS = 10_000;

/** What becomes of an account that the server refuses or does not answer. */
export const registrationFailures = operations({
  _registrationRefused(reason: string): void {
    const { code, isFinal, isWrongPassword, text } = readRefusal(reason);
    this.showRegisterFailure(text);
    this._stopRegistrationWatch();
    if (isWrongPassword && this.state.accountVerified) this.setState({ passwordChanged: true });
    if (!isFinal) return this._scheduleRegistrationRetry(code);
    timestampedLog(`[account] [register] not retrying, terminal failure: ${reason}`);
    this._resetRegistrationRetry('terminal failure');
  },

  /** The form has the address, and not the old password. What waits to be sent leaves after the sign-in. */
  _signInAnew(): void {
    const { accountId } = this.state;
    this.setState(({ accountPasswords, serversAccounts }) => {
      const { [accountId]: _old, ...others } = accountPasswords ?? {};
      const servers = Object.entries(serversAccounts).map(([server, stored]) => [
        server,
        stored.account === accountId ? { account: accountId, password: '' } : stored,
      ]);
      return { accountPasswords: others, serversAccounts: Object.fromEntries(servers) };
    });
    this.ExecuteQuery(`update accounts set password = '' where account = ?`, [accountId]).catch((error: Error) =>
      timestampedLog('[account] the old password stays:', error.message),
    );
    this.logout();
  },

  showRegisterFailure(reason: string | number): void {
    const text = String(reason);
    const msg = `Sign In failed: ${text}`;
    const isWrongLogin = text.includes('Wrong');
    // The status stands on the sign-in screen alone. At home, what passes by itself needs no words.
    if (this._switchInProgress) {
      this._endSwitch();
      const body = (typeof reason === 'string' && reason) || 'Sign in failed';
      this._notificationCenter?.postSystemNotification('Account switch failed', { body });
    } else if (isWrongLogin && this.currentRoute !== '/login') this.postSystemNotification(msg);
    if (isWrongLogin) {
      this.signIn = false;
      this._dropAccount();
    }
    timestampedLog(`[account] [register] error: ${text}`, 'on [wss]', objectSerial(this.state.connection));
    this.setState({
      registrationState: isWrongLogin ? null : 'failed',
      registerErrorCode: codeIn(text),
      status: { msg, level: 'danger' },
    });
    this.updateLoading(null, 'show_register_failure');
    // A known account never falls back to the sign-in form because of a failure.
    if (this.currentRoute === '/login' && this.state.accountVerified) this.changeRoute('/ready', 'register failure');
  },

  _scheduleRegistrationRetry(code: string | null): void {
    this._cancelRegistrationRetry();
    const delay = retryDelay(this.registrationRetryCount);
    this.registrationRetryCount += 1;
    timestampedLog(
      `[account] [register] retry in ${Math.round(delay / 1000)}s`,
      `(failure ${this.registrationRetryCount}, code ${code ?? 'none'})`,
    );
    this.registrationRetryTimer = this._session.after(delay, () => {
      this.registrationRetryTimer = null;
      retryRegistration(this);
    });
  },

  _cancelRegistrationRetry(reason?: string): void {
    if (this.registrationRetryTimer === null) return;
    timestampedLog(`[account] [register] cancel retry timer${reason ? ` (${reason})` : ''}`);
    this.registrationRetryTimer();
    this.registrationRetryTimer = null;
  },

  /** The next failure waits the first delay again. */
  _resetRegistrationRetry(reason: string): void {
    this._cancelRegistrationRetry(reason);
    this.registrationRetryCount = 0;
  },

  _watchRegistration(): void {
    this._stopRegistrationWatch();
    this.registrationFailureTimer = this._session.after(REGISTER_WITHIN_MS, () => {
      this.registrationFailureTimer = null;
      this.showRegisterFailure('Register timeout');
      this.processRegistration(this.state.accountId, this.state.password);
    });
  },

  _stopRegistrationWatch(): void {
    if (this.registrationFailureTimer === null) return;
    timestampedLog('[account] [register] cancel timer');
    this.registrationFailureTimer();
    this.registrationFailureTimer = null;
  },
});

function retryRegistration(root: Nuvra): void {
  if (!root.state.account) timestampedLog('[account] [register] retry skipped, no account');
  else if (root.state.connection?.state !== 'ready')
    timestampedLog('[account] [register] retry skipped, [wss] not ready');
  else {
    timestampedLog('[account] [register] retrying now');
    root.state.account.register();
  }
}
