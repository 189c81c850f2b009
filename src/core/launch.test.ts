import { expect, test } from 'vitest';
import { senderOf } from './launch';

test.each([
  ['nuvra://message/incoming/bob@alpha.test', 'bob@alpha.test'],
  ['bob@alpha.test', 'bob@alpha.test'],
  ['nuvra://message/', null],
  [null, null],
])('the launch message %s comes from %s', (launchMessage, sender) => expect(senderOf(launchMessage)).toBe(sender));
