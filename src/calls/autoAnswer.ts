import { tellNative } from '../core/nativeModules';
import { operations } from '../core/operations';
import type { AppState } from '../core/state';
import type { Call } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { isCaregiver } from './callerRules';

/** A phone that answers by itself must not fall asleep while the app is in front. */
export const waitsAwake = ({ accountSetting, appState }: AppState): boolean =>
  appState === 'active' && Boolean(accountSetting['account']?.['autoAnswerMode']);

/** Some people's calls need no hand: the phone answers them, or their camera begins at once. */
export const autoAnswer = operations({
  anyContactHasAutoAnswer(): void {
    const hasAutoAnswerContacts = this.state.allContacts.some(
      ({ localProperties }) => localProperties?.autoanswer === true,
    );
    if (hasAutoAnswerContacts !== this.state.hasAutoAnswerContacts) this.setState({ hasAutoAnswerContacts });
  },

  /** iOS: the phone answers only while this is on. */
  toggleAutoAnswerMode(): void {
    if (phone.device.os !== 'ios') return;
    const isOn = !this.state.accountSetting['account']?.['autoAnswerMode'];
    void this.setAccountSetting('account.autoAnswerMode', isOn);
  },

  _stayAwake(): void {
    const { IdleTimerModule } = phone.modules;
    tellNative('setIdleTimerDisabled', () => IdleTimerModule?.setIdleTimerDisabled(waitsAwake(this.state)));
  },

  /** iOS: the phone has answered by itself. */
  autoAnsweredEventHandler({ callUUID }: { callUUID: string }): void {
    if (callUUID) this._noteAutoAnswered(callUUID.toLowerCase());
  },

  _noteAutoAnswered(callUUID: string): void {
    this._rememberCall(this._autoAnsweredCalls, callUUID);
    const { incomingCall } = this.state;
    if (incomingCall?.id === callUUID) incomingCall._nuvraAutoAnswered = true;
  },

  _isAutoAnsweredCall(call: Call | null): boolean {
    return call !== null && (call._nuvraAutoAnswered === true || this._autoAnsweredCalls.has(call.id));
  },

  _isCaregiverCall(call: Call | null): boolean {
    if (!call || call._nuvraCaregiverCall) return call !== null;
    const contact = call.direction === 'incoming' ? this.lookupContact(call.remoteIdentity.uri) : null;
    if (!contact || !isCaregiver([contact])) return false;
    call._nuvraCaregiverCall = true;
    return true;
  },
});
