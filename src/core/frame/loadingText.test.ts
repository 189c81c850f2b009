import { expect, test } from 'vitest';
import { loadingText, mayChangeLoading } from './loadingText';

test.each([
  ['Incoming call...', '42', 'registered', false],
  ['Incoming call...', '42', 'incoming_call', true],
  ['Incoming call...', '42', 'incoming_call_timeout', true],
  ['Incoming call...', null, 'registered', true],
  ['Connecting...', null, 'incoming_call', false],
  ['Connecting...', '42', 'call_swap_done', true],
  [null, '42', 'incoming_call', true],
])('while "%s" shows for call %s, "%s" may change the text: %s', (loading, incomingCallUUID, reason, may) => {
  expect(mayChangeLoading(reason, { loading, incomingCallUUID })).toBe(may);
});

test('a call that is connected again shows it where the call itself does not', () => {
  const lost = { loading: null, reconnectingCall: true, syncConversations: false };
  expect(loadingText(lost, '/ready')).toBe('Reconnecting call...');
  expect(loadingText(lost, '/call')).toBeNull();
  expect(loadingText({ ...lost, syncConversations: true }, '/ready')).toBeNull();
});
