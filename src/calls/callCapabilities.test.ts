import { expect, test, vi } from 'vitest';
import { fakeCall } from '../../test/fakeCall';
import type { Done } from '../nuvrartc/types';
import { parseCallCapabilities, sendCallCapabilities } from './callCapabilities';

test.each([
  ['{"version":7,"capabilities":["pointer",5,null,"screen-sharing"]}', ['pointer', 'screen-sharing']],
  ['{"capabilities":[]}', []],
  ['{"capabilities":"pointer"}', null],
  ['null', null],
  ['no JSON', null],
])('%s means %j', (body, capabilities) => expect(parseCallCapabilities(body)).toEqual(capabilities));

test.each([
  ['+31207654321@alpha.test', 0],
  ['020-7654321@alpha.test', 0],
  ['0123456@conference.test', 1],
  ['bob@alpha.test', 1],
])('%s gets them %d times, however often the call stands anew', (uri, times) => {
  const sendMessage = vi.fn();
  const call = fakeCall({ remoteIdentity: { uri, displayName: '' }, sendMessage });
  sendCallCapabilities(call, 'conference.test');
  sendCallCapabilities(call, 'conference.test');
  expect(sendMessage).toHaveBeenCalledTimes(times);
});

test('what did not arrive is sent again', () => {
  const sendMessage = vi.fn((_body: string, _type: string, _options: unknown, done?: Done) =>
    done?.(new Error('lost')),
  );
  const call = fakeCall({ sendMessage });
  sendCallCapabilities(call, '');
  sendCallCapabilities(call, '');
  expect(sendMessage).toHaveBeenCalledTimes(2);
});
