import type { Contact } from '../contacts/contact';
import { operations } from '../core/operations';
import type { AnyCall } from '../nuvrartc/types';
import { Autodialer, type AutodialerOptions, autodialerPlan } from './Autodialer';

/** For testers: the phone calls one contact until it is told to stop. */
export const autodialing = operations({
  startAutoDialer({ uri }: Pick<Contact, 'uri'>, options: AutodialerOptions): void {
    if (!uri) return;
    this._autodialerStop('restarting with new settings');
    const plan = autodialerPlan(options);
    this.setState({
      autoDialerUri: uri,
      autoDialerRedialSeconds: plan.redialSeconds,
      autoDialerHangupSeconds: plan.hangupSeconds,
      autoDialerAudio: plan.audio,
      autoDialerVideo: plan.video,
    });
    this._autodialer = new Autodialer(uri, plan, {
      isBusy: () => this.activeCall !== null || this.state.reconnectingCall,
      call: (target, media) => void this.callKeepStartCall(target, media),
      hangUp: (callUUID) => this.hangupCall(callUUID, 'autodialer_hangup'),
    });
    this._autodialer.start();
  },

  /** Stops the autodialer when it calls this contact. */
  toggleAutoDialer({ uri }: Pick<Contact, 'uri'>): void {
    if (uri === this._autodialer?.uri) this._autodialerStop('stopped from the menu');
  },

  _autodialerOnCallState(call: AnyCall, state: string): void {
    this._autodialer?.callChanged(call, state);
  },

  _autodialerStop(reason: string): void {
    this._autodialer?.stop(reason);
    this._autodialer = null;
    if (this.state.autoDialerUri) this.setState({ autoDialerUri: null });
  },
});
