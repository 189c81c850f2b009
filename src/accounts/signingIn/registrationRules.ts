import {
  REGISTRATION_FATAL_CODES,
  REGISTRATION_RETRY_BASE_MS,
  REGISTRATION_RETRY_MAX_EXPONENT,
  REGISTRATION_RETRY_MAX_MS,
} from '../../foundation/constants';

/** The first three digits that stand alone: the code that servers put into their reasons. */
export const codeIn = (reason: string): string | null => /\b\d{3}\b/.exec(reason)?.[0] ?? null;

export interface RefusedRegistration {
  /** For the user. */
  text: string;
  code: string | null;
  isFinal: boolean;
  /** Another password would help. */
  isWrongPassword: boolean;
}

const passwordCodes: readonly (string | null)[] = ['401', '407'];

export function readRefusal(reason: string): RefusedRegistration {
  const code = codeIn(reason);
  if (reason.includes('904')) return { text: 'Wrong account or password', code, isFinal: true, isWrongPassword: true };
  return {
    text: code === '408' ? 'Timeout' : reason,
    code,
    isFinal: REGISTRATION_FATAL_CODES.includes(Number(code)),
    isWrongPassword: passwordCodes.includes(code),
  };
}

/** Twice as long after each failure. Phones that a server has lost at one moment don't all come back at one moment. */
export function retryDelay(failuresBefore: number, random = Math.random()): number {
  const doubled = REGISTRATION_RETRY_BASE_MS * 2 ** Math.min(failuresBefore, REGISTRATION_RETRY_MAX_EXPONENT);
  return Math.round(Math.min(doubled, REGISTRATION_RETRY_MAX_MS) * (0.75 + random / 2));
}
