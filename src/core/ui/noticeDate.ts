import { clockText } from '../../foundation/clockTexts';

/** "December 26th 2026 at 17:05:58", in the phone's own time. */
export function noticeDate(date: Date): string {
  const month = date.toLocaleString('en', { month: 'long' });
  const time = clockText(date.getHours(), date.getMinutes(), date.getSeconds());
  return `${month} ${ordinal(date.getDate())} ${date.getFullYear()} at ${time}`;
}

const suffixes: Record<string, string> = { one: 'st', two: 'nd', few: 'rd' };
const places = new Intl.PluralRules('en', { type: 'ordinal' });
const ordinal = (day: number): string => `${day}${suffixes[places.select(day)] ?? 'th'}`;
