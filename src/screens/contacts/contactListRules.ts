import type { PstnRules } from '../../accounts/signingIn/serverConfiguration';
import type { Contact } from '../../contacts/contact';
import { isDeletedContact } from '../../contacts/deletionMarks';
import { isAnonymous, isConferenceUri, normalizeUri } from '../../foundation/addresses';
import { atDomain, userPart } from '../../foundation/addressParts';
import { lastAnswer } from '../../foundation/lastAnswer';
import { isDeletedMode } from '../home/homeCategories';
import { reportCalls } from './callsReport';
import type { ContactsListBoxProps } from './ContactsListBoxProps';

/** Who can stand in the list: a contact, an entry of the phone book, or a new contact for the address that was typed. */
export interface Listed extends Partial<Omit<Contact, 'id' | 'uri' | 'name' | 'tags'>> {
  id: string;
  uri: string;
  name: string;
  tags: readonly string[];
  /** An entry of the phone book. */
  type?: 'contact';
  /** Nobody is stored under the typed address. */
  searchNew?: boolean;
}

/** All that decides who is listed, and in which order. */
const decisive = [
  'account',
  'allContacts',
  'blockedUris',
  'contacts',
  'contactsFilter',
  'contactSource',
  'defaultDomain',
  'graveyardContacts',
  'inviteContacts',
  'newContactFunc',
  'orderBy',
  'periodFilter',
  'pstnRules',
  'searchMessages',
  'shareToContacts',
  'sortOrder',
  'sourceContact',
  'targetUri',
] as const satisfies (keyof ContactsListBoxProps)[];
export type ListQuery = Pick<ContactsListBoxProps, (typeof decisive)[number]>;

export interface Listing {
  candidates: Listed[];
  /** From top to bottom. */
  rows: Listed[];
}

/** Who is listed: looked for again only when something has changed that decides about it. */
export function listings(): (query: ListQuery) => Listing {
  let last: { query: ListQuery; listing: Listing } | null = null;
  return (query) => {
    if (!last || decisive.some((name) => query[name] !== last!.query[name])) {
      const candidates = findCandidates(query);
      const rows = rowsOf(candidates, query);
      last = { query, listing: { candidates, rows } };
      if (query.contactsFilter === 'calls') reportCalls(query.allContacts, rows.length, query.targetUri);
    }
    return last.listing;
  };
}

const RECENT = 7;
/** Shorter texts would bring in half of the phone book. */
const SEARCHES_PHONE_BOOK_FROM = 3;

/** Under which tags a category finds its contacts. */
const tagsOf = (filter: string): string[] => (filter === 'messages' ? ['messages', 'chat'] : [filter]);
const hasAny = ({ tags }: Listed, wanted: readonly string[]): boolean => wanted.some((tag) => tags.includes(tag));

export const isContactSearch = ({
  searchMessages,
  targetUri,
}: Pick<ListQuery, 'searchMessages' | 'targetUri'>): boolean => targetUri !== '' && !searchMessages;

/** Everybody who may be listed, each address once. */
export function findCandidates(query: ListQuery): Listed[] {
  const { contactsFilter, inviteContacts, shareToContacts, sourceContact } = query;
  const showsDeleted = isDeletedMode(contactsFilter);
  const seen = new Set(sourceContact ? [sourceContact.uri] : []);
  // Who types the whole address of somebody deleted looks for them.
  const typed =
    shareToContacts || inviteContacts ? '' : normalizeUri(query.targetUri.toLowerCase(), query.defaultDomain);
  return matching(query).filter((entry) => {
    if (isDeletedContact(entry) && !showsDeleted && plain(entry, query.defaultDomain) !== typed) return false;
    if (shareToContacts && !canReceive(entry)) return false;
    if (inviteContacts && entry.tags.includes('conference')) return false;
    return !seen.has(entry.uri) && seen.add(entry.uri);
  });
}

