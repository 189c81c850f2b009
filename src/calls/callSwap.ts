import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { AnyCall, Call } from '../nuvrartc/types';
import { callEndReasons } from '../platform/callScreen';
import { phone } from '../platform/phone';

/** The old call's end is not waited for any longer. */
const TEARDOWN_WITHIN_MS = 3000;
/** The phone gives a microphone back only a moment after its last user. */
const SETTLE_MS = 300;
const MAX_PARK_MS = 15_000;

/** A call that the user has accepted during another one. It is answered once the other one is gone. */
export interface ParkedCall {
  callUUID: string;
  call: Call;
  video: boolean;
  parkedAt: number;
  /** What has happened to the old call. */
  terminated: boolean;
  released: boolean;
}

/** Only one call is live at a time: who answers a second one leaves the first. */
export const callSwap = operations({
  _swapCalls(call: Call, video: boolean): void {
    const old = this.state.currentCall;
    this._closePrewarmedMicStream('call_swap_sequential');
    const parked: ParkedCall = {
      callUUID: call.id,
      call,
      video,
      parkedAt: Date.now(),
      terminated: old?.state === 'terminated',
      released: false,
    };
    this._pendingSwapAccept = parked;
    timestampedLog('[call] [swap]', call.id, 'swap_parked');
    this.setState({ incomingCall: null, incomingCallUUID: null });
    this.hangupCall(old?.id ?? null, 'accept_new_call');
    this.updateLoading('Connecting...', 'call_swap');
    void answerOnceFree(this, parked);
  },

  _isParked(call: AnyCall): boolean {
    return this._pendingSwapAccept?.call === call;
  },

  /** True for every call but the parked one, while that waits: it owns the screen and the sound. */
  _isCallSwapOpen(callUUID: string): boolean {
    const parked = this._pendingSwapAccept;
    return parked !== null && parked.callUUID !== callUUID && Date.now() - parked.parkedAt < MAX_PARK_MS;
  },

  /** Whether somebody else talks, or is about to. */
  _hasOtherLiveCalls(callUUID?: string): boolean {
    if (!callUUID) return false;
    if (this._isCallSwapOpen(callUUID)) return true;
    return [...(this.callKeeper?._calls.values() ?? [])].some(
      ({ id, state }) =>
        id !== callUUID && !this._terminatedCalls.has(id) && (state === 'established' || state === 'accepted'),
    );
  },

  _markSwapTeardown(step: 'terminated' | 'released'): void {
    const parked = this._pendingSwapAccept;
    if (!parked || parked[step]) return;
    parked[step] = true;
    timestampedLog('[call] [swap] teardown step complete:', step, parked.callUUID);
  },

  /** The user wants neither call. */
  _cancelParkedCall(reason: string): void {
    const parked = this._pendingSwapAccept;
    if (!parked) return;
    timestampedLog('[call] [swap]', parked.callUUID, 'cancelled:', reason);
    this._forgetParkedCall('call_swap_cancelled');
    if (parked.call.state !== 'terminated') parked.call.terminate();
    this.callKeeper?.endCall(parked.callUUID, callEndReasons.remoteEnded);
  },

  _forgetParkedCall(reason: string): void {
    this._pendingSwapAccept = null;
    this.updateLoading(null, reason);
  },
});

async function answerOnceFree(root: Nuvra, parked: ParkedCall): Promise<void> {
  const isParked = (): boolean => root._pendingSwapAccept === parked && !root.unmounted;
  const isFree = await root._waitUntil(() => !isParked() || (parked.terminated && parked.released), TEARDOWN_WITHIN_MS);
  if (!isParked()) return;
  timestampedLog('[call] [swap]', parked.callUUID, isFree ? 'the old call is gone' : 'the old call takes too long');
  await root._sleep(SETTLE_MS);
  if (isParked()) answerParkedCall(root, parked);
}

function answerParkedCall(root: Nuvra, { call, callUUID, parkedAt, video }: ParkedCall): void {
  if (call.state === 'terminated') {
    root._forgetParkedCall('call_swap_gone');
    return root.changeRoute('/ready', 'swap_parked_call_gone');
  }
  timestampedLog('[call] [swap]', callUUID, 'swap_resume after', Date.now() - parkedAt, 'ms');
  root._forgetParkedCall('call_swap_done');
  root.setState({ currentCall: null, incomingCall: call, incomingCallUUID: callUUID, terminatedReason: null });
  if (phone.device.os === 'android') root.audioManagerStart();
  root._applyContactCodecs(call.remoteIdentity.uri);
  root._talkWith(call, video);
  void root.getLocalMedia({ audio: true, video }, '/call', callUUID);
  timestampedLog(`[call] [ui] call_id=${callUUID}`, '06 getLocalMedia_started');
}
