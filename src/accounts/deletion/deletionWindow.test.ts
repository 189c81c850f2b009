import { expect, test } from 'vitest';
import { describeWindow, hoursRemaining } from './deletionWindow';

const now = Date.parse('2026-06-01T12:00:00Z');

test.each([
  ['2026-06-03T12:00:00Z', 'in the next 48 hours'],
  ['2026-06-01T13:01:00Z', 'in the next 2 hours'],
  ['2026-06-01 12:30:00Z', 'in less than 1 hour'],
  ['2026-05-30T12:00:00Z', 'soon — the window may have already expired'],
  ['tomorrow', 'within the confirmation window'],
  [undefined, 'within the confirmation window'],
])('until %s one must confirm %s', (until, words) => {
  expect(describeWindow(hoursRemaining(until, now))).toBe(words);
});
