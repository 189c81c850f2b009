import type { DayCount } from '../../messaging/conversation/dayCountsAndPins';
import { getMessageDateTags } from './dateTags';

/** A year, a month or a day to pick. */
export interface Pill {
  id: string;
  label: string;
  count: number;
}

export interface Pills {
  years: Pill[];
  /** Of the selected year. */
  months: Pill[];
  /** Of the selected month. */
  days: Pill[];
}

/** "2024", "2024-03" and "2024-03-05". A day is selected together with its month and year. */
export interface Period {
  dateYear: string | null;
  dateMonth: string | null;
  dateDay: string | null;
}

export const NO_PERIOD: Period = { dateYear: null, dateMonth: null, dateDay: null };

const YEAR = 4;
const MONTH = 7;
const DAY = 10;

/** The period that an id names, with those around it. */
export const periodOf = (id: string | null): Period => ({
  dateYear: id ? id.slice(0, YEAR) : null,
  dateMonth: id && id.length >= MONTH ? id.slice(0, MONTH) : null,
  dateDay: id && id.length >= DAY ? id : null,
});

export const selectedId = ({ dateDay, dateMonth, dateYear }: Period): string | null => dateDay ?? dateMonth ?? dateYear;

/** A tap on a selected pill steps back to the period around it. */
export function periodAfterTap(id: string, { dateDay, dateMonth, dateYear }: Period): Period {
  if (id === dateDay) return periodOf(dateMonth);
  if (id === dateMonth) return periodOf(dateYear);
  return periodOf(id === dateYear ? null : id);
}

/** Both ends belong to it. */
export interface TimeRange {
  /** Whole seconds since 1970. */
  dateFrom: number;
  dateTo: number;
}

/** From the first to the last second of a year, a month or a day, in local time. */
export function rangeOf(id: string): TimeRange {
  const [year = 0, month, day] = id.split('-').map(Number);
  const next = day ? new Date(year, month! - 1, day + 1) : month ? new Date(year, month) : new Date(year + 1, 0);
  return { dateFrom: seconds(firstMoment(id)), dateTo: seconds(next) - 1 };
}

function firstMoment(id: string): Date {
  const [year = 0, month = 1, day = 1] = id.split('-').map(Number);
  return new Date(year, month - 1, day);
}

const seconds = (date: Date): number => Math.floor(date.getTime() / 1000);

/** Newest first. */
export function pillsOf(index: readonly DayCount[], year: string | null, month: string | null): Pills {
  const days = index.filter(({ day_id }) => day_id?.length >= DAY);
  const within = (id: string | null): DayCount[] => (id ? days.filter(({ day_id }) => day_id.startsWith(id)) : []);
  return { years: summed(days, YEAR), months: summed(within(year), MONTH), days: summed(within(month), DAY) };
}

function summed(days: readonly DayCount[], length: number): Pill[] {
  const counts = new Map<string, number>();
  for (const { day_id, count } of days) {
    const id = day_id.slice(0, length);
    counts.set(id, (counts.get(id) ?? 0) + (count || 0));
  }
  return [...counts].map(([id, count]) => ({ id, label: labelOf(id), count })).sort((a, b) => (a.id < b.id ? 1 : -1));
}

/** "2024", "Mar 2024" and "5 Mar". */
function labelOf(id: string): string {
  const { day, month } = getMessageDateTags(firstMoment(id))!;
  if (id.length === DAY) return day.label.slice(0, -' 2024'.length);
  return id.length === MONTH ? month.label : id;
}

/** Behind the label: nothing, "(999)", "(1.2k)", "(16k)". */
export function countText(count: number): string {
  if (!(count > 0)) return '';
  if (count < 1000) return `(${count})`;
  return `(${(count / 1000).toFixed(count < 10_000 ? 1 : 0)}k)`;
}
