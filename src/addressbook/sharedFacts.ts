import type { Contact } from '../contacts/contact';
import type { ContactChange } from '../contacts/changeContact';
import { canTake, hasTag, without, withTag } from '../contacts/contactTags';
import { isSameAddress } from '../contacts/conversationRows';
import { merged } from '../contacts/recordVersions';
import type { Nuvra } from '../core/Nuvra';
import { isLanAddress, localContactUris } from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';
import { attributeText } from './contactIdentity';

/** All that the user's devices share of a contact, but for its groups. */
export interface SharedFacts {
  name: string;
  organization: string;
  email: string;
  /** In server form. */
  main: string;
  addresses: readonly string[];
  /** Those that are on. */
  flags: readonly string[];
}

const NOTHING: SharedFacts = { name: '', organization: '', email: '', main: '', addresses: [], flags: [] };
const CARD_FLAGS = ['bypassdnd', 'muted', 'noread', 'caregiver'] as const;

/** The account's own switches: attribute, setting, and whether it counts as on when nobody has said anything. */
export const OWN_FLAGS = {
  dnd: ['privacy.dnd', false],
  reject_anonymous: ['privacy.rejectAnonymous', false],
  reject_non_contacts: ['privacy.rejectNonContacts', false],
  read_receipts: ['privacy.readReceipts', true],
} as const;

const isOwnCard = (root: Nuvra, { uri }: Pick<Contact, 'uri'>): boolean => isSameAddress(uri, root.state.accountId);

export function factsOfCard(root: Nuvra, card: Contact): SharedFacts {
  const rules = root._abRules;
  const addresses = localContactUris(card).filter((one) => !isLanAddress(one));
  return {
    name: rules.isUriEcho(card.name, localContactUris(card)) ? '' : card.name,
    organization: card.organization?.trim() ?? '',
    email: card.email?.trim() ?? '',
    main: rules.normServerUri(card.uri),
    addresses: [...new Set(addresses.map(rules.normServerUri))],
    flags: isOwnCard(root, card) ? ownFlagsHere(root) : CARD_FLAGS.filter((flag) => hasFlag(card, flag)),
  };
}

const hasFlag = (card: Contact, flag: (typeof CARD_FLAGS)[number]): boolean =>
  flag === 'caregiver' ? Boolean(card.localProperties?.caregiver) : hasTag(card, flag);

/** Those that differ from a new account's. */
function ownFlagsHere({ state }: Nuvra): string[] {
  const privacy = state.accountSetting['privacy'] ?? {};
  return Object.entries(OWN_FLAGS).flatMap(([flag, [path, isUsual]]) => {
    if (flag === 'dnd' && privacy['dndSetupOwned']) return [];
    const value = privacy[path.slice('privacy.'.length)];
    return (isUsual ? value !== false : Boolean(value)) === isUsual ? [] : [flag];
  });
}

/** What the server's copy leaves open stays as it was. */
export function factsOnServer(root: Nuvra, contact: ServerContact, before: SharedFacts, isOwn: boolean): SharedFacts {
  const rules = root._abRules;
  const { attributes } = contact;
  const addresses = rules.serverUris(contact);
  const isOurs = isOwn || 'muted' in attributes;
  const text = (field: 'organization' | 'email'): string =>
    attributeText(contact, field).trim() || (isOurs ? '' : before[field]);
  return {
    name: rules.isUriEcho(contact.name, addresses) ? before.name : contact.name,
    organization: text('organization'),
    email: text('email'),
    main: rules.normServerUri(rules.chosenDefaultUri(contact) ?? '') || (addresses[0] ?? ''),
    addresses,
    flags: isOwn ? ownFlagsThere(root, attributes) : flagsThere(attributes, before.flags),
  };
}

function ownFlagsThere({ state }: Nuvra, attributes: Record<string, unknown>): string[] {
  return Object.entries(OWN_FLAGS).flatMap(([flag, [, isUsual]]) => {
    if (flag === 'dnd' && state.accountSetting['privacy']?.['dndSetupOwned']) return [];
    return attributes[flag] === !isUsual ? [flag] : [];
  });
}

function flagsThere(attributes: Record<string, unknown>, before: readonly string[]): string[] {
  return CARD_FLAGS.filter((flag) => {
    const value = attributes[flag === 'noread' ? 'read_receipts' : flag];
    const isTrue = value === true || value === 'true';
    if (!isTrue && value !== false && value !== 'false') return before.includes(flag);
    return flag === 'noread' ? !isTrue : isTrue;
  });
}

export interface Meeting {
  change: ContactChange;
  ownFlags: readonly string[] | null;
  /** What the server had then. */
  theirs: SharedFacts;
}

/** The card with what others have changed since it was last seen on the server, and what the user has changed here. */
export function meet(root: Nuvra, card: Contact, contact: ServerContact): Meeting {
  const isOwn = isOwnCard(root, card);
  const mine = factsOfCard(root, card);
  const isQueued = root._abQueue.has(root._abRules.normalizeUri(card.uri));
  const known = root._abSeenContacts.of(card.id, contact.id);
  const theirs = factsOnServer(root, contact, known ?? mine, isOwn);
  const seen = isQueued ? (known ?? NOTHING) : { ...(known ?? NOTHING), name: mine.name, flags: mine.flags };
  // The server's word counts; only what was there and is gone has to be known from before.
  if (!isQueued) for (const field of ['organization', 'email'] as const) if (theirs[field]) seen[field] = mine[field];
  const now = merged(seen, mine, theirs) as SharedFacts;
  const change: ContactChange = {};
  if (now.name && now.name !== mine.name) change.name = now.name;
  for (const field of ['organization', 'email'] as const) if (now[field] !== mine[field]) change[field] = now[field];
  Object.assign(change, changedAddresses(root, card, mine, now, isOwn));
  if (!isOwn) Object.assign(change, changedFlags(card, mine, now));
  const ownFlags = isOwn && now.flags.join() !== mine.flags.join() ? now.flags : null;
  return { change, ownFlags, theirs };
}

function changedAddresses(
  root: Nuvra,
  card: Contact,
  mine: SharedFacts,
  now: SharedFacts,
  isOwn: boolean,
): Pick<ContactChange, 'uri' | 'uris'> {
  const formOf = root._abRules.normServerUri;
  const gone = new Set(mine.addresses.filter((one) => !now.addresses.includes(one)));
  const added = now.addresses.filter((one) => !mine.addresses.includes(one));
  const all = [...localContactUris(card).filter((one) => !gone.has(formOf(one))), ...added];
  const main = isOwn ? card.uri : (all.find((one) => formOf(one) === now.main) ?? all[0]);
  if (!main || (gone.size === 0 && added.length === 0 && isSameAddress(main, card.uri))) return {};
  return { uri: main, uris: all.filter((one) => one !== main) };
}

function changedFlags(
  card: Contact,
  mine: SharedFacts,
  now: SharedFacts,
): Pick<ContactChange, 'tags' | 'localProperties'> {
  let { tags } = card;
  for (const flag of CARD_FLAGS) {
    const on = now.flags.includes(flag);
    if (on === mine.flags.includes(flag) || (on && !canTake(tags, flag))) continue;
    tags = on ? withTag(tags, flag) : without(tags, flag);
  }
  const caregiver = now.flags.includes('caregiver');
  return {
    ...(tags !== card.tags && { tags }),
    ...(caregiver !== mine.flags.includes('caregiver') && {
      localProperties: { ...card.localProperties, caregiver },
    }),
  };
}
