import type { AnyCall, Call } from '../nuvrartc/types';

interface Calls {
  currentCall: AnyCall | null;
  incomingCall: Call | null;
}

/**
 * Which call is the current one, and which one rings, after a call has changed its state. Answered or over, it rings no
 * longer, but somebody else may.
 */
export function callsAfter(
  { currentCall, incomingCall }: Calls,
  call: AnyCall,
  state: string,
  ringsElse: Call | null,
): Calls {
  const ringing = incomingCall === call ? ringsElse : incomingCall;
  if (state === 'terminated') return { currentCall: currentCall === call ? null : currentCall, incomingCall: ringing };
  // One behind the present calls is nobody's current call.
  const isElsewhere = (currentCall || incomingCall) && call !== currentCall && call !== incomingCall;
  return { currentCall: isElsewhere ? currentCall : call, incomingCall: ringing };
}
