import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { isEmailAddress } from '../../foundation/addresses';
import { type Given, textOf } from '../../foundation/outsideInput';
import { setCallerId, setServerEmail } from '../accountApi';
import { validateCallerId } from '../callerIds';
import { AccountApiError, type ServerLogin } from '../digestRequest';
import { type ServerSetting, wireCallerId } from './pendingSettings';

const refusals: Record<ServerSetting, string> = {
  email: 'The server refused the e-mail address',
  caller_id: 'The server refused the caller id',
};

/**
 * The user's e-mail address and caller id on the server. A change waits among the account's settings until the server
 * has taken it, so it outlives a lost connection and the end of the app.
 */
export const serverSettings = operations({
  /** An empty address clears the present one. */
  async setServerEmail(typed: string): Promise<Given> {
    const email = typed.trim();
    if (email && !isEmailAddress(email)) throw new Error('Invalid email address');
    const answer = await changeOnServer(this, 'email', email);
    this.refreshAccountInfo({ force: true }).catch(() => undefined);
    return answer;
  },

  async setServerCallerId(typed: string): Promise<Given> {
    const callerId = typed.trim();
    const refusal = validateCallerId(callerId);
    if (refusal) throw new Error(refusal);
    const answer = await changeOnServer(this, 'caller_id', callerId);
    await this.refreshAccountInfo({ force: true }).catch(() => undefined);
    return answer;
  },

  /** One value after the other: whichever arrives last stays. */
  _deliverServerSetting(account: string, key: ServerSetting, value: string): Promise<Given> {
    return this._serverSettingTurns.take(key, () => deliverNow(this, account, key, value));
  },

  async _pushServerEmail(login: ServerLogin, email: string): Promise<Given> {
    const answer = await setServerEmail({ ...login, email });
    if (this._isSignedIn(login.account)) this.setState({ email: textOf(answer['email']) ?? email });
    return answer;
  },

  _pushServerCallerId(login: ServerLogin, callerId: string): Promise<Given> {
    return setCallerId({ ...login, callerId: wireCallerId(callerId, this.state.pstnRules) });
  },
});

async function changeOnServer(root: Nuvra, key: ServerSetting, value: string): Promise<Given> {
  const { accountId } = root.state;
  await root._queuePendingServerSetting(accountId, key, value);
  return root._deliverServerSetting(accountId, key, value);
}

/** Fails with the server's error. What it refused waits no longer, and the user is told. */
async function deliverNow(root: Nuvra, account: string, key: ServerSetting, value: string): Promise<Given> {
  try {
    const login = root._serverLogin(account);
    const answer = await (key === 'email'
      ? root._pushServerEmail(login, value)
      : root._pushServerCallerId(login, value));
    await root._clearPendingServerSetting(account, key, value);
    return answer;
  } catch (error) {
    if (error instanceof AccountApiError && error.isRefusal) {
      await root._clearPendingServerSetting(account, key, value);
      root.postSystemNotification(refusals[key]);
    } else await root._retryServerSettingLater(account, key, value, error as Error);
    throw error;
  }
}
