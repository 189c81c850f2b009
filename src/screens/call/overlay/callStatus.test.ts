import { expect, test } from 'vitest';
import { callDuration } from './callDuration';
import { callStatus, shownState, type StatusFacts } from './callStatus';

const nothing: StatusFacts = {
  state: null,
  hasCall: false,
  talked: null,
  media: 'audio',
  hasLocalMedia: false,
  reconnecting: false,
  accepting: false,
  endReason: null,
  name: '',
};

test.each<[string, Partial<StatusFacts>]>([
  ['Starting call...', {}],
  ['Calling Bob…', { name: 'Bob' }],
  ['Accepting call…', { name: 'Bob', accepting: true }],
  ['Contacting server...', { hasCall: true, hasLocalMedia: true }],
  ['Early-media', { state: 'early-media' }],
  ['Waiting for video...', { state: 'accepted', media: 'video' }],
  ['00:00', { state: 'established', reconnecting: true }],
  ['Call ended after 01:23', { state: 'terminated', talked: '01:23', endReason: 'Hangup' }],
  ['Busy', { state: 'terminated', endReason: 'Busy' }],
  ['Media lost. Reconnecting...', { state: 'terminated', talked: '01:23', reconnecting: true }],
])('a call says "%s"', (status, facts) => expect(callStatus({ ...nothing, ...facts })).toBe(status));

test('a phone that rings goes on ringing, whatever the server still tells of the way there', () => {
  expect(shownState('progress', 'proceeding', 183)).toBe('proceeding');
  expect(shownState('progress', 'proceeding', 180)).toBe('ringing');
  expect(shownState('ringing', 'proceeding', 183)).toBe('ringing');
});

test.each([
  [7999, '00:07'],
  [3_599_000, '59:59'],
  [3_600_000, '01:00:00'],
])('%d ms are %s', (ms, text) => expect(callDuration(ms)).toBe(text));
