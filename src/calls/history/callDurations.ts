import { clockText, twoDigits } from '../../foundation/clockTexts';

const wholeSeconds = (value: unknown): number => Math.max(0, Number.parseInt(String(value), 10) || 0);

function parts(value: unknown): { hours: number; minutes: number; seconds: number } {
  const total = wholeSeconds(value);
  return { hours: Math.floor(total / 3600), minutes: Math.floor(total / 60) % 60, seconds: total % 60 };
}

/** 1:23, 1:02:05; empty below a second. */
export function formatCallDuration(value: unknown): string {
  const { hours, minutes, seconds } = parts(value);
  if (!wholeSeconds(value)) return '';
  return hours ? `${hours}:${twoDigits(minutes)}:${twoDigits(seconds)}` : `${minutes}:${twoDigits(seconds)}`;
}

/** 01:23, 01:02:05; empty below a second. */
export function formatCallDurationClock(value: unknown): string {
  const { hours, minutes, seconds } = parts(value);
  if (!wholeSeconds(value)) return '';
  return clockText(...(hours ? [hours] : []), minutes, seconds);
}

const ENDED_AFTER = /(ended after\s+)\d{1,2}:\d\d(?::\d\d)?/i;

/** Both sides and the server measure a call a little differently: what the server says counts. */
export function withServerDuration(text: string, seconds: number): string {
  return seconds >= 1 ? text.replace(ENDED_AFTER, `$1${formatCallDurationClock(seconds)}`) : text;
}
