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

  /** The phone's own screen reports back what the app has told it. */
  toggleMute(callUUID: string, muted: boolean): void {
    if (muted === this.state.muted) return;
    timestampedLog('[call]', callUUID, muted ? 'muted' : 'unmuted');
    this.callKeeper?.setMutedCall(callUUID, muted);
    this.setState({ muted });
    if (this._visit) this._visit.isAskedToSpeak = false;
  },
});
