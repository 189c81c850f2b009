import { halfDayClockText, twoDigits } from '../../foundation/clockTexts';

/** "350 m", "1.0 km", "12 km" */
export function formatDistance(meters: number | null | undefined): string | null {
  if (typeof meters !== 'number' || !Number.isFinite(meters)) return null;
  if (meters < 1) return '<1 m';
  if (meters < 1000) return `${Math.round(meters)} m`;
  return `${rounded(meters / 1000, meters < 10_000 ? 1 : 0)} km`;
}

/** In a line of coordinates, where a moved pin stands: "350 m", "12.3 km" */
export const movedDistance = (meters: number): string =>
  meters < 1000 ? `${Math.round(meters)} m` : `${rounded(meters / 1000, 1)} km`;

/** How far a meeting point is: "350 m", "1.5 km", "12 km" */
export const awayDistance = (meters: number): string =>
  meters < 1000 ? `${Math.round(meters)} m` : `${rounded(meters / 1000, meters < 10_000 ? 1 : 0)} km`;

/** "500 m", "2 km", "1.5 km" */
export const radiusText = (meters: number): string =>
  meters < 1000 ? `${Math.round(meters)} m` : `${rounded(meters / 1000, meters % 1000 ? 1 : 0)} km`;

/** Halves go up, also those that binary fractions miss by a hair. */
const rounded = (value: number, decimals: 0 | 1): string => {
  const factor = 10 ** decimals;
  return (Math.round(Number((value * factor).toFixed(9))) / factor).toFixed(decimals);
};

/** "1h 5m", "5m", "<1m" */
export function formatRemaining(ms: number | null | undefined): string | null {
  if (!ms || ms <= 0) return null;
  const minutes = Math.floor(ms / 60_000);
  const hours = Math.floor(minutes / 60);
  if (hours > 0) return `${hours}h ${minutes % 60}m`;
  return minutes > 0 ? `${minutes}m` : '<1m';
}

export function toDate(value: unknown): Date | null {
  if (!value) return null;
  const date = value instanceof Date ? value : new Date(value as string | number);
  return Number.isFinite(date.getTime()) ? date : null;
}

/** Of a name or an address: "Ana Maria" is "AM", "bob@alpha.test" is "BO". */
export function initialsFromName(name: string | null | undefined): string {
  const text = name?.trim() ?? '';
  if (text.includes('@')) {
    const user = text
      .split('@')[0]!
      .replace(/^sip:/i, '')
      .replace(/^sips:/i, '');
    return user.slice(0, 2).toUpperCase() || '?';
  }
  const [first = '', second] = text.split(/\s+/);
  return (second ? first.charAt(0) + second.charAt(0) : first.slice(0, 2)).toUpperCase() || '?';
}

/** On the user's own pin, where nobody else has one: "A" */
export const initialOf = (name: string | null | undefined): string =>
  name?.trim().split('@')[0]!.charAt(0).toUpperCase() || '?';

type Rgb = readonly [red: number, green: number, blue: number];

function rgbOf(color: string): Rgb | null {
  const text = color.trim();
  const digits = /^#([\da-f]{3}|[\da-f]{6})$/i.exec(text)?.[1];
  if (digits) {
    const value = Number.parseInt(digits.length === 3 ? digits.replace(/./g, '$&$&') : digits, 16);
    return [value >> 16, (value >> 8) & 255, value & 255];
  }
  const numbers = /^rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)/i.exec(text);
  return numbers && [Number(numbers[1]), Number(numbers[2]), Number(numbers[3])];
}

/** The colour, a little see-through. */
export function _toRgba(color: unknown): string {
  if (typeof color !== 'string') return 'rgba(0,0,0,0.7)';
  return `rgba(${(rgbOf(color) ?? [128, 128, 128]).join(',')},0.7)`;
}

/** What can't be read counts as dark. */
export function _isDarkColor(color: unknown): boolean {
  const rgb = typeof color === 'string' ? rgbOf(color) : null;
  if (!rgb) return true;
  const [red, green, blue] = rgb;
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255 < 0.55;
}

/** "2:05 PM" */
export function _clock12(time: number): string {
  const date = new Date(time);
  return halfDayClockText(date.getHours(), date.getMinutes());
}

/** "2:05 PM" today, "05/03 2:05 PM" on another day; empty for no time. */
export function _formatTickTime(time: number): string {
  if (!(time > 0) || !Number.isFinite(time)) return '';
  const date = new Date(time);
  if (date.toDateString() === new Date().toDateString()) return _clock12(time);
  return `${twoDigits(date.getDate())}/${twoDigits(date.getMonth() + 1)} ${_clock12(time)}`;
}

/** "46.94812, 7.44744" */
export const placeLine = ({ latitude, longitude }: { latitude: number; longitude: number }): string =>
  `${latitude.toFixed(5)}, ${longitude.toFixed(5)}`;
