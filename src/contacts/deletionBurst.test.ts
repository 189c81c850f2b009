import { expect, test } from 'vitest';
import { burstSummary, type DeletionBurst, withDeletion } from './deletionBurst';

const deletions = (count: number, apartMs: number): DeletionBurst | null => {
  let burst: DeletionBurst | null = null;
  for (let index = 0; index < count; index += 1)
    burst = withDeletion(burst, `${index}@a.test`, index % 2 ? 'merge-loser' : 'hard-delete', index * apartMs);
  return burst;
};

test('many deletions in a short time are told in one line', () => {
  expect(burstSummary(deletions(5, 15_000)!)).toBe(
    '*** BULK CONTACT DELETE — 5 contact(s) in 60.0s | reasons: hard-delete=3 merge-loser=2' +
      ' | first=1970-01-01T00:00:00.000Z last=1970-01-01T00:01:00.000Z' +
      ' | uris: 0@a.test, 1@a.test, 2@a.test, 3@a.test, 4@a.test',
  );
  expect(burstSummary(deletions(300, 1)!)).toMatch(/ 300 contact.* 11@a\.test …\(\+238 more\)$/);
});

test('a few deletions, or many with a pause between them, are nothing to speak of', () => {
  expect(burstSummary(deletions(4, 1)!)).toBeNull();
  expect(burstSummary(deletions(300, 15_001)!)).toBeNull();
});
