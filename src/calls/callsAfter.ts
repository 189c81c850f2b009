import type { AnyCall, Call } from '../nuvrartc/types';

interface Calls {
  currentCall: AnyCall | null;
  incomingCall: Call | null;
}

/** Which call is the current one, and which the incoming one, after a call has changed its state. */
export function callsAfter({ currentCall, incomingCall }: Calls, call: AnyCall, state: string): Calls {
  if (state === 'terminated')
    return {
      currentCall: currentCall === call ? null : currentCall,
      incomingCall: incomingCall === call ? null : incomingCall,
    };
  // A call that only rings is nobody's current call, and neither is one behind the present ones.
  const isElsewhere = (currentCall || incomingCall) && call !== currentCall && call !== incomingCall;
  return { currentCall: isElsewhere || state === 'incoming' ? currentCall : call, incomingCall };
}
