import { twoDigits } from '../../foundation/clockTexts';

export interface DateTag {
  id: string;
  label: string;
  /** Milliseconds since 1970. */
  sortKey: number;
}

export type DateTags = Record<'day' | 'week' | 'month' | 'year', DateTag>;

const DAY_MS = 86_400_000;
const monthFormat = new Intl.DateTimeFormat(undefined, { month: 'short', timeZone: 'UTC' });
const monthNames = Array.from({ length: 12 }, (_, month) => monthFormat.format(Date.UTC(2000, month)));

/** The day, week, month and year under which the chat's date bar files a message, in local time. */
export function getMessageDateTags(value: unknown): DateTags | null {
  const date = new Date((value ?? Number.NaN) as Date | string | number);
  if (Number.isNaN(date.getTime())) return null;
  const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()];
  const monthId = `${year}-${twoDigits(month + 1)}`;
  const monthLabel = `${monthNames[month]} ${year}`;
  return {
    day: { id: `${monthId}-${twoDigits(day)}`, label: `${day} ${monthLabel}`, sortKey: date.getTime() },
    week: weekTag(Date.UTC(year, month, day)),
    month: { id: monthId, label: monthLabel, sortKey: new Date(year, month, 1).getTime() },
    year: { id: String(year), label: String(year), sortKey: new Date(year, 0, 1).getTime() },
  };
}

/** A week belongs to the year of its Thursday. */
function weekTag(midnight: number): DateTag {
  const daysSinceMonday = (new Date(midnight).getUTCDay() + 6) % 7;
  const thursday = midnight + (3 - daysSinceMonday) * DAY_MS;
  const year = new Date(thursday).getUTCFullYear();
  const week = Math.floor((thursday - Date.UTC(year, 0, 1)) / DAY_MS / 7) + 1;
  return { id: `${year}-W${twoDigits(week)}`, label: `Week ${week}, ${year}`, sortKey: thursday };
}
