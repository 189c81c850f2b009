import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { userPart } from '../foundation/addressParts';
import { generateServerId, isLanAddress, localContactUris, type UriRules } from '../foundation/uriRules';
import type { ServerContact, ServerPolicy, ServerUri } from '../nuvrartc/types';
import type { BookIndex } from './BookIndex';

/** The rules, and the phone book, which may know a number's name. */
export type Namer = Pick<Nuvra, '_abRules' | 'lookupABContacts'>;

export const entriesOf = ({ uris }: Pick<ServerContact, 'uris'>): ServerUri[] => uris.filter(({ uri }) => uri.trim());

/** Other clients write what they like: empty for whatever is no text. */
export function attributeText({ attributes }: Pick<ServerContact, 'attributes'>, name: string): string {
  const value = attributes[name];
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}

/** It can be reached in conference rooms alone. */
export function isRoomOnly({ isConferenceUri }: UriRules, contact: ServerContact): boolean {
  const entries = entriesOf(contact);
  return entries.length > 0 && entries.every(({ uri }) => isConferenceUri(uri));
}

/**
 * Who on the server may be this card's person, the best first. The main address of one must be among the other's: a further
 * one, as a family's number, may be shared.
 */
export function findMatches(rules: UriRules, index: BookIndex, card: Pick<Contact, 'uri' | 'uris'>): ServerContact[] {
  const own = localContactUris(card).map(rules.normServerUri);
  const found = new Set(own.flatMap((address) => index.find(address)));
  const mainOf = (contact: ServerContact): string => index.addressesOf(contact)[0]!;
  const rankOf = (contact: ServerContact): number => (mainOf(contact) === own[0] ? 0 : 1);
  return [...found]
    .filter((contact) => index.addressesOf(contact).includes(own[0]!) || own.includes(mainOf(contact)))
    .sort((one, other) => rankOf(one) - rankOf(other) || (one.id < other.id ? -1 : 1));
}

/**
 * They share an address, as an office and who works there do, and each has a name of their own: one that the user has just added
 * here must not replace the other. Those with the same main address are one, whatever their names.
 */
export function areTwo(rules: UriRules, index: BookIndex, card: Contact, contact: ServerContact): boolean {
  const addresses = index.addressesOf(contact);
  return (
    addresses[0] !== rules.normServerUri(card.uri) &&
    !rules.isUriEcho(card.name, addresses) &&
    !rules.isUriEcho(contact.name, localContactUris(card)) &&
    card.name.trim().toLowerCase() !== contact.name.trim().toLowerCase()
  );
}

/** The contact in the shape in which this app writes it. */
export function canonicalServerContact(rules: UriRules, contact: ServerContact): ServerContact {
  const entries = entriesOf(contact);
  const uris = canonicalEntries(rules, contact, entries);
  const main = uris.find((entry) => entry.default);
  const roomOnly = isRoomOnly(rules, contact);
  const policy = (own: ServerPolicy | undefined): ServerPolicy =>
    typeof own?.policy === 'string'
      ? { policy: own.policy, subscribe: !roomOnly && Boolean(own.subscribe) }
      : { policy: 'default', subscribe: false };
  return {
    id: contact.id,
    name: contact.attributes['named'] === true ? contact.name : canonicalName(rules, contact.name, entries, main?.uri),
    default_uri: main ? defaultEntry(main) : null,
    uris,
    dialog: policy(contact.dialog),
    presence: policy(contact.presence),
    attributes: contact.attributes,
  };
}

export const defaultEntry = ({ attributes = {}, id, type, uri }: ServerUri): ServerUri => ({
  ...(id ? { id } : {}),
  uri,
  ...(type ? { type } : {}),
  attributes,
});

/** Each address once; exactly one is the default. */
function canonicalEntries(rules: UriRules, contact: ServerContact, entries: readonly ServerUri[]): ServerUri[] {
  const chosen = rules.chosenDefaultUri(contact);
  const canonical = new Map<string, ServerUri>();
  for (const { attributes = {}, id, type, uri: written } of entries) {
    const uri = isLanAddress(written) ? '' : rules.normServerUri(written);
    if (!uri || canonical.has(uri)) continue;
    canonical.set(uri, {
      id: id || generateServerId(),
      uri,
      type: rules.isPhoneNumber(written) ? 'tel' : type?.toLowerCase() || 'sip',
      default: written === chosen,
      attributes,
    });
  }
  const uris = [...canonical.values()];
  if (uris.length > 0 && !uris.some((entry) => entry.default)) uris[0]!.default = true;
  return uris;
}

function canonicalName(rules: UriRules, name: string, entries: readonly ServerUri[], main: string | undefined): string {
  if (!main) return name || 'Unknown';
  const forms = entries.flatMap(({ uri }) => [uri, rules.normServerUri(uri)]);
  const isEcho = rules.isUriEcho(name, forms) || rules.normServerUri(name) === main; // a number as it is dialled at home
  if (!isEcho) return name;
  return (rules.isConferenceUri(main) && userPart(main)) || main;
}

/** What the server gets to know as the contact's name; empty when there is only an address. */
export function finalDisplayName(
  root: Namer,
  contact: Pick<Contact, 'localProperties' | 'name' | 'uri' | 'uris'>,
): string {
  const { name, uri } = contact;
  const addresses = localContactUris(contact);
  if (isName(root._abRules, name, addresses, contact.localProperties?.named)) return name;
  return root._abRules.isPhoneNumber(uri) ? phoneBookName(root, uri, addresses) : '';
}

/** Else it only repeats an address. What the user has typed is a name, whatever it says. */
export const isName = (
  { isUriEcho }: UriRules,
  name: string,
  addresses: readonly string[],
  isTyped: unknown = false,
): boolean => (isTyped === true && name.trim() !== '') || !isUriEcho(name, addresses);

/** What a contact from the server is called here; empty when there is only an address. */
export function serverDisplayName(root: Namer, contact: ServerContact, uri: string): string {
  const rules = root._abRules;
  const addresses = [uri, ...rules.serverUris(contact)];
  if (isName(rules, contact.name, addresses, contact.attributes['named'])) return contact.name;
  return root._abRules.isPhoneNumber(uri) ? phoneBookName(root, uri, [uri]) : '';
}

function phoneBookName(root: Namer, address: string, addresses: readonly string[]): string {
  const names = root.lookupABContacts(address).map(({ name }) => name.trim());
  return names.find((name) => name && !root._abRules.isUriEcho(name, addresses)) ?? '';
}
