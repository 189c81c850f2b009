export const toHex = (bytes: Uint8Array): string =>
  Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');

export const fromHex = (text: string): Uint8Array =>
  Uint8Array.from(text.match(/../g) ?? [], (digits) => parseInt(digits, 16));

/** The digits in lower case; null for anything that is not exactly so many. */
export const hexOfLength = (value: unknown, digits: number): string | null =>
  typeof value === 'string' && value.length === digits && /^[\da-f]+$/i.test(value) ? value.toLowerCase() : null;

/** How long it takes does not tell where two texts differ. */
export function constantTimeStringEqual(one: unknown, other: unknown): boolean {
  if (typeof one !== 'string' || typeof other !== 'string' || one.length !== other.length) return false;
  let difference = 0;
  for (let at = 0; at < one.length; at += 1) difference |= one.charCodeAt(at) ^ other.charCodeAt(at);
  return difference === 0;
}
