import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { Connection } from '../nuvrartc/types';
import { phone } from '../platform/phone';

/** What the phone says of its network may be wrong: now and then the connection is tried all the same. */
const TRIES_AFTER_SKIPS = 10;

/** A live position is worth nothing when it doesn't get out: while the user shares one, the connection is looked after. */
export const connectionWatch = operations({
  /** On this device. */
  _activeShareCount(): number {
    return this._locationEngine.shares.running().length;
  },

  _forceReconnectForShares(reason: string): void {
    const connection = lostConnection(this);
    if (!connection) return;
    timestampedLog('[location] watchdog:', reason, `socket state=${connection.state}`, '— reconnecting now');
    this._liveShareNetSkips = 0;
    connection.reconnect();
  },

  _liveShareWatchdogTick(): void {
    const connection = lostConnection(this);
    if (!connection) return;
    this._netReachable = phone.network.state().connected && phone.network.state().internetReachable;
    this._liveShareNetSkips = this._netReachable ? 0 : this._liveShareNetSkips + 1;
    if (this._liveShareNetSkips % TRIES_AFTER_SKIPS !== 0) return;
    timestampedLog('[location] watchdog: reconnecting for', this._activeShareCount(), 'shares');
    void this._refreshBattOptExempt();
    connection.reconnect();
  },
});

/** Null while it works, or is about to. */
function lostConnection(root: Nuvra): Connection | null {
  const { connection } = root.state;
  const isLost = connection && connection.state !== 'ready' && connection.state !== 'connecting';
  return isLost && root._activeShareCount() > 0 ? connection : null;
}
