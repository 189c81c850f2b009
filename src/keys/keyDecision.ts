import { sameKey } from './armour';
import type { EscrowState } from './KeyStore';

export interface KeyCircumstances {
  /** The public half of the phone's pair; null without a pair. */
  own: string | null;
  /** What the server gives to people who want to write to the account. */
  published: string | null;
  escrow: EscrowState;
  /** The account was made on this phone a moment ago: nobody else can have keys for it. */
  isNewAccount: boolean;
}

export type KeyDecision = 'publish' | 'in step' | 'different' | 'wait' | 'restore' | 'ask' | 'generate';

/** What becomes of the account's keys. A new pair is made only when there is none anywhere. */
export function decideOnKeys({ own, published, escrow, isNewAccount }: KeyCircumstances): KeyDecision {
  if (own !== null) {
    if (published === null) return 'publish';
    return sameKey(own, published) ? 'in step' : 'different';
  }
  if (escrow === 'unknown') return isNewAccount && published === null ? 'generate' : 'wait';
  if (escrow === 'present') return 'restore';
  return published === null ? 'generate' : 'ask';
}
