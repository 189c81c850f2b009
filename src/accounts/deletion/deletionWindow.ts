const HOUR_MS = 3_600_000;

/** Hours begun count whole. Null when the server gave no time that can be read. */
export function hoursRemaining(expireDate: unknown, now: number): number | null {
  if (typeof expireDate !== 'string') return null;
  const until = Date.parse(expireDate.includes('T') ? expireDate : expireDate.replace(' ', 'T'));
  return Number.isNaN(until) ? null : Math.max(0, Math.ceil((until - now) / HOUR_MS));
}

export function describeWindow(hours: number | null): string {
  if (hours === null) return 'within the confirmation window';
  if (hours === 0) return 'soon — the window may have already expired';
  return hours === 1 ? 'in less than 1 hour' : `in the next ${hours} hours`;
}
