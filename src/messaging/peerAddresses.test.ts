import { expect, test } from 'vitest';
import { canonicalPeerUri } from './peerAddresses';

test.each([
  [' bob@alpha.test ', 'bob@alpha.test'],
  ['"bob@alpha.test"', 'bob@alpha.test'],
  ['+31 (20) 123-4567@alpha.test', '+31201234567'],
  ['0031201234567@alpha.test', '+31201234567'],
  ['+12345@alpha.test', '+12345@alpha.test'],
  ['100200@alpha.test', '100200@alpha.test'],
  ['"', '"'],
  ['', ''],
  [null, null],
])('rows name the peer %j as %j', (address, stored) => expect(canonicalPeerUri(address)).toBe(stored));
