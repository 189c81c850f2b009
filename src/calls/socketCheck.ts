import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';

const CALL_ARRIVES_WITHIN_MS = 7000;
const PING_WITHIN_MS = 2000;

const tell = (callUUID: string, ...what: unknown[]): void =>
  timestampedLog(`[call] [ui] call_id=${callUUID}`, '00', ...what);

/** A push has announced a call, and the call itself comes over the connection: one that is dead must be replaced soon. */
export const socketCheck = operations({
  _armFcmWssHealthcheck(callUUID: string): void {
    if (!callUUID || this._fcmCallHealthchecks.has(callUUID)) return;
    const isAwaited = (): boolean => this._fcmCallHealthchecks.get(callUUID) === giveUp;
    const giveUp = this.owned.after(CALL_ARRIVES_WITHIN_MS, () => {
      if (!isAwaited()) return; // the account has left
      this._fcmCallHealthchecks.delete(callUUID);
      const { connection, registrationState } = this.state;
      tell(callUUID, 'fcm_wss_healthcheck failed', connection?.state ?? null, registrationState);
      this.connectToNuvraServer(true, 'fcm_wss_healthcheck');
    });
    this._fcmCallHealthchecks.set(callUUID, giveUp);
    const { connection } = this.state;
    if (connection?.state !== 'ready') return tell(callUUID, 'fcm_wss_probe skipped', connection?.state ?? null);
    const since = Date.now();
    connection.ping(PING_WITHIN_MS).then(
      () => {
        if (!isAwaited()) return;
        tell(callUUID, 'fcm_wss_probe answered after', Date.now() - since, 'ms');
        this._clearFcmWssHealthcheck(callUUID, 'probe_acked');
      },
      (error) => {
        if (!isAwaited()) return;
        tell(callUUID, 'fcm_wss_probe failed after', Date.now() - since, 'ms', error);
        this._clearFcmWssHealthcheck(callUUID, 'probe_failed');
        this.connectToNuvraServer(true, 'fcm_wss_probe_failed');
      },
    );
  },

  _clearFcmWssHealthcheck(callUUID: string, reason: string): void {
    const giveUp = this._fcmCallHealthchecks.get(callUUID);
    if (!giveUp) return;
    giveUp();
    this._fcmCallHealthchecks.delete(callUUID);
    tell(callUUID, 'fcm_wss_healthcheck cleared:', reason);
  },
});
