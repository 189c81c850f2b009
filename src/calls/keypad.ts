import type { AccountSettings } from '../foundation/accountSettings';
import { timestampedLog } from '../foundation/log';
import type { Call } from '../nuvrartc/types';

/** How keypad digits travel: as messages beside the call, or as events within its sound. */
export type DtmfMode = 'info' | 'rfc4733';

const DIGIT_MS = 200;

export const dtmfModeOf = (settings: AccountSettings): DtmfMode =>
  settings['rtp']?.['dtmfMode'] === 'rfc4733' ? 'rfc4733' : 'info';

/** People type PINs: the log, which support may read, only learns how many digits there were. */
export function sendDigits(call: Call, digits: string, mode: DtmfMode): void {
  timestampedLog('[DTMF/CallManager]', call.id, `${digits.length} digits, mode=${mode}`);
  if (mode === 'rfc4733') return call.sendDtmf(digits);
  for (const digit of digits) if (!call.sendDtmfInfo(digit, DIGIT_MS)) call.sendDtmf(digit);
}
