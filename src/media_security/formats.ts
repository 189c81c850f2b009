import { clockText, twoDigits } from '../foundation/clockTexts';

/** "2026-02-03 09:05" by the phone's clock; empty for what is no time. */
export function formatVerifiedTimestamp(time: number | string | null | undefined): string {
  const date = new Date(time || Number.NaN);
  if (Number.isNaN(date.getTime())) return '';
  const day = [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-');
  return `${day} ${clockText(date.getHours(), date.getMinutes())}`;
}

export function formatEncryptedKindsLabel(kinds: readonly string[]): string {
  return ['audio', 'video'].filter((kind) => kinds.includes(kind)).join(' and ');
}
