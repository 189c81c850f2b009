import { IMPORT_TIMESTAMP } from '../../contacts/importTimestamp';
import { clockText } from '../../foundation/clockTexts';

const shortMonth = new Intl.DateTimeFormat('en', { month: 'short' });

/** "09:05" today, "Jan 5" within a year, "Jan 5 23" before that, in the phone's own time. */
export function activityTime(time: Date, now: Date): string {
  if (time.getTime() === IMPORT_TIMESTAMP.getTime()) return '';
  if (time.toDateString() === now.toDateString()) return clockText(time.getHours(), time.getMinutes());
  const day = `${shortMonth.format(time)} ${time.getDate()}`;
  const aYearAgo = new Date(now);
  aYearAgo.setFullYear(now.getFullYear() - 1);
  return time > aYearAgo ? day : `${day} ${String(time.getFullYear()).slice(-2)}`;
}
