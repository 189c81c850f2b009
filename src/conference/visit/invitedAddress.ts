import { atDomain, userPart } from '../../foundation/addressParts';
import type { PstnRules } from '../../foundation/phoneNumbers';

interface Dialling {
  rules: PstnRules;
  defaultDomain: string;
}

/** Numbers as the user's server wants them dialled; everybody else by their address. */
export function invitedAddress(typed: string, { defaultDomain, rules }: Dialling): string {
  const address = typed.replaceAll(' ', '');
  if (!address) return '';
  return dialled(userPart(address), rules) + (atDomain(address) || (defaultDomain && `@${defaultDomain}`));
}

/** The zero first: what takes its place may begin with a plus. */
function dialled(user: string, { replaceLeadingZero, replacePlus }: PstnRules): string {
  const number = replaceLeadingZero && /^0(?!0)\d+$/.test(user) ? replaceLeadingZero + user.slice(1) : user;
  return typeof replacePlus === 'string' && number.startsWith('+') ? replacePlus + number.slice(1) : number;
}
