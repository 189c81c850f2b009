import { clockText } from '../../../foundation/clockTexts';

/** "01:23", and "01:02:03" from an hour on. */
export function callDuration(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000));
  const parts = [Math.floor(seconds / 60) % 60, seconds % 60];
  if (seconds >= 3600) parts.unshift(Math.floor(seconds / 3600));
  return clockText(...parts);
}