function matching(query: ListQuery): Listed[] {
  const { contactsFilter, pstnRules, targetUri } = query;
  const matches = (entry: Listed): boolean => matchContact(entry, targetUri, [], pstnRules);
  const people = storedPeople(query);
  if (!contactsFilter) return [...people, ...phoneBook(query)].filter(matches).concat(searchedContact(query));
  if (contactsFilter === 'deleted') return people.filter((entry) => isDeletedContact(entry) && matches(entry));
  // Who was called is known without the tag, and a search looks beyond the category.
  if (targetUri || contactsFilter === 'calls' || contactsFilter === 'graveyard') return people.filter(matches);
  return people.filter((entry) => matchContact(entry, '', tagsOf(contactsFilter)));
}

const isFromPhoneBook = ({ contactSource, inviteContacts, shareToContacts }: ListQuery): boolean =>
  contactSource === 'ab' && !shareToContacts && !inviteContacts;

function storedPeople(query: ListQuery): readonly Listed[] {
  if (isFromPhoneBook(query)) return [];
  return query.contactsFilter === 'graveyard' ? query.graveyardContacts : query.allContacts;
}

function phoneBook(query: ListQuery): readonly Listed[] {
  const { contacts, inviteContacts, shareToContacts, targetUri } = query;
  if (inviteContacts) return contacts.filter(({ tags }) => tags.includes('phone')); // only those can be called
  const isSearched = !shareToContacts && targetUri.length >= SEARCHES_PHONE_BOOK_FROM;
  return isSearched || isFromPhoneBook(query) ? contacts : [];
}

/** Something shared goes to people who read the app's messages. */
const canReceive = ({ tags, uri }: Listed): boolean =>
  uri.includes('@') && !tags.includes('test') && !isConferenceUri(uri);

/** A new contact for the address that was typed; nobody for a name. */
export function searchedContact({ allContacts, defaultDomain, newContactFunc, targetUri }: ListQuery): Listed[] {
  if (!targetUri || /\s/.test(targetUri)) return [];
  const contact = newContactFunc(normalizeUri(targetUri.toLowerCase(), defaultDomain));
  if (!contact) return [];
  return [{ ...contact, searchNew: !stored(allContacts, defaultDomain).addresses.has(plain(contact, defaultDomain)) }];
}

/** With `tags`, only within these; an empty text finds everybody there. */
export function matchContact(entry: Listed, text = '', tags: readonly string[] = [], rules?: PstnRules): boolean {
  const { name, uri, uris = [] } = entry;
  if (tags.includes('conference') && isConferenceUri(uri)) return true;
  if (tags.length > 0 && !hasAny(entry, tags)) return false;
  const searched = text.toLowerCase();
  if (name.toLowerCase().includes(searched)) return true;
  const addresses = [uri, ...uris];
  if (addresses.some((address) => address.toLowerCase().startsWith(searched))) return true;
  const [, typed] = /^\+?(\d+)$/.exec(text.trim()) ?? [];
  if (typed === undefined) return false;
  const code = countryCode(rules);
  return addresses.some((address) => matchesNumber(userPart(address).replace(/\D/g, ''), typed, code));
}

/** Finds "+31 20 123" by "020123", and "020 123" by "3120123" and "003120123". */
function matchesNumber(number: string, typed: string, code: string): boolean {
  if (number.startsWith(typed)) return true;
  if (!code || typed.length < 2) return false;
  if (/^0[1-9]/.test(typed)) {
    const abroad = code + typed.slice(1);
    if (number.startsWith(abroad) || number.startsWith(`00${abroad}`)) return true;
  }
  const prefix = [`00${code}`, code].find((start) => typed.startsWith(start));
  const national = prefix && typed.slice(prefix.length);
  return Boolean(national) && number.startsWith(`0${national}`);
}

function countryCode(rules?: PstnRules): string {
  const replacement: unknown = rules?.replaceLeadingZero;
  return typeof replacement === 'string' ? replacement.replace(/\D/g, '').replace(/^0+/, '') : '';
}

export function rowsOf(candidates: readonly Listed[], query: ListQuery): Listed[] {
  const rows = candidates.toReversed().filter(rowRule(candidates, query));
  if (isContactSearch(query)) return inSearchOrder(rows, query);
  return rows.sort(query.orderBy === 'size' ? bySize(query) : byTime(query));
}

