import { expect, test } from 'vitest';
import { countText, periodAfterTap, periodOf, pillsOf, rangeOf } from './datePills';

const index = [
  { day_id: '2024-03-05', count: 2 },
  { day_id: '2024-03-01', count: 1 },
  { day_id: '2024-01-31', count: 4 },
  { day_id: '2023-03-05', count: 8 },
  { day_id: '', count: 16 },
];

test('years, the months of the selected one and the days of the selected month, newest first', () => {
  expect(pillsOf(index, null, null)).toEqual({
    years: [
      { id: '2024', label: '2024', count: 7 },
      { id: '2023', label: '2023', count: 8 },
    ],
    months: [],
    days: [],
  });
  const { days, months } = pillsOf(index, '2024', '2024-03');
  expect(months.map(({ label, count }) => [label, count])).toEqual([
    ['Mar 2024', 3],
    ['Jan 2024', 4],
  ]);
  expect(days.map(({ label, count }) => [label, count])).toEqual([
    ['5 Mar', 2],
    ['1 Mar', 1],
  ]);
});

test.each([
  ['another day', '2024-03-01', '2024-03-05', '2024-03-01'],
  ['the selected day again', '2024-03-05', '2024-03-05', '2024-03'],
  ['the selected month again', '2024-03', '2024-03-05', '2024'],
  ['the selected year again', '2024', '2024-03-05', null],
  ['another year', '2023', '2024-03-05', '2023'],
])('a tap on %s', (_, tapped, selected, then) => {
  expect(periodAfterTap(tapped, periodOf(selected))).toEqual(periodOf(then));
});

test.each([
  ['2024-02', '2024-02-01', '2024-02-29'],
  ['2024', '2024-01-01', '2024-12-31'],
  ['2024-12-31', '2024-12-31', '2024-12-31'],
])('%s lasts from the first second of %s to the last of %s, in local time', (id, first, last) => {
  expect(rangeOf(id)).toEqual({
    dateFrom: new Date(`${first}T00:00:00`).getTime() / 1000,
    dateTo: new Date(`${last}T23:59:59`).getTime() / 1000,
  });
});

test.each([
  [0, ''],
  [999, '(999)'],
  [1000, '(1.0k)'],
  [1234, '(1.2k)'],
  [9999, '(10.0k)'],
  [10_000, '(10k)'],
  [15_500, '(16k)'],
])('%i messages are written as "%s"', (count, text) => expect(countText(count)).toBe(text));
