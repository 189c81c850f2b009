import { expect, test } from 'vitest';
import { isPlaceholderCallerId, validateCallerId } from './callerIds';

test.each([
  ['', true],
  ['+1234567', true],
  [' 00123456789012345 ', true],
  ['+123456', false],
  ['+31 612345678', false],
  ['0612345678', false],
])('"%s" may be a caller id: %s', (callerId, isValid) => {
  expect(validateCallerId(callerId) === null).toBe(isValid);
});

test('what stands in for a missing caller id is known', () => {
  expect([' +19999999999 ', '0019999999999', '+31612345678', ''].map(isPlaceholderCallerId)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});
