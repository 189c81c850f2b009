import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { openReceiver, type Receiver } from '../../test/receiver';
import type { Call } from '../nuvrartc/types';
import type { Os } from '../platform/device';

const BOB = 'bob@alpha.test';
const type = (name: string): string => `application/nuvra-${name}`;

/** In a call with bob; `happened` tells what follows from his signals. */
async function inCall(
  more: Partial<Call> = {},
  os: Os = 'android',
): Promise<Receiver & { call: Call; happened: unknown[] }> {
  const receiver = await openReceiver({ os });
  const { nuvra, phone } = receiver;
  const happened: unknown[] = [];
  const call = {
    id: 'c1',
    state: 'established',
    direction: 'outgoing',
    remoteIdentity: { uri: BOB },
    sendMessage: (body: string, contentType: string) => happened.push([contentType, body]),
    ...more,
  } as unknown as Call;
  for (const event of [
    'nuvraPeerCapabilities',
    'nuvraScreenSharingChanged',
    'nuvraScreenShareRequestResolved',
    'nuvraPointerAck',
    'nuvraPointerVisibility',
  ])
    phone.events.on(event, (payload) => happened.push([event, payload]));
  vi.spyOn(nuvra, 'hangupCall').mockImplementation((...values) => happened.push(['hangup', ...values]));
  vi.spyOn(nuvra, 'dispatchIncomingZrtp').mockImplementation((...values) => happened.push(['zrtp', values.at(-1)]));
  await changeState(nuvra, { currentCall: call });
  return { ...receiver, call, happened };
}

const signals: [name: string, body: string, follows: unknown[]][] = [
  [
    'capabilities',
    '{"capabilities":["pointer"]}',
    ['nuvraPeerCapabilities', { callId: 'c1', capabilities: ['pointer'] }],
  ],
  ['screen-sharing', '{"action":"start"}', ['nuvraScreenSharingChanged', { callId: 'c1', sharing: true }]],
  ['screen-sharing', '{"action":"stop"}', ['nuvraScreenSharingChanged', { callId: 'c1', sharing: false }]],
  [
    'screen-sharing',
    '{"action":"request_reject","id":"r"}',
    ['nuvraScreenShareRequestResolved', { callId: 'c1', requestId: 'r', accepted: false }],
  ],
  ['pointer-ack', '{"t":5}', ['nuvraPointerAck', { callId: 'c1', t: 5 }]],
  ['pointer-visibility', '{"inApp":false}', ['nuvraPointerVisibility', { callId: 'c1', inApp: false }]],
  ['pointer-visibility', '{"inApp":"no"}', []],
  ['zrtp-negotiation', '{"v":1}', ['zrtp', '{"v":1}']],
  ['pointer-ack', 'no JSON', []],
];

test('signals of the peer in a call are followed; others, and without the call, they mean nothing', async () => {
  const { call, happened, hear, nuvra, values } = await inCall();
  const followed: typeof signals = [];
  for (const [name, body] of signals) {
    happened.length = 0;
    await hear(body, { contentType: type(name) });
    followed.push([name, body, happened.flat()]);
  }
  expect(followed).toEqual(signals);
  happened.length = 0;
  for (const [name, body] of signals) await hear(body, { contentType: type(name), sender: 'mallory@evil.test' });
  Object.assign(call, { state: 'terminated' });
  for (const [name, body] of signals) await hear(body, { contentType: type(name) });
  expect([happened, await values('select msg_id from messages'), nuvra.state.allContacts]).toEqual([[], [], []]);
});

test('a peer points only at a screen that is shared, and learns that it was seen', async () => {
  const { call, happened, hear, nuvra } = await inCall({}, 'ios');
  const pointer = { contentType: type('pointer') };
  await hear('{"x":0.1,"y":0.2,"t":7}', pointer);
  expect(nuvra.state.guidePoint).toBeNull();
  call._nuvraScreenShare = { stop: () => undefined, signalStop: () => undefined };
  await hear('{"x":"<","y":0.2,"t":7}', pointer);
  await hear('{"x":0.1,"y":0.2,"t":7}', pointer);
  await hear('{"x":0.3,"y":0.4}', pointer);
  await changeState(nuvra);
  expect(nuvra.state.guidePoint).toMatchObject({ x: 0.3, y: 0.4 });
  expect(happened).toEqual([[type('pointer-ack'), '{"t":7}']]);
});

const again = ['hangup', 'c1', 'outgoing_connection_failed'];
test.each<[string, Partial<Call>, unknown[]]>([
  ['whoever has called calls again', {}, [again]],
  ['whoever was called does nothing', { direction: 'incoming' }, []],
  ['nothing happens in a conference', { _participants: [] } as Partial<Call>, []],
  ['nobody is called who has hung up meanwhile', { state: 'terminated' }, []],
])('when the other side says that nothing arrives, %s', async (_, { state, ...more }, follows) => {
  const { call, happened, hear, nuvra } = await inCall(more);
  const waiting: (() => void)[] = [];
  vi.spyOn(nuvra._session, 'after').mockImplementation((_ms, run) => {
    waiting.push(run);
    return () => undefined;
  });
  await hear('', { contentType: type('media-lost') });
  expect(happened).toEqual([]);
  if (state) Object.assign(call, { state });
  for (const run of waiting) run();
  expect(happened).toEqual(follows);
});
