export { constantTimeStringEqual } from './hexadecimal';

/** "2026-02-03 09:05" by the phone's clock; empty for what is no time. */
export function formatVerifiedTimestamp(time: number | string | null | undefined): string {
  const date = new Date(time || Number.NaN);
  if (Number.isNaN(date.getTime())) return '';
  const two = (value: number): string => String(value).padStart(2, '0');
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-');
  return `${day} ${two(date.getHours())}:${two(date.getMinutes())}`;
}

export function formatEncryptedKindsLabel(kinds: readonly string[]): string {
  return ['audio', 'video'].filter((kind) => kinds.includes(kind)).join(' and ');
}