function rowRule(candidates: readonly Listed[], query: ListQuery): (entry: Listed) => boolean {
  const { account, contactsFilter, inviteContacts, periodFilter } = query;
  const recent = periodFilter === 'recent' ? new Set(latest(candidates)) : null;
  const ownAddress = account?.id.toLowerCase();
  const blocked = new Set(query.blockedUris);
  return (entry) => {
    const { lastCallTimestamp, tags, uri } = entry;
    if (recent && !recent.has(entry)) return false;
    if (inviteContacts && (uri.toLowerCase() === ownAddress || !canBeInvited(entry))) return false;
    if ((contactsFilter === 'calls' || contactsFilter === 'messages') && isConferenceUri(uri)) return false;
    if (isDeletedMode(contactsFilter)) return true; // also whom the user has blocked before
    if (contactsFilter === 'calls') return Boolean(lastCallTimestamp) || tags.includes('calls');
    if (contactsFilter && hasAny(entry, tagsOf(contactsFilter))) return true;
    return !blocked.has(uri) && !blocked.has(atDomain(uri));
  };
}

const latest = (candidates: readonly Listed[]): Listed[] =>
  candidates
    .filter(({ timestamp }) => timestamp)
    .sort((one, other) => Number(other.timestamp) - Number(one.timestamp))
    .slice(0, RECENT);

const canBeInvited = ({ tags, uri }: Listed): boolean =>
  !isConferenceUri(uri) && !isAnonymous(uri) && !tags.includes('blocked') && !tags.includes('test');

type Compare = (one: Listed, other: Listed) => number;

const collator = new Intl.Collator();
const byName: Compare = (one, other) => collator.compare(one.name.toLowerCase(), other.name.toLowerCase());
const turned = (compare: Compare, sortOrder: string): Compare =>
  sortOrder === 'desc' ? (one, other) => compare(other, one) : compare;

const bySize = ({ sortOrder }: ListQuery): Compare =>
  turned((one, other) => (one.storage ?? 0) - (other.storage ?? 0), sortOrder);

/** Who was never active comes last, in both directions. */
function byTime({ contactsFilter, sortOrder }: ListQuery): Compare {
  const time = contactsFilter === 'calls' ? 'lastCallTimestamp' : 'timestamp';
  const compareTimes = turned((one, other) => Number(one[time]) - Number(other[time]), sortOrder);
  const compareNames = turned(byName, sortOrder);
  return (one, other) => {
    if (one[time] && other[time]) return compareTimes(one, other);
    if (one[time] || other[time]) return one[time] ? -1 : 1;
    return compareNames(one, other);
  };
}

/** By name, but whose address was typed in full comes first, and who isn't stored last. */
function inSearchOrder(rows: Listed[], { allContacts, defaultDomain, targetUri }: ListQuery): Listed[] {
  const { addresses, ids } = stored(allContacts, defaultDomain);
  const typed = normalizeUri(targetUri.toLowerCase(), defaultDomain);
  const label = ({ name, uri }: Listed): string => (name || uri).toLowerCase();
  const named = rows.map((row) => ({ row, name: label(row) }));
  const sorted = named.sort((one, other) => collator.compare(one.name, other.name)).map(({ row }) => row);
  const ordered = [...sorted.filter(({ uri }) => uri === typed), ...sorted.filter(({ uri }) => uri !== typed)];
  return [
    ...ordered.filter(({ id }) => ids.has(id)),
    ...ordered.filter((row) => !ids.has(row.id) && !addresses.has(plain(row, defaultDomain))),
  ];
}

const plain = ({ uri }: { uri: string }, defaultDomain: string): string =>
  normalizeUri(uri.toLowerCase(), defaultDomain);

/** Read once for each new list of contacts, not for each key that is pressed. */
const stored = lastAnswer((contacts: readonly Contact[], defaultDomain: string) => ({
  ids: new Set(contacts.map(({ id }) => id)),
  addresses: new Set(
    contacts.flatMap((contact) => [contact.uri, ...contact.uris].map((uri) => plain({ uri }, defaultDomain))),
  ),
}));
