import { expect, test } from 'vitest';
import type { Call } from '../nuvrartc/types';
import { findCallOnScreen } from './callOnScreen';

const current = { id: 'current' } as Call;
const ringing = { id: 'ringing' } as Call;
const nothing = { currentCall: null, incomingCall: null, outgoingCallUUID: null };
const known = { accepted: new Set<string>(), carried: new Set(['carried']) };
const accepted = new Set(['ringing']);

test.each([
  ['nothing while a call only rings', { incomingCall: ringing }, null],
  ['the call that rings, once it is accepted', { incomingCall: ringing, accepted }, 'answering'],
  ['the current call before all others', { currentCall: current, incomingCall: ringing, accepted }, 'current'],
  ['a start before a call that rings', { incomingCall: ringing, outgoingCallUUID: 'new' }, 'starting'],
  ['no start that a call has carried already', { outgoingCallUUID: 'carried' }, null],
])('the call screen shows %s', (_, facts, kind) => {
  expect(findCallOnScreen({ ...nothing, ...known, ...facts })?.kind ?? null).toBe(kind);
});
