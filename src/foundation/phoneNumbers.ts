import { atDomain, domainOf, userPart } from './addressParts';

/** How the user's server dials: both come from outside and may be missing. */
export interface PstnRules {
  /** The international access prefix of the user's country, "00" when missing. */
  replacePlus?: string;
  /** What stands for the leading 0 of a national number: the country code with "+" or the access prefix in front. */
  replaceLeadingZero?: string;
}

const telephoneNumber = /^[+0][\d\s()_-]+$/;
// Italy keeps the 0 after its country code: it belongs to the number.
const CODE_THAT_KEEPS_ITS_ZERO = '39';

/** Of the account in use; empty before there is one. */
let ownDomain = '';

export function setNumberDomain(account: string): void {
  ownDomain = domainOf(account);
}

/**
 * At the account's own domain, a number proves who somebody is: the server sees to that. At any other one it is a user
 * name like others, which everybody can choose.
 */
export function isPhoneNumber(address: unknown, conferenceDomain?: string | null, home = ownDomain): boolean {
  const plain = stripTelScheme(address);
  if (typeof plain !== 'string') return false;
  const domain = domainOf(plain);
  if (domain && (domain === conferenceDomain?.toLowerCase() || (home && domain !== home.toLowerCase()))) return false;
  return isTelephoneUser(userPart(plain).trim());
}

/** The same for a user part alone, without scheme and domain. */
export function isTelephoneUser(user: string): boolean {
  return telephoneNumber.test(user);
}

/** Without its domain, unless that is what tells somebody from whoever has the number. */
export function shortAddress(address: string): string {
  const user = userPart(address);
  return isTelephoneUser(user) && !isPhoneNumber(address) ? address : user;
}

export function stripTelScheme<Value>(address: Value): Value | string {
  if (typeof address !== 'string' || !/^\s*tel:/i.test(address)) return address;
  const [number = ''] = address
    .trim()
    .replace(/^tel:(\/\/)?/i, '')
    .split(';', 1);
  return number.replace(/%2b/gi, '+').replace(/[\s().-]/g, '');
}

/** "0031207654321" becomes "+31207654321". */
export function pstnWireUriToE164(address: string, rules?: PstnRules | null): string {
  if (typeof address !== 'string') return address;
  const number = userPart(address);
  if (!isAllDigits(number)) return address;
  const prefix = [internationalPrefix(rules), '00'].find(
    (candidate) => isAllDigits(candidate) && number.length > candidate.length && number.startsWith(candidate),
  );
  return prefix ? `+${number.slice(prefix.length)}${atDomain(address)}` : address;
}

/** "+31 (0)20" is how people write it, but nobody dials that 0 after the country code. */
export function stripTrunkZeroAfterCountryCode(address: string, rules?: PstnRules | null): string {
  const code = countryCode(rules);
  if (typeof address !== 'string' || !code || code === CODE_THAT_KEEPS_ITS_ZERO) return address;
  const number = userPart(address);
  for (const start of [`+${code}`, internationalPrefix(rules) + code, `00${code}`]) {
    const rest = number.slice(start.length + 1);
    if (number.startsWith(`${start}0`) && isAllDigits(rest)) return start + rest + atDomain(address);
  }
  return address;
}

/** "0201234567" becomes "+31201234567" for who lives there. */
export function applyLeadingZeroRule(number: string, rules?: PstnRules | null): string {
  const replacement = trimmedText(rules?.replaceLeadingZero);
  if (!replacement || !/^0[1-9]\d*$/.test(number)) return number;
  const prefix = internationalPrefix(rules);
  if (prefix !== '0' && number.startsWith(prefix)) return number;
  return replacement + number.slice(1);
}

function countryCode(rules: PstnRules | null | undefined): string | null {
  const leadingZero = trimmedText(rules?.replaceLeadingZero);
  const prefix = [internationalPrefix(rules), '+', '00'].find((candidate) => leadingZero.startsWith(candidate));
  const code = prefix ? leadingZero.slice(prefix.length) : '';
  return /^\d{1,3}$/.test(code) ? code : null;
}

function internationalPrefix(rules: PstnRules | null | undefined): string {
  return trimmedText(rules?.replacePlus) || '00';
}

function trimmedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

function isAllDigits(text: string): boolean {
  return /^\d+$/.test(text);
}
