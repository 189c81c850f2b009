import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';

const OPEN_FOR_MS = 45_000;

/** A call that was accepted on the phone's card, and isn't here yet. */
export interface PushAcceptGate {
  callUUID: string;
  targetRoute: '/call' | '/conference';
  /** Milliseconds since 1970. */
  deadlineAt: number;
  cancel(): void;
}

/** While it is open, the screen of the accepted call stays, whatever the start of the app would show. */
export const pushAcceptGate = operations({
  _openPushAcceptGate(callUUID: string, targetRoute: PushAcceptGate['targetRoute']): void {
    if (this._pushAcceptGate?.callUUID === callUUID) return;
    this._closePushAcceptGate('superseded');
    const cancel = this.owned.after(OPEN_FOR_MS, () => {
      this._closePushAcceptGate('timeout');
      if (this.currentRoute === targetRoute && !this.state.currentCall)
        this.changeRoute('/ready', 'push_accept_gate_timeout');
    });
    this._pushAcceptGate = { callUUID, targetRoute, deadlineAt: Date.now() + OPEN_FOR_MS, cancel };
    this.setState({ pushAcceptInProgress: true });
  },

  _closePushAcceptGate(reason: string): void {
    const gate = this._pushAcceptGate;
    if (!gate) return;
    timestampedLog(`[call] [ui] call_id=${gate.callUUID}`, 'push_accept_gate closed:', reason);
    gate.cancel();
    this._clearFcmWssHealthcheck(gate.callUUID, `gate_closed_${reason}`);
    this._pushAcceptGate = null;
    if (!this.unmounted) this.setState({ pushAcceptInProgress: false, remoteDisplayName: null });
  },

  /** A phone that slept may be past the deadline before the timer says so. */
  _isPushAcceptGateActive(): boolean {
    if (!this._pushAcceptGate) return false;
    if (Date.now() < this._pushAcceptGate.deadlineAt) return true;
    this._closePushAcceptGate('stale');
    return false;
  },
});
