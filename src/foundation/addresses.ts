import { atDomain, domainOf, userPart } from './addressParts';
import { parseNuvraCallUrl, parseNuvraConferenceUrl } from './links';
import { isPhoneNumber, isTelephoneUser, stripTelScheme } from './phoneNumbers';

export { isPhoneNumber, pstnWireUriToE164, stripTelScheme, stripTrunkZeroAfterCountryCode } from './phoneNumbers';

/** Stands for every guest and anonymous caller. */
export const ANONYMOUS_URI = 'anonymous@anonymous.invalid';
const MAX_ADDRESS_LENGTH = 254;
const uuid = /^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/;
const anonymousMarks = ['@guest.', '@anonymous', 'anonymous@', '@192.168.', '@10.'];

export function isConferenceUri(address: unknown, conferenceDomain?: string | null): boolean {
  if (typeof address !== 'string') return false;
  const domain = domainOf(address).split(';', 1)[0]!.trim();
  if (!domain) return false;
  return domain === conferenceDomain?.toLowerCase() || /^(video)?conference\./.test(domain);
}

export function isSipAddress(text: unknown): boolean {
  return hasAddressForm(text, /^\w+(?:[.-]\w+)*$/, /\.[a-z]{2,}$/);
}

/** Accented and non-Latin letters pass too. */
export function isEmailAddress(text: unknown): boolean {
  return hasAddressForm(text, /^[\w\u0080-\uffff]+(?:[.-][\w\u0080-\uffff]+)*$/, /\.[a-z\u0080-\uffff]{2,}$/);
}

/** Whether a contact may be stored under what was typed, pasted or scanned. */
export function isUsableContactAddress(text: unknown, defaultDomain: string): boolean {
  if (typeof text !== 'string') return false;
  const typed = text.trim().toLowerCase();
  if (!typed) return false;
  if (isTelephoneUser(userPart(stripTelScheme<string>(typed)).trim())) return true;
  const address = parseNuvraCallUrl(typed)?.toLowerCase() ?? typed;
  if (uuid.test(address) || userPart(address) === '*') return true;
  if (isSipAddress(address.includes('@') ? address : `${address}@${defaultDomain}`)) return true;
  return parseNuvraConferenceUrl(address) !== null;
}

/** The two digits that a number without a picture shows. */
export function phoneAvatarLabel(address: unknown): string | null {
  if (typeof address !== 'string' || isConferenceUri(address) || !isPhoneNumber(address)) return null;
  return userPart(address).replace(/\D/g, '').slice(-2) || null;
}

export function normalizeUri(typed: string, defaultDomain: string): string {
  const address = stripTelScheme(typed);
  const user = userPart(address);
  const domain = address.includes('@') ? atDomain(address).slice(1) : defaultDomain;
  return `${collapsedPhoneNumber(user) ?? user.replace(/[<>\s()[\]'"~!%&*{}|\\]/g, '')}@${domain}`;
}

export function cleanDialHandle<Value>(handle: Value): Value | string {
  if (typeof handle !== 'string') return handle;
  const plain = stripTelScheme<string>(handle).trim();
  const number = collapsedPhoneNumber(userPart(plain));
  return number === null ? plain : number + atDomain(plain);
}

export function collapsedPhoneNumber(text: unknown): string | null {
  if (typeof text !== 'string') return null;
  const collapsed = text.replace(/[\s()_-]/g, '');
  return isPhoneNumber(collapsed) ? collapsed : null;
}

export function isAnonymous(address: unknown): boolean {
  return typeof address === 'string' && anonymousMarks.some((mark) => address.includes(mark));
}

export function normalizeAnonymousUri<Value>(address: Value): Value | string {
  return typeof address === 'string' && /@(guest|anonymous)\./i.test(address) ? ANONYMOUS_URI : address;
}

function hasAddressForm(text: unknown, labels: RegExp, ending: RegExp): boolean {
  if (typeof text !== 'string') return false;
  const address = text.trim().toLowerCase();
  const [user = '', domain = '', ...more] = address.split('@');
  return (
    address.length <= MAX_ADDRESS_LENGTH &&
    more.length === 0 &&
    labels.test(user) &&
    labels.test(domain) &&
    ending.test(domain)
  );
}
