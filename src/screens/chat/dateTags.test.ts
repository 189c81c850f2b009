import { expect, test } from 'vitest';
import { getMessageDateTags } from './dateTags';

test.each([
  [[2026, 2, 7], '2026-03-07', '7 Mar 2026', '2026-W10', 'Week 10, 2026'],
  [[2021, 0, 3], '2021-01-03', '3 Jan 2021', '2020-W53', 'Week 53, 2020'],
  [[2026, 0, 1], '2026-01-01', '1 Jan 2026', '2026-W01', 'Week 1, 2026'],
  [[2024, 11, 30], '2024-12-30', '30 Dec 2024', '2025-W01', 'Week 1, 2025'],
] as const)('%j is filed under %s, "%s", %s, "%s"', ([year, month, day], id, label, weekId, weekLabel) => {
  const lateInTheDay = new Date(year, month, day, 23, 59);
  const tags = getMessageDateTags(lateInTheDay.toISOString())!;
  expect(tags.day).toEqual({ id, label, sortKey: lateInTheDay.getTime() });
  expect(tags.week).toMatchObject({ id: weekId, label: weekLabel });
  expect(new Date(tags.week.sortKey).getUTCDay()).toBe(4);
  expect(tags.month).toEqual({
    id: id.slice(0, 7),
    label: label.slice(label.indexOf(' ') + 1),
    sortKey: new Date(year, month).getTime(),
  });
  expect(tags.year).toEqual({ id: String(year), label: String(year), sortKey: new Date(year, 0).getTime() });
});

test('what is no date has no tags', () => {
  expect([null, undefined, 'soon', new Date(Number.NaN)].map(getMessageDateTags)).toEqual([null, null, null, null]);
});
