import type { AnyCall } from '../nuvrartc/types';
import { isConferenceCall } from '../calls/callKinds';
import { operations } from './operations';

/** The ways between the home screen and a running call. */
export const navigation = operations({
  /** A ringing call counts. */
  get activeCall(): AnyCall | null {
    return this.state.currentCall ?? this.state.incomingCall;
  },

  /** The call goes on behind the home screen. */
  goBackToHome(): void {
    // While a conference connects, the home screen shows under it, maybe with a chat: that closes first.
    if (this._showsHomeUnderRoom && this.state.selectedContact) return this.selectContact(null);
    this.changeRoute('/ready', 'back to home');
  },

  goBackToHomeFromConference(): void {
    this.goBackToHome();
    this.setState({ selectedContact: null });
  },

  goBackToCall(): void {
    const call = this.activeCall;
    if (call) this.changeRoute(isConferenceCall(call) ? '/conference' : '/call', 'back to call');
  },

  resetGoToReadyTimer(): void {
    this.goToReadyTimer?.();
    this.goToReadyTimer = null;
  },

  /** A return to the home screen that is due happens now. */
  goToReadyNowAndCancelTimer(): void {
    if (this.goToReadyTimer === null) return;
    this.resetGoToReadyTimer();
    if (this._mayGoHome()) this.changeRoute('/ready', 'cancel_timer_incoming_call');
  },

  backToForeground(): void {
    this.callKeeper?.backToForeground();
    const { accountId, accountVerified, password } = this.state;
    if (accountId && accountVerified) this.handleRegistration(accountId, password, 'backToForeground');
  },
});
