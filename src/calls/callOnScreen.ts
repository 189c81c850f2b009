import { operations } from '../core/operations';
import { isCallRoute } from '../core/routes';
import type { AnyCall, Call } from '../nuvrartc/types';

/** What the call screen is about. A call that only rings is not among it: nobody has let it in. */
export type CallOnScreen =
  | { kind: 'current'; call: AnyCall }
  /** The user has started it, and no call carries its id yet. */
  | { kind: 'starting'; callUUID: string }
  /** The user has accepted it. */
  | { kind: 'answering'; call: Call };

interface Known {
  has(callUUID: string): boolean;
}

interface CallFacts {
  currentCall: AnyCall | null;
  incomingCall: Call | null;
  outgoingCallUUID: string | null;
  /** Calls that the user has accepted. */
  accepted: Known;
  /** Calls that were there, whatever has become of them. */
  carried: Known;
}

export function findCallOnScreen(facts: CallFacts): CallOnScreen | null {
  const { accepted, carried, currentCall, incomingCall, outgoingCallUUID } = facts;
  if (currentCall) return { kind: 'current', call: currentCall };
  if (outgoingCallUUID && !carried.has(outgoingCallUUID)) return { kind: 'starting', callUUID: outgoingCallUUID };
  return incomingCall && accepted.has(incomingCall.id) ? { kind: 'answering', call: incomingCall } : null;
}

const nobody: Known = { has: () => false };

export const callOnScreen = operations({
  /** Home is free for a user whose call is over. */
  _mayGoHome(): boolean {
    const isAwaited = this.state.reconnectingCall || this._isPushAcceptGateActive() || this._cancelRoomEntry !== null;
    return isCallRoute(this.currentRoute) && !isAwaited && !this.callOnScreen;
  },

  get _callActive(): boolean {
    return this.state.currentCall?.state === 'established';
  },

  _idOnScreen(): string | null {
    const shown = this.callOnScreen;
    return shown && (shown.kind === 'starting' ? shown.callUUID : shown.call.id);
  },

  /** What the call screen shows, places or answers; null while there is nothing of it. */
  get callOnScreen(): CallOnScreen | null {
    const { currentCall, incomingCall, outgoingCallUUID } = this.state;
    const keeper = this.callKeeper;
    return findCallOnScreen({
      currentCall,
      incomingCall,
      outgoingCallUUID,
      accepted: keeper?._acceptedCalls ?? nobody,
      carried: { has: (id) => Boolean(keeper?._calls.has(id) || keeper?._terminatedCalls.has(id)) },
    });
  },
});
