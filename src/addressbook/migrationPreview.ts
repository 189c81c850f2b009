import type { Contact } from '../contacts/contact';
import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import {
  capitalizeGroup,
  groupNameToTag,
  isIpDomain,
  isPurgeGroup,
  isPurgeTag,
  localContactUris,
  NON_GROUP_TAGS,
  tagToGroupName,
} from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';
import { finalDisplayName } from './contactIdentity';
import { groupTags, isRoom } from './groupTags';

/** Says on the console what the migration is about to do. Nothing is changed here. */

const say = (line: string): void => console.log(`[ab] [migrate] ${line}`);
const list = (items: readonly string[]): string => `[${items.join(', ')}]`;

/** Counts, in the order in which they are named at the end. */
class Totals<Name extends string> {
  private readonly counts: Map<Name, number>;
  constructor(...names: Name[]) {
    this.counts = new Map(names.map((name) => [name, 0]));
  }
  add(name: Name, count = 1): void {
    this.counts.set(name, this.counts.get(name)! + count);
  }
  say(): void {
    say(`totals ${[...this.counts].map(([name, count]) => `${name}=${count}`).join(' ')}`);
  }
}

interface Counter<Name> {
  add(name: Name, count?: number): void;
}

export function previewContactMigration(root: Nuvra, source = 'server'): void {
  const book = root._serverBook();
  if (!book) return console.log('[ab] no addressbook on connection');
  try {
    previewContacts(root, book.contacts, source);
  } catch (error) {
    console.log('[ab] _abMigratePreview error', (error as Error).message, (error as Error).stack);
  }
}

function previewContacts(root: Nuvra, contacts: readonly ServerContact[], source: string): void {
  const { accountId, allContacts } = root.state;
  const rules = root._abRules;
  const index = root._abIndexOfServer();
  const totals = new Totals('insert', 'update', 'noop', 'merge', 'put', 'purge', 'fold', 'skip-put');
  const urisOf = (contact: ServerContact): readonly string[] => index.addressesOf(contact);
  say(`===== addressbook dry-run (${source}) account=${accountId} server_contacts=${contacts.length} =====`);
  for (const contact of contacts)
    say(`${contact.id} name="${contact.name}" default=${urisOf(contact)[0] ?? '-'} uris=${list(urisOf(contact))}`);

  const kept = contacts.filter((contact) => {
    const uris = urisOf(contact);
    const why = uris.some(isIpDomain)
      ? 'IP domain'
      : uris.some(rules.isConferenceAnomaly) && 'conference username starts with 0';
    if (!why) return true;
    totals.add('purge');
    say(
      `PURGE   server id=${contact.id} name="${contact.name}" uris=${list(uris)} (${why} → delete from server, not imported)`,
    );
    return false;
  });

  const matched = new Set<Contact>();
  const cards = new Map<string, Contact[]>();
  for (const card of allContacts)
    if (card.remote_id) cards.set(card.remote_id, [...(cards.get(card.remote_id) ?? []), card]);
  for (const contact of withoutRepeated(root, kept, totals)) {
    const uris = urisOf(contact);
    const found = [...new Set([...(cards.get(contact.id) ?? []), ...uris.flatMap((uri) => root._holdersOf(uri))])];
    for (const card of found) matched.add(card);
    previewMatch(root, contact, found, totals);
  }

  const others = allContacts.filter(({ uri }) => !isSameAddress(uri, accountId));
  for (const card of others.filter((one) => !one.remote_id && !matched.has(one))) {
    const isPut = !isIpDomain(card.uri);
    totals.add(isPut ? 'put' : 'skip-put');
    if (!isPut) say(`SKIP-PUT contact_id=${card.id} (IP domain → not put)`);
    else
      say(
        `PUT    contact_id=${card.id} ${rules.localToServerUri(card.uri)} uris=${list(localContactUris(card).map(rules.localToServerUri))} (local-only → put at first sync)`,
      );
  }
  for (const card of others) {
    const groups = new Set(groupTags(rules, card).map(tagToGroupName));
    if (isRoom(rules, card)) groups.add('Conference');
    say(
      `[attr] contact_id=${card.id} server_id=${card.remote_id || '-'} uri=${rules.normalizeUri(card.uri)} name="${finalDisplayName(root, card)}" tags=${list([...groups])} attrs=${JSON.stringify(root._abContactAttributes(card))}`,
    );
  }
  totals.say();
}

