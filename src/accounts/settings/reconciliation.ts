import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { timestampedLog } from '../../foundation/log';
import {
  findPendingValue,
  isServerSetting,
  pendingKeys,
  type ServerSetting,
  withoutPending,
  withPending,
} from './pendingSettings';

const RETRY_MS = 60_000;

/** Changes that the server has not taken yet. They are tried again until it has. */
export const reconciliation = operations({
  async _queuePendingServerSetting(account: string, key: ServerSetting, value: string): Promise<void> {
    logQueued(key, value, '(no error)');
    const pending = { value, queuedAt: Date.now(), lastError: null };
    await this._changeSettings(account, (settings) => withPending(settings, key, pending));
  },

  /** Unless a newer value waits by now: that one has a try of its own. */
  async _retryServerSettingLater(account: string, key: ServerSetting, value: string, error: Error): Promise<void> {
    logQueued(key, value, error.message);
    const pending = { value, queuedAt: Date.now(), lastError: error.message };
    await this._changeSettings(account, (settings) =>
      findPendingValue(settings, key) === value ? withPending(settings, key, pending) : settings,
    );
    if (this._isSignedIn(account)) this._startReconciliationTimer();
  },

  /** Unless a newer value waits by now. */
  async _clearPendingServerSetting(account: string, key: string, value: string | null): Promise<void> {
    await this._changeSettings(account, (settings) =>
      findPendingValue(settings, key) === value ? withoutPending(settings, key) : settings,
    );
    timestampedLog('[sync] cleared pending', key);
    if (this._isSignedIn(account) && this.serverSettingsSynced) this._stopReconciliationTimer();
  },

  /** False while a setting waits to be written to the server. */
  get serverSettingsSynced(): boolean {
    return pendingKeys(this.state.accountSetting).length === 0;
  },

  _startReconciliationTimer(): void {
    if (this._reconciliationTimer !== null) return;
    this._reconciliationTimer = this._session.every(RETRY_MS, () => void this._reconcilePendingServerSettings());
    timestampedLog('[sync] reconciliation timer started (60s)');
  },

  _stopReconciliationTimer(): void {
    if (this._reconciliationTimer === null) return;
    this._reconciliationTimer();
    this._reconciliationTimer = null;
    timestampedLog('[sync] reconciliation timer stopped');
  },

  async _reconcilePendingServerSettings(): Promise<void> {
    const { accountId, accountSetting } = this.state;
    const session = this._session;
    const keys = pendingKeys(accountSetting);
    if (keys.length === 0) return this._stopReconciliationTimer();
    if (!this._canAskServer()) return;
    timestampedLog('[sync] reconciling', keys.length, 'pending entries:', keys);
    let isAnyTaken = false;
    for (const key of keys) {
      if (!session.lasts) return;
      if (await retryServerSetting(this, accountId, key)) isAnyTaken = true;
    }
    if (isAnyTaken) await this.refreshAccountInfo({ force: true }).catch(() => undefined);
  },
});

function logQueued(key: ServerSetting, value: string, reason: string): void {
  timestampedLog('[sync] queued pending', key, '=', JSON.stringify(value), '— reason:', reason);
}

async function retryServerSetting(root: Nuvra, account: string, key: string): Promise<boolean> {
  const value = findPendingValue(root.state.accountSetting, key);
  if (value === null || !isServerSetting(key)) {
    timestampedLog('[sync] unknown pending key', key, '— dropping');
    await root._clearPendingServerSetting(account, key, value);
    return false;
  }
  if (root._serverSettingTurns.isTaken(key)) return false; // a value that may be newer is on its way
  return root._deliverServerSetting(account, key, value).then(
    () => true,
    (error: Error) => {
      timestampedLog('[sync] retry failed for', key, '—', error.message, '— will retry in 60s');
      return false;
    },
  );
}
