import { operations } from '../core/operations';
import type { Call } from '../nuvrartc/types';
import { TwoPersonCall } from './ofTwo/TwoPersonCall';

/** The one call between two people that the user wants. */
export const callOfTwo = operations({
  /** The user has accepted it: it is answered as soon as the media are open, and once more if the server offers it anew. */
  _talkWith(call: Call, video: boolean): void {
    if (this._callOfTwo?.id === call.id) return this._callOfTwo.take(call);
    const { outgoingMedia } = this;
    // Who was seen in a call that was lost is seen when it goes on.
    const goesOn = outgoingMedia?.callUUID === call.id && outgoingMedia.reconnect === true;
    const isTrusted = this._isAutoAnsweredCall(call) || this._isCaregiverCall(call);
    const camera = goesOn && outgoingMedia.cameraOff ? 'off' : goesOn || isTrusted ? 'shown' : 'asked';
    this._beginCallOfTwo(TwoPersonCall.accepted(this, call, { video, camera }));
  },

  _beginCallOfTwo(call: TwoPersonCall): void {
    this._callOfTwo = call;
    // Whoever was picked to be merged or deleted is not to be called into it.
    if (!this.sharingAction) this.exitContactSelectMode();
  },

  /** When it is over, it still tells how it has ended. One that was accepted and isn't here yet has none. */
  _shownCallOfTwo(): TwoPersonCall | null {
    return this._pushAcceptGate && !this.callOnScreen ? null : this._callOfTwo;
  },
});
