import { Emitter } from '../src/nuvrartc/Emitter';
import type { Call, CallEvents, CallState, CallStateData } from '../src/nuvrartc/types';

export interface FakeCall extends Call {
  becomes(state: CallState, data?: Partial<CallStateData>): void;
}

/** A call that leads nowhere: the test says what becomes of it. */
export function fakeCall(details: Partial<Call> = {}): FakeCall {
  const call = Object.assign(new Emitter<CallEvents>(), {
    id: 'one',
    _callId: 'one',
    state: 'established',
    direction: 'outgoing',
    remoteIdentity: { uri: 'bob@alpha.test', displayName: '' },
    headers: [],
    remoteMediaDirections: { video: [] },
    _pc: null,
    statistics: new Emitter(),
    getLocalStreams: () => [],
    getRemoteStreams: () => [],
    terminate: () => undefined,
    ...details,
    becomes(state: CallState, data: Partial<CallStateData> = {}): void {
      const old = call.state;
      Object.assign(call, { state });
      call.emit('stateChanged', old, state, { id: call.id, ...data });
    },
  }) as unknown as FakeCall;
  return call;
}
