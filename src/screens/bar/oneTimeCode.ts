import { phone } from '../../platform/phone';

const DIGITS = 6;

/** Six digits, each as likely as any other. */
export function oneTimeCode(): string {
  let code = '';
  while (code.length < DIGITS) {
    // 256 is no multiple of ten: the highest bytes would favour the low digits.
    for (const byte of phone.crypto.randomBytes(DIGITS)) if (byte < 250) code += byte % 10;
  }
  return code.slice(0, DIGITS);
}