/** Of contacts with the same addresses, the named one. */
function withoutRepeated(root: Nuvra, contacts: readonly ServerContact[], totals: Counter<'fold'>): ServerContact[] {
  const index = root._abIndexOfServer();
  const bySet = new Map<string, ServerContact[]>();
  for (const contact of contacts) {
    const key = index.addressesOf(contact).toSorted().join('|') || contact.id;
    bySet.set(key, [...(bySet.get(key) ?? []), contact]);
  }
  return [...bySet.values()].map((same) => {
    const sorted = same.toSorted((one, other) => (one.id < other.id ? -1 : 1));
    const uris = index.addressesOf(sorted[0]!);
    const keeper = sorted.find(({ name }) => !root._abRules.isUriEcho(name, uris)) ?? sorted[0]!;
    const others = sorted.filter((contact) => contact !== keeper);
    if (others.length === 0) return keeper;
    totals.add('fold', others.length);
    say(
      `FOLD    uri-set=${list(uris)}  keep id=${keeper.id} name="${keeper.name}"  delete dup ids=${list(others.map(({ id }) => id))}`,
    );
    return keeper;
  });
}

function previewMatch(
  root: Nuvra,
  contact: ServerContact,
  found: readonly Contact[],
  totals: Counter<'insert' | 'update' | 'noop' | 'merge'>,
): void {
  const rules = root._abRules;
  const uris = root._abIndexOfServer().addressesOf(contact);
  const main = uris[0] ?? rules.chosenDefaultUri(contact) ?? '-';
  const [card, other] = found;
  if (!card) {
    totals.add('insert');
    const name = rules.winningDisplayName('', contact.name, uris);
    return say(`INSERT  name="${name}" default=${main} uris=${list(uris)} (no local match)`);
  }
  if (other) {
    totals.add('merge');
    return say(
      `MERGE   server id=${contact.id} name="${contact.name}" matches ${found.length} local rows: ${found.map(({ id }) => id).join(', ')}  → manual review (no auto-merge)`,
    );
  }
  const own = localContactUris(card).map(rules.normalizeUri);
  const name = rules.winningDisplayName(card.name, contact.name, [...own, ...uris]);
  const differences = [
    card.remote_id !== contact.id && `remote_id '${card.remote_id ?? ''}'→${contact.id}`,
    name !== card.name && `name "${card.name}"→"${name}"${name ? '' : ' (no real name → cleared)'}`,
    uris[0] && uris[0] !== rules.normalizeUri(card.uri) && `uri ${card.uri}→${uris[0]}`,
    own.toSorted().join() !== uris.toSorted().join() && `uris ${list(own)}→${list(uris)}`,
  ].filter(Boolean);
  totals.add(differences.length > 0 ? 'update' : 'noop');
  say(
    differences.length > 0
      ? `UPDATE  contact_id=${card.id} ${differences.join('  ')}`
      : `NOOP    contact_id=${card.id} (in sync)`,
  );
}

export function previewGroupMigration(root: Nuvra, source = 'server'): void {
  if (!root._serverBook()) return;
  try {
    previewGroups(root, source);
  } catch (error) {
    console.log('[ab] [migrate] previewGroupMigration error', (error as Error).message, (error as Error).stack);
  }
}

