import { atDomain, domainOf, uriUsername, userPart } from './addressParts';
import { isConferenceUri } from './addresses';
import {
  applyLeadingZeroRule,
  isPhoneNumber,
  isTelephoneUser,
  type PstnRules,
  pstnWireUriToE164,
  stripTrunkZeroAfterCountryCode,
} from './phoneNumbers';

export * from './addressBookGroups';
export { uriUsername } from './addressParts';
export * from './lanAddresses';
export {
  applyLeadingZeroRule,
  isPhoneNumber,
  type PstnRules,
  pstnWireUriToE164,
  stripTelScheme,
  stripTrunkZeroAfterCountryCode,
} from './phoneNumbers';

/** What the rules need to know of the account: read anew at every call, so getters follow a change at once. */
export interface UriRulesOptions {
  readonly defaultDomain?: string | null;
  readonly defaultConferenceDomain?: string | null;
  readonly pstnRules?: PstnRules | null;
  /** Whether one person has the number as it was written, and another one its canonical form: then it stays as it is. */
  readonly areApart?: (written: string, canonical: string) => boolean;
  /** Hears of every number that was written in another form than its canonical one. */
  readonly onPstnCanon?: (written: string, canonical: string) => void;
}

/** A contact of the server's address book, as far as these rules look at it. */
export interface ServerContact {
  uris?: readonly ServerUri[] | null;
  defaultUri?: ServerUri | null;
  default_uri?: ServerUri | null;
}
export interface ServerUri {
  uri?: string | null;
  default?: boolean;
}

export interface UriRules {
  isPhoneNumber(address: string): boolean;
  /** The other forms under which the same telephone number may be stored. */
  phoneNumberVariants(address: string): string[];
  /** The one form that the server keeps: "+" and digits for a number, else the address in lower case. */
  canonicalPstn(address: string): string;
  normServerUri(address: string): string;
  localToServerUri(address: string): string;
  normalizeUri(address: string): string;
  isConferenceUri(address: string): boolean;
  isConferenceAnomaly(address: string): boolean;
  /** Whether a display name only repeats an address. */
  isUriEcho(name: string, addresses: string | readonly string[]): boolean;
  nameIsEcho(name: string, address: string): boolean;
  winningDisplayName(localName: string, serverName: string, addresses: string | readonly string[]): string;
  conferenceName(name: string, address: string): string;
  bestUri(addresses: readonly string[]): string | null;
  chosenDefaultUri(contact: ServerContact): string | null;
  serverUris(contact: ServerContact): string[];
  uriType(address: string): 'tel' | 'sip';
  /** Whether the contact may be in the tag's group: a number among several addresses is enough for "Tel". */
  contactQualifiesForTag(contact: { uri: string; uris?: readonly string[] }, tag: string): boolean;
}

export function localContactUris(contact: { uri: string; uris?: readonly string[] | null }): string[] {
  return distinct([contact.uri, ...(contact.uris ?? [])].map(lower));
}

/** Without its domain, and without what people write between the digits. */
export const numberAsWritten = (address: string): string => userPart(address).replace(/[\s()_.-]/g, '');

export function generateServerId(): string {
  return `id${Date.now()}${Math.floor(Math.random() * 1e12)}`;
}

