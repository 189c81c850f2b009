import type { Contact } from '../contacts/contact';
import { hasTag, withTag } from '../contacts/contactTags';
import { IMPORT_TIMESTAMP } from '../contacts/importTimestamp';
import type { Nuvra } from '../core/Nuvra';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { isIpDomain, isLocalDomain } from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';
import { meet, noteTaken } from './bringTogether';
import { serverDisplayName } from './contactIdentity';
import { workingGroups } from './groupHygiene';
import { tagOfGroup } from './groupMembership';
import { isRoom } from './groupTags';
import type { Pass } from './Pass';
import { putContacts } from './replication';

interface Prepared {
  uri: string;
  contact: Contact;
}

/** Whom only the server knows. */
export async function findServerOnly(pass: Pass): Promise<ServerContact[]> {
  const { book, index, root, rules } = pass;
  const linked = pass.cardsByServerId();
  const isUsable = (address: string): boolean =>
    !isLocalDomain(address) && !isIpDomain(address) && !rules.isConferenceAnomaly(address);
  const found: ServerContact[] = [];
  for (const contact of book.contacts) {
    await pass.next();
    const [main = '', ...others] = index.addressesOf(contact);
    if (linked.has(contact.id) || ![main, ...others].every(isUsable)) continue;
    const isKnown = root._holdersOf(main).some((card) => pass.hasSameMain(card, contact));
    if (!isKnown && pass.cardsFor(contact, linked).length === 0) found.push(contact);
  }
  return found;
}

export async function importContacts(pass: Pass, contacts: readonly ServerContact[]): Promise<void> {
  if (contacts.length === 0) return;
  const prepared = await prepare(pass, contacts);
  await pass.next('pass aborted before persist');
  if (prepared.length === 0) return;
  const { account, root } = pass;
  const isFirst = root._abImportDoneForAccount !== account;
  if (isFirst && prepared.length > 1 && (await insertAll(pass, prepared))) return noteImported(pass, prepared);
  const save = ({ uri, contact }: Prepared): Promise<boolean> =>
    root.saveNuvraContact(uri, contact, 'addressbook-import');
  await pass.together(prepared, save, 'per-contact import aborted');
  pass.reload = true;
  await noteImported(pass, prepared);
}

/** At once: their first edit may come before the next run. */
async function noteImported({ root }: Pass, prepared: readonly Prepared[]): Promise<void> {
  for (const { contact } of prepared) noteTaken(root, contact);
  await root._abSeenContacts.store();
}

/** In one transaction, and all of them are shown at once. */
async function insertAll(pass: Pass, prepared: Prepared[]): Promise<boolean> {
  const { account, root } = pass;
  root._abBulkMode = true;
  try {
    await root._bulkInsertContacts(prepared, account);
    timestampedLog(`[ab] [get] bulk-inserted ${prepared.length} server contacts`);
    pass.reload = true;
    return true;
  } catch (error) {
    timestampedLog(`[ab] [get] bulk insert failed (${(error as Error).message}) — falling back to per-contact`);
    return false;
  } finally {
    root._abBulkMode = false;
  }
}

async function prepare(pass: Pass, contacts: readonly ServerContact[]): Promise<Prepared[]> {
  const { account, index, root, rules } = pass;
  const claimed = new Set<string>(); // twins on the server are one card
  const tags = tagsByMember(pass);
  const latest = await latestMessageTimes(root, account);
  const withoutMessages = root._abImportDoneForAccount === account ? new Date() : IMPORT_TIMESTAMP;
  const prepared: Prepared[] = [];
  for (const contact of contacts) {
    await pass.next('import aborted');
    const addresses = index.addressesOf(contact);
    const uri = rules.normServerUri(rules.chosenDefaultUri(contact) ?? '') || addresses[0];
    if (!uri || claimed.has(uri)) continue;
    claimed.add(uri);
    const card = cardFor(root, contact, uri, tags.get(contact.id) ?? []);
    if (!card) continue;
    const seconds = latest.get(uri);
    card.timestamp = seconds ? new Date(seconds * 1000) : withoutMessages;
    prepared.push({ uri: card.uri, contact: card });
    timestampedLog('[ab] [get] prepared server contact', uri);
  }
  return prepared;
}

/** A new card for somebody on the server; null for an address at which nobody can be reached. */
export function cardFor(
  root: Nuvra,
  contact: ServerContact,
  uri: string,
  groupTags: readonly string[],
): Contact | null {
  const rules = root._abRules;
  const card = root.newContact(uri, serverDisplayName(root, contact, uri), { src: 'addressbook' });
  if (!card) return null;
  const uris = root
    ._abIndexOfServer()
    .addressesOf(contact)
    .filter((address) => address !== card.uri);
  Object.assign(card, { remote_id: contact.id, uris });
  card.tags = [...new Set([...card.tags, ...groupTags])];
  Object.assign(card, meet(root, card, contact).change);
  card.name = rules.conferenceName(card.name, uri);
  if (rules.isConferenceUri(uri) && !hasTag(card, 'conference')) card.tags = withTag(card.tags, 'conference');
  if (rules.isPhoneNumber(uri) && !hasTag(card, 'tel')) card.tags = withTag(card.tags, 'tel');
  return card;
}

function tagsByMember(pass: Pass): Map<string, string[]> {
  const tags = new Map<string, string[]>();
  for (const group of workingGroups(pass)) {
    const tag = tagOfGroup(group);
    if (!tag) continue;
    for (const { id } of group.contacts) tags.set(id, [...(tags.get(id) ?? []), tag]);
  }
  return tags;
}

/** Seconds since 1970 by address: all at once, since a query for each contact would read the messages again and again. */
export async function latestMessageTimes(root: Nuvra, account: string): Promise<Map<string, number>> {
  try {
    const rows = rowsOf(
      await root.ExecuteQuery(
        `select peer, max(time) as latest from (
            select from_uri as peer, unix_timestamp as time, system, deleted from messages where account = ?1
            union all select to_uri, unix_timestamp, system, deleted from messages where account = ?1
          ) where ifnull(system, 0) = 0 and ifnull(deleted, 0) = 0 group by peer`,
        [account],
      ),
    );
    return new Map(rows.map((row) => [String(row['peer']), Number(row['latest'])]));
  } catch {
    return new Map();
  }
}

/** Contacts that the server has never seen go there. */
export async function putLocalContacts(pass: Pass, cards: readonly Contact[]): Promise<void> {
  const puttable = cards.filter(({ deleted, uri }) => !deleted && !isIpDomain(uri));
  await putContacts(pass, puttable);
}

/** Never put there, and not deleted here. A room whose name begins with 0 is none. */
export const isNotPut = ({ rules }: Pass, { deletedTimestamp, remote_id, uri }: Contact): boolean =>
  !remote_id && !deletedTimestamp && !(rules.isConferenceUri(uri) && !isRoom(rules, { uri }));
