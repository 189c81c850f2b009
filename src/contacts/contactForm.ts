import { isPhoneNumber } from '../foundation/addresses';
import type { Contact, LocalProperties } from './contact';
import { withTag } from './contactTags';

/** What the editor makes of a contact's picture. */
export type AvatarChange = { action: 'set' /** Small and square. */; jpegBase64: string } | { action: 'clear' };

/** What a form hands over: only the fields that it shows. */
export interface ContactForm {
  uri: string;
  /** All addresses of the contact. */
  uris?: readonly string[];
  displayName?: string;
  /** When there is no `displayName`. */
  name?: string;
  organization?: string;
  email?: string;
  tags?: readonly string[];
  /** What the form opened with: a mark that came or went since then is no change of the user's. */
  tagsBefore?: readonly string[];
  /** The phone book's id of the entry that the contact is made from; either name. */
  recordID?: string;
  ab_id?: string;
  /** A key without a value goes. */
  localProperties?: Record<string, unknown>;
  avatarChange?: AvatarChange;
}

export interface FormContext {
  /** What the form's address is when it is written out. */
  address: string;
  /** Writes out a further one. */
  complete(typed: string): string;
  /** The user's own contact keeps its tags. */
  isOwn: boolean;
  isNew: boolean;
}

const scheme = /^[a-z][a-z\d+.-]*:/;

/** A user name alone is one at the user's own server. */
export function completeAddress(typed: string, defaultDomain: string): string {
  return typed.includes('@') || isPhoneNumber(typed) ? typed : `${typed}@${defaultDomain}`;
}

/** The contact as the user wants it. */
export function filledIn(contact: Contact, form: ContactForm, context: FormContext): Contact {
  const { address, isNew, isOwn } = context;
  const cardId = isNew ? (form.recordID ?? form.ab_id) : undefined;
  let tags = isOwn ? contact.tags : editedTags(contact.tags, form);
  if (isNew && address.startsWith('+') && isPhoneNumber(address)) tags = withTag(tags, 'tel');
  if (cardId) tags = withTag(tags, 'ab');
  const name = nameOf(form, address) ?? contact.name;
  const localProperties = form.localProperties
    ? merged(contact.localProperties, form.localProperties)
    : contact.localProperties;
  const isTyped = isNew ? name.trim() !== '' : name !== contact.name; // whoever is there already may have a name
  return {
    ...contact,
    uri: address,
    uris: form.uris ? allAddresses(form.uris, context) : contact.uris,
    name,
    organization: form.organization ?? contact.organization,
    email: form.email ?? contact.email,
    timestamp: isNew ? new Date() : contact.timestamp,
    tags,
    properties: cardId ? { ...contact.properties, ab_id: cardId } : contact.properties,
    localProperties: isTyped ? { ...localProperties, named: name.trim() !== '' } : localProperties,
  };
}

function editedTags(stored: readonly string[], { tags, tagsBefore }: ContactForm): readonly string[] {
  if (!tags) return stored;
  const present = stored.map((tag) => tag.trim().toLowerCase());
  const before = tagsBefore ?? present;
  const kept = present.filter((tag) => tags.includes(tag) || !before.includes(tag));
  return [...kept, ...tags.filter((tag) => !before.includes(tag) && !kept.includes(tag))];
}

function allAddresses(typed: readonly string[], { address, complete }: FormContext): string[] {
  const further = typed.map((one) => one.trim().toLowerCase()).filter(Boolean);
  return [...new Set([address, ...further.map((one) => (scheme.test(one) ? one : complete(one)))])];
}

/** An address is no name: the list shows it anyway. */
function nameOf({ displayName, name }: ContactForm, address: string): string | undefined {
  if (displayName === undefined) return name;
  return displayName.trim().toLowerCase() === address.toLowerCase() ? '' : displayName;
}

function merged(known: LocalProperties | undefined, changed: Record<string, unknown>): LocalProperties {
  const all = Object.entries({ ...known, ...changed });
  return Object.fromEntries(all.filter(([, value]) => value !== null && value !== undefined));
}
