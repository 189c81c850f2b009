import type { IndexedItem } from './importClient';

export interface DayCount {
  day: string;
  count: number;
}
type Index = Record<string, DayCount[]>;

const monthNames = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
/** "All" of a kind adds up these. */
const parts: Record<string, string[]> = { messages: ['text', 'location'], files: ['image', 'audio', 'video', 'other'] };

export interface When {
  year: string | null;
  month: string | null;
  day: string | null;
}

export const periodOf = ({ year, month, day }: When): string => day ?? month ?? year ?? 'all';

export const monthLabel = (month: string): string => monthNames[Number(month.slice(5, 7)) - 1] ?? '';
export const dayLabel = (day: string): string => `${Number(day.slice(8))} ${monthLabel(day)}`;

export function periodLabel({ year, month, day }: When): string {
  if (day) return `${dayLabel(day)} ${day.slice(0, 4)}`;
  if (month) return `${monthLabel(month)} ${month.slice(0, 4)}`;
  return year ?? 'All time';
}

/** The days of a category, newest first. */
export function activeList(index: Index, kind: string, category: string): DayCount[] {
  if (kind === 'contacts') return [];
  if (category !== 'all') return index[category] ?? [];
  const days = new Map<string, number>();
  for (const part of parts[kind] ?? [])
    for (const { day, count } of index[part] ?? []) days.set(day, (days.get(day) ?? 0) + count);
  return Array.from(days, ([day, count]) => ({ day, count })).sort((one, other) => (one.day < other.day ? 1 : -1));
}

/** By year (4 letters of the day), month (7) or day (10), within a longer period. */
export function sums(days: readonly DayCount[], letters: 4 | 7 | 10, within = ''): DayCount[] {
  const counts = new Map<string, number>();
  for (const { day, count } of days) {
    const period = day.slice(0, letters);
    if (day.startsWith(within)) counts.set(period, (counts.get(period) ?? 0) + count);
  }
  return Array.from(counts, ([day, count]) => ({ day, count }));
}

/** With whom most of the new items are, first. */
export function contactTrain(items: readonly IndexedItem[]): { contact: string; count: number }[] {
  const counts = new Map<string, number>();
  for (const { contact } of items) counts.set(contact, (counts.get(contact) ?? 0) + 1);
  return Array.from(counts, ([contact, count]) => ({ contact, count })).sort((one, other) => other.count - one.count);
}
