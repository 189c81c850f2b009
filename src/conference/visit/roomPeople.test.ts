import { expect, test } from 'vitest';
import { isBridge, isGuest } from './roomPeople';

test.each([
  ['PSTN Bridge', 'pstn@a.test', 'webrtc', true],
  ['Bridget Jones', 'bridget@a.test', 'webrtc', false],
  ['Bridge', '7f@guest.a.test', 'webrtc', false],
  ['PSTN Bridge', 'mallory@a.test', 'webrtc', false],
  ['', 'sip:tea@conference.a.test', 'webrtc', true],
  ['', 'x@a.test', 'bridge', true],
])('%s (%s, %s) is a bridge: %s', (displayName, uri, type, expected) =>
  expect(isBridge({ identity: { uri, displayName }, type })).toBe(expected),
);

test('a guest is known by the domain, not by a name', () =>
  expect(['7@guest.a.test', 'guest.house@a.test'].map(isGuest)).toEqual([true, false]));
