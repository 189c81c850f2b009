import { userPart } from '../foundation/addressParts';
import { isPhoneNumber, isUsableContactAddress, stripTelScheme } from '../foundation/addresses';
import { isTelephoneUser, shortAddress } from '../foundation/phoneNumbers';
import { parseNuvraCallUrl } from '../foundation/links';
import { titleCase } from '../foundation/texts';

/** The one form in which a contact keeps its address, or null when nobody can be reached there. */
export function contactAddress(typed: string, defaultDomain: string): string | null {
  const plain = stripTelScheme<string>(typed).trim().toLowerCase();
  const address = parseNuvraCallUrl(plain)?.toLowerCase() ?? plain;
  if (!address) return null;
  const complete = withDomain(address, defaultDomain);
  return isUsableContactAddress(complete, defaultDomain) ? complete : null;
}

/** "mary-ann.o_neil@..." is Mary Ann O Neil until somebody tells her name. */
export function nameFromAddress(address: string): string {
  const user = userPart(address);
  if (isTelephoneUser(user)) return shortAddress(address);
  return titleCase(user.replace(/[._-]+/g, ' ').trim()) || user;
}

/** A telephone number stands without a domain, unless it is a user name somewhere else. */
function withDomain(address: string, defaultDomain: string): string {
  if (isPhoneNumber(address)) return userPart(address).replace(/^00/, '+');
  return address.includes('@') ? address : `${address}@${defaultDomain}`;
}
