import type { ContactChange } from '../contacts/changeContact';
import type { Contact } from '../contacts/contact';
import { canTake, hasTag, without, withTag } from '../contacts/contactTags';
import { merged } from '../contacts/recordVersions';
import { isLanAddress, localContactUris, type UriRules } from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';
import { attributeText, isName } from './contactIdentity';

/** All that the user's devices share of a contact, but for its groups and its picture. */
export interface SharedFacts {
  /** Empty when it only repeats an address. */
  name: string;
  organization: string;
  email: string;
  /** In server form, like `addresses`. */
  main: string;
  addresses: readonly string[];
  /** Those that are on. Of the own contact: the privacy switches that differ from a new account's. */
  flags: readonly string[];
}

export const NO_FACTS: SharedFacts = { name: '', organization: '', email: '', main: '', addresses: [], flags: [] };

const TAGS = ['bypassdnd', 'muted', 'noread', 'caregiver'] as const;
/** Whether the user has typed the name, and whether they know the person. */
const FLAGS = [...TAGS, 'named', 'known'] as const;

/** `flags` are given for the own contact, whose flags are settings of the account. */
export function factsOfCard(rules: UriRules, card: Contact, flags = flagsOf(card)): SharedFacts {
  const addresses = localContactUris(card);
  return {
    name: isName(rules, card.name, addresses, card.localProperties?.named) ? card.name : '',
    organization: card.organization?.trim() ?? '',
    email: card.email?.trim() ?? '',
    main: rules.normServerUri(card.uri),
    addresses: serverForms(rules, addresses),
    flags,
  };
}

export function flagsOf(card: Contact): string[] {
  const { caregiver, isStranger, named } = card.localProperties ?? {};
  const properties: Partial<Record<string, boolean | undefined>> = { caregiver, named, known: !isStranger };
  return FLAGS.filter((flag) => properties[flag] || (flag !== 'known' && hasTag(card, flag)));
}

const serverForms = ({ normServerUri }: UriRules, addresses: readonly string[]): string[] => [
  ...new Set(addresses.filter((address) => !isLanAddress(address)).map(normServerUri)),
];

/** What the server's contact leaves open is as in `before`. Its addresses are given in server form, the main one first. */
export function factsOnServer(
  rules: UriRules,
  contact: ServerContact,
  given: readonly string[],
  before: SharedFacts,
  flags?: readonly string[],
): SharedFacts {
  const addresses = given.filter((address) => !isLanAddress(address));
  // Other makers' clients don't know that they may say something here.
  const isOurs = flags !== undefined || 'muted' in contact.attributes;
  const text = (field: 'organization' | 'email'): string =>
    attributeText(contact, field).trim() || (isOurs ? '' : before[field]);
  return {
    name: isName(rules, contact.name, addresses, contact.attributes['named']) ? contact.name : '',
    organization: text('organization'),
    email: text('email'),
    main: addresses[0] ?? '',
    addresses,
    flags: flags ?? flagsThere(contact.attributes, before.flags),
  };
}

export function flagsThere(attributes: Readonly<Record<string, unknown>>, before: readonly string[]): string[] {
  const isOurs = 'muted' in attributes;
  const isOn = (flag: (typeof FLAGS)[number]): boolean => {
    // Of these two, only the rarer one is written down.
    if (flag === 'named') return isOurs ? attributes['named'] === true : before.includes(flag);
    if (flag === 'known') return attributes['stranger'] !== true;
    const value = String(attributes[flag === 'noread' ? 'read_receipts' : flag]);
    if (value !== 'true' && value !== 'false') return before.includes(flag);
    return (value === 'true') !== (flag === 'noread');
  };
  return FLAGS.filter(isOn);
}

/** What the card shall say when the user has changed it: their changes on top of the server's. */
export const withOwnChanges = (seen: SharedFacts | null, card: SharedFacts, server: SharedFacts): SharedFacts =>
  merged(seen ?? NO_FACTS, card, server) as SharedFacts;

/** What the card shall say otherwise. What only this phone knows stays; what was on the server and is gone there goes. */
export function asOnServer(seen: SharedFacts | null, card: SharedFacts, server: SharedFacts): SharedFacts {
  const known = seen ?? NO_FACTS;
  const text = (field: 'organization' | 'email'): string =>
    server[field] || (card[field] === known[field] ? '' : card[field]);
  const kept = card.addresses.filter((address) => !known.addresses.includes(address));
  return {
    name: server.name,
    organization: text('organization'),
    email: text('email'),
    main: known.main === server.main ? card.main : server.main,
    addresses: [...new Set([...kept, ...server.addresses])],
    flags: server.flags,
  };
}

/** What is different about the card once it says this. A name that was emptied elsewhere stays. */
export function changeTo(rules: UriRules, card: Contact, facts: SharedFacts, isOwn: boolean): ContactChange {
  const { email, name, organization } = facts;
  const described = { name: name || presentName(rules, card), organization, email };
  const flags = isOwn ? {} : flagsTo(card, facts);
  const change: ContactChange = { ...described, ...addressesTo(rules, card, facts, isOwn), ...flags };
  const isNew = ([field, value]: [string, unknown]): boolean => value !== (card[field as keyof Contact] ?? '');
  return Object.fromEntries(Object.entries(change).filter(isNew));
}

/** A number is called by its number, in the one form that everybody understands. */
function presentName(rules: UriRules, { name, uri }: Contact): string {
  const isNumber = name.trim() && rules.isPhoneNumber(uri) && rules.nameIsEcho(name, uri);
  return (isNumber && rules.canonicalPstn(uri)) || name;
}

function addressesTo(
  { normServerUri }: UriRules,
  card: Contact,
  { addresses, main }: SharedFacts,
  isOwn: boolean,
): Pick<ContactChange, 'uri' | 'uris'> {
  const known = localContactUris(card);
  const forms = new Set(known.map(normServerUri));
  const kept = known.filter((one) => isLanAddress(one) || addresses.includes(normServerUri(one)));
  const all = [...kept, ...addresses.filter((one) => !forms.has(one))];
  const uri = isOwn ? card.uri : (all.find((one) => normServerUri(one) === main) ?? all[0] ?? card.uri);
  const isSame = uri === card.uri && all.length === known.length && kept.length === known.length;
  return isSame ? {} : { uri, uris: all.filter((one) => one !== uri) };
}

/** A caregiver has a tag and a property: calls look at one of them, the editor at the other. */
export function flagsTo(
  card: Contact,
  { flags }: Pick<SharedFacts, 'flags'>,
): Pick<ContactChange, 'tags' | 'localProperties'> {
  let { tags } = card;
  for (const flag of TAGS) {
    const isOn = flags.includes(flag);
    if (isOn === hasTag({ tags }, flag) || (isOn && !canTake(tags, flag))) continue;
    tags = isOn ? withTag(tags, flag) : without(tags, flag);
  }
  const { localProperties = {} } = card;
  const present = {
    caregiver: flags.includes('caregiver'),
    named: flags.includes('named'),
    isStranger: !flags.includes('known'),
  };
  const changed = Object.entries(present).filter(([name, isOn]) => isOn !== Boolean(localProperties[name]));
  return {
    tags,
    ...(changed.length > 0 && { localProperties: { ...localProperties, ...Object.fromEntries(changed) } }),
  };
}
