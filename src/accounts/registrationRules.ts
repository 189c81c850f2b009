const FIRST_RETRY_MS = 2000;
const LONGEST_RETRY_MS = 120_000;

/** The server would only say the same again. */
const finalCodes = new Set(['401', '403', '404', '407', '603']);

/** The first three digits that stand alone: the code that servers put into their reasons. */
export const codeIn = (reason: string): string | null => /\b\d{3}\b/.exec(reason)?.[0] ?? null;

export interface RefusedRegistration {
  /** For the user. */
  text: string;
  code: string | null;
  isFinal: boolean;
}

export function readRefusal(reason: string): RefusedRegistration {
  const code = codeIn(reason);
  if (reason.includes('904')) return { text: 'Wrong account or password', code, isFinal: true };
  return { text: code === '408' ? 'Timeout' : reason, code, isFinal: code !== null && finalCodes.has(code) };
}

/** Twice as long after each failure. Phones that a server has lost at one moment don't all come back at one moment. */
export const retryDelay = (failuresBefore: number, random = Math.random()): number =>
  Math.round(Math.min(FIRST_RETRY_MS * 2 ** Math.min(failuresBefore, 6), LONGEST_RETRY_MS) * (0.75 + random / 2));
