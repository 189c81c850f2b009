import { effectivePstnRules } from '../accounts/settings/settingRules';
import { hasTag } from '../contacts/contactTags';
import type { AccountSettings } from '../foundation/accountSettings';
import { atDomain, domainOf, userPart } from '../foundation/addressParts';
import { isAnonymous, isConferenceUri, normalizeAnonymousUri } from '../foundation/addresses';
import { givenName } from '../foundation/givenName';
import { recordOf } from '../foundation/outsideInput';
import { isTelephoneUser, type PstnRules } from '../foundation/phoneNumbers';
import { create } from '../foundation/uriRules';

/**
 * Who may ring, and how. The app asks these rules, and so does the phone itself while the app is closed: one blocked
 * caller must not get through on either road.
 */
export interface Caller {
  address: string;
  /** Everybody among the contacts who has this address: the app has its own records, the phone reads the database. */
  contacts: readonly KnownPerson[];
  /** Blocked are also whole domains, written as "@beta.test". */
  blockedUris: readonly string[];
}

export interface KnownPerson {
  tags: readonly string[];
  localProperties?:
    | Partial<Record<'autoanswer' | 'caregiver' | 'isStranger' | 'named', boolean | undefined>>
    | undefined;
  /** When they went to the Deleted folder. */
  deletedTimestamp: string | null | undefined;
}

export type Refusal = 'blocked' | 'blocked domain' | 'not a contact' | 'anonymous';

/** The number from which somebody calls: the telephone network may bring it through any server. Null for other callers. */
export function callingNumber(address: string, conferenceDomain?: string | null): string | null {
  const user = userPart(address).trim();
  return isTelephoneUser(user) && !isConferenceUri(address, conferenceDomain) ? user : null;
}

/**
 * As whom a caller is looked up, the best known first, for all that opens nothing: name, block, do-not-disturb, notes. What
 * a caller may do without being asked goes by the address alone: anybody may have a number for a user name elsewhere.
 */
export function callerForms(address: string, conferenceDomain?: string | null): string[] {
  const number = callingNumber(address, conferenceDomain);
  return number ? [address, number] : [address];
}

type Named = Pick<KnownPerson, 'localProperties'> & { name: string };

/**
 * Whom the card names: as the user calls them, then as they call themselves, if that says more than the address; what the
 * user has typed always does. Every anonymous caller has the same address, so there their own name says more than a contact's.
 */
export function ringingName(address: string, known: readonly Named[], ownName: string): string {
  const given: Named = { name: givenName(ownName) };
  const names = (isAnonymous(address) ? [given, ...known] : [...known, given]).filter(({ name }) => name.trim());
  const repeated = [address, userPart(address)].map((text) => text.toLowerCase());
  const saysMore = ({ localProperties, name }: Named): boolean =>
    localProperties?.named === true || !repeated.includes(name.trim().toLowerCase());
  const named = names.find(saysMore)?.name;
  if (isAnonymous(address)) return named ?? 'Anonymous caller';
  return named ?? names[0]?.name ?? address;
}

/** Every way in which an address may stand among the account's contacts: telephone numbers have several. */
export function storedForms(address: string, account: string, pstnRules: PstnRules): string[] {
  const plain = normalizeAnonymousUri(address.trim().toLowerCase());
  const rules = create({ defaultDomain: domainOf(account), pstnRules });
  // A number may be written as it is dialled at home, and is stored in one form.
  return [...new Set([plain, rules.canonicalPstn(plain), ...rules.phoneNumberVariants(plain)])];
}

/** As the app has them of the server's configuration, which it keeps, and of the user's settings. */
export function keptPstnRules(configuration: Record<string, unknown>, settings: AccountSettings): PstnRules {
  return effectivePstnRules(recordOf(recordOf(configuration['pstn'])['rules']) as PstnRules, settings);
}

/** "@beta.test", as a blocked domain is written. */
export const domainEntry = (address: string): string => atDomain(address.trim().toLowerCase());

/** Whoever was deleted may do no more than a stranger. A block holds. */
const listed = (contacts: readonly KnownPerson[]): KnownPerson[] =>
  contacts.filter(({ deletedTimestamp }) => !deletedTimestamp);

/** Null for callers who may ring. */
export function refusalOf({ address, contacts, blockedUris }: Caller, settings: AccountSettings): Refusal | null {
  const { privacy = {} } = settings;
  if (contacts.some((contact) => hasTag(contact, 'blocked'))) return 'blocked';
  if (blockedUris.includes(domainEntry(address))) return 'blocked domain';
  const isKnown = listed(contacts).some(({ localProperties }) => !localProperties?.isStranger);
  if (privacy['rejectNonContacts'] && !isKnown) return 'not a contact';
  if (privacy['rejectAnonymous'] && isAnonymous(address)) return 'anonymous';
  return null;
}

export const bypassesDnd = (contacts: readonly KnownPerson[]): boolean =>
  listed(contacts).some((contact) => hasTag(contact, 'bypassdnd'));

/** Their video calls begin without a question. */
export const isCaregiver = (contacts: readonly KnownPerson[]): boolean =>
  listed(contacts).some((contact) => contact.localProperties?.caregiver === true || hasTag(contact, 'caregiver'));

/**
 * Why somebody may not disturb now, in the words of the notice about a silent call; null when they may. A muted contact
 * is treated as if do-not-disturb were always on.
 */
export function silencedBy(
  contacts: readonly KnownPerson[],
  settings: AccountSettings,
  isPhoneSilent = false,
): 'system Do Not Disturb' | 'Do Not Disturb' | null {
  if (bypassesDnd(contacts)) return null;
  if (isPhoneSilent) return 'system Do Not Disturb';
  const isMuted = contacts.some((contact) => hasTag(contact, 'muted'));
  return isMuted || settings['privacy']?.['dnd'] ? 'Do Not Disturb' : null;
}

/**
 * As the app finds them when it starts. It is silent while it sets up the address book; one that was closed during that
 * must not stay so.
 */
export function settingsOfClosedApp(settings: AccountSettings): AccountSettings {
  const { privacy = {} } = settings;
  return privacy['dndSetupOwned'] ? { ...settings, privacy: { ...privacy, dnd: false } } : settings;
}

/** Their calls are answered without a touch; on iOS only while the user has switched that on. */
export function isAutoAnswered(
  contacts: readonly KnownPerson[],
  settings: AccountSettings,
  os: 'android' | 'ios',
): boolean {
  const isOn = os === 'android' || settings['account']?.['autoAnswerMode'] === true;
  return isOn && listed(contacts).some(({ localProperties }) => localProperties?.autoanswer === true);
}
