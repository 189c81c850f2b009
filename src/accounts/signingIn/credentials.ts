import { readDialLink } from '../../foundation/dialLink';

const ASCII = /^[\0-\x7f]+$/;
const IP_ADDRESS = /^(\d{1,3}(\.\d{1,3}){3}|[\da-f]*:[\da-f:.]+)$/i;

/** The login stored for a server, as its last user left it. */
export interface StoredLogin {
  account?: string;
  password?: string;
}

/** Whether it is worth asking a server about them. */
export const isValidLogin = (address: string, password: string): boolean =>
  ASCII.test(address) && ASCII.test(password) && isUsableDomain(address.split('@')[1] ?? '');

/** An empty domain will do: the server's own is added. */
const isUsableDomain = (domain: string): boolean =>
  domain === '' || (domain.length > 3 && /\.[^.]+$/.test(domain) && !IP_ADDRESS.test(domain));

/** Of what was typed, pasted or scanned. */
export function fullAddress(text: string, defaultDomain: string): string {
  const address = readDialLink(text)?.target || text;
  return address.includes('@') ? address : `${address}@${defaultDomain}`;
}

/** The password stored for what the user has typed so far, when that names an account at the given domain. */
export function findStoredPassword(typed: string, domain: string, passwords: Record<string, string>): string | null {
  const [user, ...rest] = typed.split('@');
  const isElsewhere = rest.length > 0 && rest.join('@').toLowerCase() !== domain.toLowerCase();
  if (!user || !domain || isElsewhere) return null;

  const address = rest.length > 0 ? typed : `${user}@${domain}`;
  const alike = Object.keys(passwords).find((stored) => stored.toLowerCase() === address.toLowerCase());
  return passwords[address] || (alike && passwords[alike]) || null;
}

/** The accounts that can be switched to without asking for a password, in the order of their character codes. */
export const otherAccounts = (signedIn: string, passwords: Record<string, string>): [string, string][] =>
  Object.entries(passwords)
    .filter(([address, password]) => address && address !== signedIn && password)
    .sort(([one], [other]) => (one < other ? -1 : 1));