function previewGroups(root: Nuvra, source: string): void {
  const { accountId, allContacts } = root.state;
  const rules = root._abRules;
  const index = root._abIndexOfServer();
  const { groups } = root._serverBook()!;
  const totals = new Totals('create-group', 'add-member', 'add-tag', 'purge-group', 'rename-group', 'remove-tag');
  say(`===== group dry-run (${source}) account=${accountId} server_groups=${groups.length} =====`);
  const known = new Map<string, { name: string; addresses: ReadonlySet<string> }>();
  for (const group of groups) {
    const addresses = new Set(group.contacts.flatMap((member) => index.addressesOf(member)));
    const name = capitalizeGroup(group.name);
    if (isPurgeGroup(group.name)) {
      totals.add('purge-group');
      say(`PURGE-GROUP id=${group.id} "${group.name}" members=${addresses.size} (delete from server, not cached)`);
      continue;
    }
    if (name !== group.name) {
      totals.add('rename-group');
      say(`RENAME-GROUP id=${group.id} "${group.name}" → "${name}" (normalize to Capitalized)`);
    }
    known.set(name.toLowerCase(), { name, addresses });
    say(`${group.id} "${name}" members=${addresses.size} ${list([...addresses])}`);
  }

  for (const [tag, tagged] of cardsByTag(root, allContacts, totals)) {
    const cards = [...tagged];
    const name = tagToGroupName(tag);
    say(
      `tag="${tag}" group="${name}" contacts=${cards.length} ${list(cards.map(({ uri }) => rules.normalizeUri(uri)))}`,
    );
    const group = known.get(name.toLowerCase()) ?? known.get(tag.toLowerCase());
    if (!group) {
      totals.add('create-group');
      totals.add('add-member', cards.length);
      const addresses = list(cards.map(({ uri }) => rules.localToServerUri(uri)));
      say(`CREATE-GROUP name="${name}" + ADD-MEMBER x${cards.length} ${addresses} (no server group)`);
      continue;
    }
    const present = new Set([...group.addresses].map(rules.normalizeUri));
    for (const { uri } of cards.filter((card) => !present.has(rules.normalizeUri(card.uri)))) {
      totals.add('add-member');
      say(`ADD-MEMBER group="${name}" contact=${rules.localToServerUri(uri)}`);
    }
  }

  for (const [key, { addresses, name }] of known) {
    const belongs = (tag: string): boolean => [tag, tagToGroupName(tag)].some((one) => one.toLowerCase() === key);
    for (const card of new Set([...addresses].flatMap((address) => root._holdersOf(address)))) {
      if (card.tags.some(belongs) || (key === 'conference' && rules.isConferenceUri(card.uri))) continue;
      totals.add('add-tag');
      say(
        `ADD-TAG group="${name}" tag="${groupNameToTag(name)}" contact=${rules.normalizeUri(card.uri)} (server member, local tag missing)`,
      );
    }
  }
  totals.say();
}

function cardsByTag(root: Nuvra, cards: readonly Contact[], totals: Counter<'remove-tag'>): Map<string, Set<Contact>> {
  const rules = root._abRules;
  const tagged = new Map<string, Set<Contact>>();
  const collect = (tag: string, card: Contact): void => {
    tagged.set(tag, (tagged.get(tag) ?? new Set()).add(card));
  };
  for (const card of cards) {
    const address = rules.normalizeUri(card.uri);
    for (const tag of card.tags.map((one) => one.trim())) {
      if (!tag || NON_GROUP_TAGS.has(tag.toLowerCase())) continue;
      if (isPurgeTag(tag)) {
        totals.add('remove-tag');
        say(`REMOVE-TAG tag="${tag}" contact=${address} (anomalous/non-existent group → drop tag)`);
      } else if (rules.contactQualifiesForTag(card, tag)) collect(tag, card);
      else say(`SKIP-MEMBER tag="${tag}" contact=${address} (does not qualify for group)`);
    }
    if (isRoom(rules, card)) collect('conference', card);
  }
  return tagged;
}
