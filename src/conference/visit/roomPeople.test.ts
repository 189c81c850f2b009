import { expect, test } from 'vitest';
import { isBridge, isGuest } from './roomPeople';

test.each([
  ['', 'sip:bridge@conference.a.test;transport=tls', 'webrtc', true],
  ['', 'x@a.test', 'bridge', true],
  ['PSTN Bridge', 'pstn@a.test', 'webrtc', false],
  ['Bridge', 'bridge@guest.a.test', 'webrtc', false],
  ['', 'bridge@conference.b.test', 'webrtc', false],
])('%s (%s, %s) is a bridge: %s', (displayName, uri, type, expected) => {
  const conference = { remoteIdentity: { uri: 'tea@conference.a.test', displayName: '' } };
  expect(isBridge({ conference, identity: { uri, displayName }, type })).toBe(expected);
});

test('a guest is known by the domain, not by a name', () =>
  expect(['7@guest.a.test', 'guest.house@a.test'].map(isGuest)).toEqual([true, false]));
