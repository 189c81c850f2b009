import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { Call } from '../nuvrartc/types';
import { isTwoPersonCall } from './callKinds';
import { markMissed } from './history/callBookkeeping';

const OFFERED_AGAIN_WITHIN_MS = 30_000;

/** Calls that ring while the connection is lost: the server offers them again, under the same id. */
export const revival = operations({
  /** The connection is lost. */
  _holdIncomingCalls(): void {
    for (const call of this.callKeeper?._calls.values() ?? [])
      if (isTwoPersonCall(call) && call.direction === 'incoming') this._holdIncomingCallForRevival(call);
  },

  /** An answered call needs no connection for its sound. */
  _holdIncomingCallForRevival(call: Call): void {
    const { id, state } = call;
    if (this._revivableIncomingCalls.has(id)) return;
    if (state !== 'incoming' && state !== 'progress') {
      if (!hasMedia(call._pc)) this.hangupCall(id, 'connection_failed');
      return;
    }
    if (!call._isReplaceable) return; // its answer has left, or leaves once the connection is back
    const { _callId: callId, remoteIdentity } = call;
    const caller = remoteIdentity.uri;
    timestampedLog('[call]', id, 'hold for revival ([wss] disconnected)', caller);
    call.removeAllListeners();
    this.callKeeper?.forgetCall(id);
    const giveUp = this._session.after(OFFERED_AGAIN_WITHIN_MS, () => void this._finalizeRevivableMiss(id));
    this._revivableIncomingCalls.set(id, { caller, callId, giveUp });
    if (this._isParked(call)) this._forgetParkedCall('call_swap_cancelled');
    if (this.state.incomingCall === call) this.setState({ incomingCall: null });
  },

  /** The server has offered it again. */
  _reviveCall(callUUID: string): void {
    const held = this._revivableIncomingCalls.get(callUUID);
    if (!held) return;
    held.giveUp();
    this._revivableIncomingCalls.delete(callUUID);
    this._terminatedCalls.delete(callUUID);
    timestampedLog('[call]', callUUID, 'revived after [wss] reconnect');
  },

  async _finalizeRevivableMiss(callUUID: string): Promise<void> {
    const held = this._revivableIncomingCalls.get(callUUID);
    if (!held) return;
    timestampedLog('[call]', callUUID, 'revival timeout, marking missed');
    this._revivableIncomingCalls.delete(callUUID);
    this._terminatedCalls.set(callUUID, true);
    if (this._prewarmedMicCallUUID === callUUID) this._closePrewarmedMicStream('terminated');
    this._closePrewarmedCall(callUUID, 'terminated');
    this.callKeeper?.endCall(callUUID);
    if (this.state.incomingCallUUID === callUUID) this.setState({ incomingCallUUID: null });
    try {
      await this.addHistoryEntry(held.caller, callUUID, 'incoming');
      await this.updateHistoryEntry(held.caller, callUUID, 0, null, 'incoming');
      const isNews = await this._saveCallNote({
        peer: held.caller,
        text: '- missed incoming call (connection lost)',
        direction: 'incoming',
        callId: held.callId,
        at: new Date(),
        system: false,
      });
      // The server may have told of it already, and the user have seen it.
      const isDeclined = this.callKeeper?._rejectedCalls.has(callUUID);
      if (isNews && !isDeclined) await markMissed(this, held.caller, held.callId || callUUID);
    } catch (error) {
      timestampedLog('[call]', callUUID, 'is not written down:', error);
    }
  },
});

const hasMedia = (pc: RTCPeerConnection | null): boolean =>
  pc?.iceConnectionState === 'connected' ||
  pc?.iceConnectionState === 'completed' ||
  pc?.connectionState === 'connected';