export function create(options: UriRulesOptions): UriRules {
  const isNumber = (address: string): boolean =>
    isPhoneNumber(address, options.defaultConferenceDomain, options.defaultDomain || undefined);
  const isConference = (address: string): boolean => isConferenceUri(address, options.defaultConferenceDomain);

  function phoneNumberVariants(address: string): string[] {
    const number = userPart(address);
    if (!isTelephoneUser(number) || !isNumber(address)) return [];
    const numbers = [number];
    if (number.startsWith('+')) numbers.push(`00${number.slice(1)}`);
    else if (number.startsWith('00')) numbers.push(`+${number.slice(2)}`);
    const domains = ['', options.defaultDomain ? `@${options.defaultDomain}` : '', atDomain(address)];
    const variants = new Set(numbers.flatMap((form) => domains.map((domain) => form + domain)));
    variants.delete(address);
    return [...variants];
  }

  function canonicalPstn(address: string): string {
    const plain = lower(address);
    if (!plain || !isNumber(plain)) return plain;
    const written = numberAsWritten(plain);
    try {
      const rules = options.pstnRules;
      const dialled = applyLeadingZeroRule(stripTrunkZeroAfterCountryCode(written, rules), rules);
      const canonical = pstnWireUriToE164(dialled, rules);
      if (!/^\+\d{8,}$/.test(canonical) || options.areApart?.(written, canonical)) return written;
      if (canonical !== written) options.onPstnCanon?.(written, canonical);
      return canonical;
    } catch {
      return written; // whatever the options do, the contact keeps a number
    }
  }

  function normalizeUri(address: string): string {
    const plain = lower(address);
    return isNumber(plain) ? userPart(plain) : plain;
  }

  function isConferenceAnomaly(address: string): boolean {
    const domain = domainOf(address);
    const atConference = domain === lower(options.defaultConferenceDomain) || domain.startsWith('conference.');
    return domain !== '' && atConference && uriUsername(address).startsWith('0');
  }

  function repeats(name: string, address: string): boolean {
    if (name === address || name === address.replace('@', '') || name === userPart(address)) return true;
    return phoneNumberVariants(address).some((variant) => name === variant || name === userPart(variant));
  }

  function isUriEcho(name: string, addresses: string | readonly string[]): boolean {
    const plain = lower(name);
    const known = (typeof addresses === 'string' ? [addresses] : addresses).map(lower).filter(Boolean);
    return !plain || known.some((address) => repeats(plain, address));
  }

  function winningDisplayName(localName: string, serverName: string, addresses: string | readonly string[]): string {
    if (!isUriEcho(serverName, addresses)) return serverName;
    return isUriEcho(localName, addresses) ? '' : localName;
  }

  function conferenceName(name: string, address: string): string {
    return isConference(address) && isUriEcho(name, address) ? userPart(address) : name;
  }

  function bestUri(addresses: readonly string[]): string | null {
    const known = addresses.filter(Boolean);
    const people = known.filter((address) => !isNumber(address));
    const home = lower(options.defaultDomain);
    return (
      people.find((address) => home && domainOf(address) === home) ??
      people.find((address) => address.includes('@')) ??
      known.find(isNumber) ??
      known[0] ??
      null
    );
  }

  function chosenDefaultUri(contact: ServerContact): string | null {
    const explicit = contact.defaultUri?.uri || contact.default_uri?.uri;
    if (explicit) return explicit;
    const entries = (contact.uris ?? []).filter((entry) => entry.uri);
    return entries.find((entry) => entry.default)?.uri ?? bestUri(entries.map((entry) => entry.uri!));
  }

  function serverUris(contact: ServerContact): string[] {
    const addresses = [chosenDefaultUri(contact), ...(contact.uris ?? []).map((entry) => entry.uri)];
    return distinct(addresses.map((address) => canonicalPstn(address ?? '')));
  }

  function contactQualifiesForTag({ uri, uris = [] }: { uri: string; uris?: readonly string[] }, tag: string): boolean {
    const kind = lower(tag);
    if (kind === 'tel') return [uri, ...uris].some(isNumber);
    return !['calls', 'messages', 'chat'].includes(kind) || !isConference(uri);
  }

  return {
    isPhoneNumber: isNumber,
    phoneNumberVariants,
    canonicalPstn,
    normServerUri: canonicalPstn,
    localToServerUri: canonicalPstn,
    normalizeUri,
    isConferenceUri: isConference,
    isConferenceAnomaly,
    isUriEcho,
    nameIsEcho: (name, address) => isUriEcho(name, address),
    winningDisplayName,
    conferenceName,
    bestUri,
    chosenDefaultUri,
    serverUris,
    uriType: (address) => (isNumber(address) ? 'tel' : 'sip'),
    contactQualifiesForTag,
  };
}

function lower(text: string | null | undefined): string {
  return (text ?? '').trim().toLowerCase();
}

function distinct(addresses: string[]): string[] {
  return [...new Set(addresses)].filter(Boolean);
}
