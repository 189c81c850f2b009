/** "December 26th 2026 at 17:05:58", in the phone's own time. */
export function noticeDate(date: Date): string {
  const month = date.toLocaleString('en', { month: 'long' });
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map((part) => String(part).padStart(2, '0'));
  return `${month} ${ordinal(date.getDate())} ${date.getFullYear()} at ${time.join(':')}`;
}

const suffixes: Record<string, string> = { one: 'st', two: 'nd', few: 'rd' };
const places = new Intl.PluralRules('en', { type: 'ordinal' });
const ordinal = (day: number): string => `${day}${suffixes[places.select(day)] ?? 'th'}`;
