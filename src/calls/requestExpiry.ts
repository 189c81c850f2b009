/** Milliseconds since 1970, from whatever a peer writes as a time; null when it is none. */
export function expiryOf(expires: unknown): number | null {
  if (typeof expires !== 'number' && typeof expires !== 'string') return null;
  const at = typeof expires === 'number' ? expires : new Date(expires).getTime();
  return Number.isFinite(at) ? at : null;
}
