import { dialledTarget } from '../../calls/ofTwo/dialledTarget';
import type { PstnRules } from '../../foundation/phoneNumbers';

interface Dialling {
  rules: PstnRules;
  defaultDomain: string;
}

/** Numbers as for a call of two; everybody else by their address. */
export function invitedAddress(typed: string, { defaultDomain, rules }: Dialling): string {
  const target = dialledTarget(typed.replaceAll(' ', ''), rules);
  return !target || target.includes('@') || !defaultDomain ? target : `${target}@${defaultDomain}`;
}
