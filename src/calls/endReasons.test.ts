import { expect, test } from 'vitest';
import { callEndReasons } from '../platform/callScreen';
import { callEnd } from './endReasons';

const { failed, remoteEnded, unanswered } = callEndReasons;

test.each([
  [undefined, 'progress', 'Call timeout', failed, false],
  [undefined, 'incoming', 'Call cancelled', unanswered, true],
  ['200 Answered elsewhere', 'incoming', 'Call cancelled', unanswered, true],
  ['200 OK', 'established', 'Hangup', remoteEnded, false],
  ['486 Busy Here', 'ringing', 'Busy', remoteEnded, false],
  ['487 Request Terminated', 'ringing', 'Cancelled', remoteEnded, true],
  ['403 then 503', 'progress', 'Call forbidden', failed, false],
  ['499 Odd', 'progress', '499 Odd', failed, false],
  ['503 Service Unavailable', 'progress', 'Server failure: 503 Service Unavailable', failed, false],
  ['DNS lookup error', 'progress', 'Domain not found', failed, false],
  ['kicked', 'established', 'Disconnected', remoteEnded, false],
  ['DTLS alert 40', 'accepted', 'TLS media failure', failed, false],
  ['Something else', 'progress', 'Something else', failed, false],
])('a call that ends with "%s" after "%s" reads "%s"', (reason, before, text, native, isSilent) => {
  expect(callEnd(reason, before)).toEqual({ text, native, isSilent });
});

test('a room that is not there is nobody who could not be found', () => {
  expect(callEnd('404 Not Found', 'progress', true).text).toBe('No such room');
  expect(callEnd('408 Request Timeout', 'progress', true).text).toBe('No answer');
});
