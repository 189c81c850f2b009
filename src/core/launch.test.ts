import { expect, test } from 'vitest';
import { isFreshVoiceCommand, senderOf } from './launch';

test.each([
  ['nuvra://message/incoming/bob@alpha.test', 'bob@alpha.test'],
  ['bob@alpha.test', 'bob@alpha.test'],
  ['nuvra://message/', null],
  [null, null],
])('the launch message %s comes from %s', (launchMessage, sender) => expect(senderOf(launchMessage)).toBe(sender));

test.each([
  [119_999, true],
  [120_000, false],
])('a voice command of %d ms ago is fresh: %s', (age, fresh) => {
  expect(isFreshVoiceCommand(1_000_000, 1_000_000 + age)).toBe(fresh);
  expect(isFreshVoiceCommand(0, age)).toBe(false);
});
