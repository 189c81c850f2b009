import { expect, test } from 'vitest';
import { shownLog } from './logFile';
import { TaggedLog, UNTAGGED, withoutSelected } from './logTags';

const text = [
  '10:00 [call] dialled',
  '10:01 [call] [zrtp] sealed, [call] again',
  '10:02 [sql] opened',
  'no tag',
  '',
  '10:03 [abc] one',
].join('\n');
const set = (...tags: string[]): Set<string> => new Set(tags);

test('a line counts once for each of its tags, and empty lines count for none', () => {
  const log = new TaggedLog(text);
  expect(log.tags.map(({ name, count }) => `${name} ${count}`)).toEqual(['call 2', 'abc 1', 'sql 1', 'zrtp 1']);
  expect([log.nonEmptyLineCount, log.untaggedCount]).toEqual([5, 1]);
});

test.each([
  [set(), set(), [0, 1, 2, 3, 4, 5]],
  [set('call'), set(), [0, 1]],
  [set('call'), set('zrtp'), [1]],
  [set(UNTAGGED), set(), [3, 4]],
  [set(UNTAGGED, 'call'), set('zrtp'), [1]],
])('what is selected shows, and exactly that is deleted', (selected, refinedBy, shown) => {
  const log = new TaggedLog(text);
  expect(log.filterIndices(selected, refinedBy)).toEqual(shown);
  expect(withoutSelected(text, selected, refinedBy).split('\n')).toEqual(
    shown.length === 6 ? [''] : log.lines.filter((_, index) => !shown.includes(index)),
  );
});

test('a selection can be refined by what its lines also carry', () => {
  expect(new TaggedLog(text).getSubTags(set('call'))).toEqual([{ name: 'zrtp', count: 1 }]);
});

test('the record of deleted contacts stands before the newest lines', () => {
  const long = Array.from({ length: 6000 }, (_, line) => `line ${line}`).join('\n');
  expect(shownLog(long, '').split('\n')[0]).toBe('line 1000');
  expect(shownLog('now', 'bob went\r\n\r\n')).toBe(
    '===== CONTACT DELETION AUDIT (persistent, never trimmed) =====\nbob went\n===== END CONTACT DELETION AUDIT =====\n\nnow',
  );
});
