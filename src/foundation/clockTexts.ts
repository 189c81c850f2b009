export const twoDigits = (part: number): string => String(part).padStart(2, '0');

/** "09:05:00" for 9, 5 and 0. */
export const clockText = (...parts: readonly number[]): string => parts.map(twoDigits).join(':');

/** "2:05 PM" for 14 and 5, wherever the phone is. */
export const halfDayClockText = (hours: number, ...others: readonly number[]): string =>
  `${hours % 12 || 12}:${clockText(...others)} ${hours < 12 ? 'AM' : 'PM'}`;
