import { describe, expect, test } from 'vitest';
import type { Call } from '../nuvrartc/types';
import {
  closesChat,
  isStaleCall,
  newRoomNumber,
  planRoute,
  redialOptions,
  ringingCallToKeep,
  type RouteFacts,
  type RoutePlan,
} from './routeRules';
import type { RouteChangeReason } from './routes';

const outgoing = { direction: 'outgoing' } as const;
const incoming = { direction: 'incoming' } as const;
const call = (id: string, state: string): Call => ({ id, state }) as Call;

describe('a move to another route', () => {
  test.each<[RouteFacts['from'], RouteFacts['to'], RouteChangeReason, Partial<RouteFacts>, RoutePlan]>([
    [null, '/ready', 'start_up', {}, 'end the call'],
    ['/call', '/ready', 'start_up', {}, 'wait for the call'],
    ['/conference', '/login', 'start_up', {}, 'wait for the call'],
    [null, '/ready', 'start_up', { awaitsCall: true }, 'wait for the call'],
    ['/login', '/ready', 'registered', { awaitsCall: true }, 'end the call'],
    ['/ready', '/ready', 'dial_link', {}, 'tidy up home'],
    ['/call', '/call', 'media_ready', {}, 'nothing'],
    ['/login', '/login', 'start_up', {}, 'nothing'],
    ['/ready', '/call', 'accept_call', {}, 'go'],
    ['/ready', '/login', 'user logout', {}, 'go'],
    ['/call', '/ready', 'back to home', { currentCall: outgoing }, 'go'],
    ['/call', '/ready', 'user_hangup_call', { currentCall: outgoing }, 'end the call'],
    ['/conference', '/ready', 'conference_really_ended', { heldCalls: 1 }, 'keep the other calls'],
    ['/conference', '/ready', 'conference_really_ended', {}, 'end the call'],
    ['/call', '/ready', 'outgoing_connection_failed', { currentCall: outgoing }, 'redial in place'],
    ['/preview', '/ready', 'outgoing_connection_failed', { currentCall: outgoing }, 'redial'],
    ['/call', '/ready', 'outgoing_connection_failed', { currentCall: incoming }, 'end the call'],
    ['/call', '/ready', 'outgoing_connection_failed', {}, 'end the call'],
  ])('%s -> %s for "%s" with %o: %s', (from, to, reason, facts, plan) => {
    expect(planRoute({ from, to, reason, awaitsCall: false, heldCalls: 0, currentCall: null, ...facts })).toBe(plan);
  });

  test('signing in keeps the open chat, the end of a call closes it', () => {
    const reasons: RouteChangeReason[] = ['start_up', 'registered', 'enrollment', 'user_hangup_call', 'no_more_calls'];
    expect(reasons.filter(closesChat)).toEqual(['user_hangup_call', 'no_more_calls']);
  });
});

test.each<[string, RouteChangeReason, string[], boolean]>([
  ['incoming', 'no_more_calls', [], true],
  ['incoming', 'no_more_calls', ['ringing'], false],
  ['terminated', 'no_more_calls', [], false],
  ['terminated', 'user_hangup_call', [], true],
])('a call in state %s survives the end of another by "%s", with %o ended: %s', (state, reason, ended, survives) => {
  expect(ringingCallToKeep(call('ringing', state), reason, new Set(ended)) !== null).toBe(survives);
});

test.each([
  ['established', undefined, true],
  ['established', 'established', false],
  ['established', 'terminated', true],
  ['terminated', 'established', true],
])('a call in state %s that the call manager holds as %s is stale: %s', (state, heldState, stale) => {
  const held = new Map(heldState ? [['one', call('one', heldState)]] : []);
  expect(isStaleCall(call('one', state), held)).toBe(stale);
});

describe('a lost call is placed again', () => {
  const stream = (videoTracks: number): MediaStream =>
    ({ getVideoTracks: () => Array.from({ length: videoTracks }) }) as unknown as MediaStream;

  test.each([
    ['with the media that were asked for', { audio: true, video: false }, [stream(1)], { audio: true, video: false }],
    ['without sound, when none was wanted', { audio: false, video: true }, [], { audio: false, video: true }],
    ['as it was sent, when nothing is known', null, [stream(0)], { audio: true, video: false }],
    ['as it was sent, with a picture', {}, [stream(1)], { audio: true, video: true }],
    ['with everything, when nothing was sent yet', null, [], { audio: true, video: true }],
    [
      'without a countdown',
      { video: true, skipCountdown: true },
      [],
      { audio: true, video: true, skipCountdown: true },
    ],
  ])('%s', (_, asked, sent, media) => {
    expect(redialOptions(asked, sent)).toEqual({ participants: [], reconnect: true, ...media });
  });
});

test('a new conference room always has six digits', () => {
  expect([newRoomNumber(0), newRoomNumber(0.999_999_999)]).toEqual(['100000', '999999']);
});
