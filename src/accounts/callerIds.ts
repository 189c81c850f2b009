/** What a server may hold in place of a caller id that was never set. */
const placeholders = new Set(['+19999999999', '0019999999999']);

export const isPlaceholderCallerId = (callerId: string): boolean => placeholders.has(callerId.trim());

/** Null when it is acceptable, else what to tell the user. An empty caller id clears the present one. */
export function validateCallerId(callerId?: string | null): string | null {
  const trimmed = (callerId ?? '').trim();
  if (trimmed === '' || /^(\+|00)\d{7,15}$/.test(trimmed)) return null;
  return 'Must start with + or 00 and contain only digits (7–15 digits total).';
}
