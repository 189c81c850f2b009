import { Emitter } from '../src/nuvrartc/Emitter';
import { Gate } from '../src/nuvrartc/Gate';
import type { Call, CallEvents, CallState, CallStateData } from '../src/nuvrartc/types';

export interface FakeCall extends Call {
  becomes(state: CallState, data?: Partial<CallStateData>): void;
}

/** A call that leads nowhere: the test says what becomes of it. */
export function fakeCall(details: Partial<Call> = {}): FakeCall {
  const gate = new Gate();
  gate.let({ audio: true, video: details.state !== 'incoming' });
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
    gate,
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
