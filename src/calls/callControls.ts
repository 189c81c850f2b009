import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { type DtmfMode, dtmfModeOf } from './keypad';

/** What the user does during a call, on the app's screen or on the phone's. */
export const callControls = operations({
  getDtmfMode(): DtmfMode {
    return dtmfModeOf(this.state.accountSetting);
  },

  callKeepSendDtmf(digits: string): void {
    const mode = this.getDtmfMode();
    timestampedLog('[call] Send DTMF', digits.length, 'digits, mode', mode);
    const { currentCall } = this.state;
    if (currentCall) this.callKeeper?.sendDTMF(currentCall.id, digits, mode);
  },

  /** Without a call, in the one on the call screen. */
  _isCallMuted(callUUID?: string | null): boolean {
    return this.state.mutedCalls.has(callUUID ?? this._idOnScreen() ?? '');
  },

  /** Counts from now on, whether the call is here, or its microphone open, or not. The phone's own screen reports back. */
  toggleMute(callUUID: string, muted: boolean): void {
    if (muted === this._isCallMuted(callUUID)) return;
    timestampedLog('[call]', callUUID, muted ? 'muted' : 'unmuted');
    const others = [...this.state.mutedCalls].filter((id) => id !== callUUID);
    this.setState({ mutedCalls: new Set(muted ? [...others, callUUID] : others) });
    this.callKeeper?.setMutedCall(callUUID, muted);
    if (this._visit) this._visit.isAskedToSpeak = false;
  },
});
