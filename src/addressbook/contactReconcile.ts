import type { Contact } from '../contacts/contact';
import type { ContactChange } from '../contacts/changeContact';
import { isSameAddress } from '../contacts/conversationRows';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { isLanAddress, isLocalDomain, localContactUris } from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';
import type { Nuvra } from '../core/Nuvra';
import { switchOwn } from './ownContact';
import { type Meeting, meet, type SharedFacts } from './sharedFacts';
import { isRoom } from './groupTags';
import type { Pass } from './Pass';

/** Whose server contact is gone goes on with the one that has the address now. */
export async function relinkOrphans(pass: Pass): Promise<void> {
  const { book, index, root, rules } = pass;
  const linked = pass.cardsByServerId();
  for (const card of pass.cards) {
    await pass.next();
    if (!card.remote_id || book.getContact(card.remote_id)) continue;
    const heir = localContactUris(card)
      .map((address) => smallestId(index.find(rules.normServerUri(address)).filter((one) => pass.isSame(card, one))))
      .find(Boolean);
    if (!heir) continue;
    const address = rules.normalizeUri(card.uri);
    timestampedLog(`[ab] [get] orphan-relink: ${address} remote_id ${card.remote_id} (gone from server) → ${heir.id}`);
    await root.changeContact(card.id, () => ({ remote_id: heir.id }), 'addressbook-orphan-relink');
    if (linked.has(heir.id)) pass.reload = true; // which makes one of the two
  }
}

/** The same one on every device. */
const smallestId = (contacts: readonly ServerContact[]): ServerContact | undefined =>
  contacts.toSorted((one, other) => (one.id < other.id ? -1 : 1))[0];

/** What other devices have changed is changed here; a name that the server lacks goes there. */
export async function adoptContacts(pass: Pass): Promise<void> {
  const { root } = pass;
  const linked = pass.cardsByServerId();
  const adopted = new Set<string>();
  const found: [Contact, ServerContact][] = [];
  const seen = root._abSeenContacts;
  await seen.open();
  for (const contact of pass.book.contacts) {
    await pass.next();
    if (pass.index.addressesOf(contact).length === 0) continue;
    for (const card of pass.cardsFor(contact, linked)) {
      if (adopted.has(card.id)) continue;
      adopted.add(card.id);
      pass.noteUnderway(card);
      const { change, ownFlags, theirs } = adoption(root, card, contact);
      if (Object.keys(change).length === 0 && !ownFlags) seen.note(card.id, contact.id, theirs);
      if (Object.keys(change).length > 0 || ownFlags || lacksName(pass, card, contact)) found.push([card, contact]);
    }
  }
  await pass.together(found, ([card, contact]) => adoptContact(pass, card, contact));
  await seen.store();
}

/** This phone knows a name, and the server only an address. */
function lacksName(pass: Pass, card: Contact, contact: ServerContact): boolean {
  if (card.remote_id !== contact.id || pass.isUnderway(card) || isGenuineName(pass, contact)) return false;
  return Boolean(card.name) && !pass.rules.isUriEcho(card.name, localContactUris(card));
}

async function adoptContact(pass: Pass, card: Contact, contact: ServerContact): Promise<void> {
  const { root, rules } = pass;
  await bringTogether(root, card, contact);
  const present = root.contactIndex.get(card.id) ?? card;
  if (!lacksName(pass, present, contact)) return;
  timestampedLog(
    `[ab] [get] name-sync → server for ${rules.normalizeUri(present.uri)}: "${present.name}" (server had "${contact.name}")`,
  );
  await root._abExecWhy(
    'name-sync',
    `updateContact ${rules.localToServerUri(present.uri)} (name-sync)`,
    (done) => pass.book.updateContact(root._abServerContactPayload(present, contact.id), done),
    { kind: 'contact', id: contact.id },
  );
}

const isGenuineName = ({ index, rules }: Pass, contact: ServerContact): boolean =>
  !rules.isUriEcho(contact.name, index.addressesOf(contact));

/** The card takes over what others have changed on the server, and keeps what the user has changed here. */
export async function bringTogether(root: Nuvra, card: Contact, contact: ServerContact): Promise<void> {
  const rules = root._abRules;
  const seen = root._abSeenContacts;
  await seen.open();
  const onServer = (): ServerContact => root._serverBook()?.getContact(contact.id) ?? contact;
  let theirs: SharedFacts | null = null;
  let flags: readonly string[] | null = null;
  const take = (present: Contact): ContactChange => {
    const { change, ownFlags, theirs: now } = adoption(root, present, onServer());
    theirs = now;
    flags = ownFlags;
    if (Object.keys(change).length > 0)
      logAdoption(rules.normalizeUri(card.uri), present, { ...present, ...change } as Contact);
    return change;
  };
  if (await root.changeContact(card.id, take, 'addressbook-attr-adopt')) {
    if (flags) await switchOwn(root, flags);
    if (theirs) seen.note(card.id, contact.id, theirs);
  }
}

function adoption(root: Nuvra, card: Contact, contact: ServerContact): Meeting {
  const met = meet(root, card, contact);
  const rules = root._abRules;
  const { name, uri } = card;
  // A number is called by its number, in the one form that everybody understands.
  if (met.change.name === undefined && name.trim() && rules.isPhoneNumber(uri) && rules.nameIsEcho(name, uri)) {
    const canonical = rules.canonicalPstn(uri);
    if (canonical && canonical !== name) met.change.name = canonical;
  }
  return met;
}

function logAdoption(address: string, before: Contact, after: Contact): void {
  const fields = [
    ['name', before.name, after.name],
    ['org', before.organization, after.organization],
    ['email', before.email, after.email],
  ] as const;
  const lines = fields.flatMap(([field, old, now]) => (old === now ? [] : `${field} "${old}"→"${now}"`));
  const added = after.tags.filter((tag) => !before.tags.includes(tag));
  const removed = before.tags.filter((tag) => !after.tags.includes(tag));
  if (added.length > 0) lines.push(`+tags ${JSON.stringify(added)}`);
  if (removed.length > 0) lines.push(`-tags ${JSON.stringify(removed)}`);
  const caregiver = [before, after].map(({ localProperties }) => Boolean(localProperties?.caregiver));
  if (caregiver[0] !== caregiver[1]) lines.push(`caregiver ${caregiver.join('→')}`);
  if (before.uris !== after.uris) lines.push(`uris →[${after.uris.join(', ')}]`);
  if (lines.length === 0)
    return timestampedLog(`[ab] [get] attr-adopt ← server for ${address} | localProperties normalized`);
  timestampedLog(`[ab] [get] attr-adopt ← server for ${address}:`);
  for (const line of lines) timestampedLog(`[ab] [get]     ${line}`);
}

/** Whoever was removed for good here while the server kept them is back. */
export async function reviveTombstones(pass: Pass): Promise<void> {
  const { account, root, rules } = pass;
  try {
    const query = 'select contact_id, uri, remote_id from contacts where account = ? and deleted = 1';
    const rows = rowsOf(await root.ExecuteQuery(query, [account]));
    const linked = pass.cardsByServerId();
    // Whoever was merged into another contact is on the server only as a further address of that one.
    const isThere = (contact: ServerContact | undefined): boolean => Boolean(contact && !linked.has(contact.id));
    const present = rows.filter(
      ({ remote_id, uri }) =>
        isThere(pass.book.getContact(String(remote_id))) ||
        pass.index.find(rules.normServerUri(String(uri))).some(isThere),
    );
    if (present.length === 0) return;
    for (const { uri } of present)
      timestampedLog(
        '[ab] [get] tombstone still on server — SERVER WINS, un-tombstoning',
        rules.normalizeUri(String(uri)),
      );
    await root.ExecuteQuery(
      `update contacts set deleted = 0, deleted_timestamp = null, storage_purged = null
        where account = ? and contact_id in (select value from json_each(?))`,
      [account, JSON.stringify(present.map((row) => row['contact_id']))],
    );
    // Before anybody looks for them: else they would be imported as somebody new.
    await root.loadNuvraContacts('tombstones-revived', true);
    root._abMaybeRun('tombstones revived'); // what has changed on the server meanwhile
    void root.refreshGraveyardCount();
  } catch (error) {
    console.log('[ab] tombstone server-wins error', (error as Error).message);
  }
}

/**
 * Whose conversation was purged, and who is gone from the server too, goes to the graveyard. The table tells: a card that was
 * only just moved to the Deleted folder says so too, and can be restored there.
 */
export async function finalizePurged(pass: Pass): Promise<void> {
  const { account, root, rules } = pass;
  const query =
    'select contact_id from contacts where account = ? and storage_purged is not null and ifnull(deleted, 0) = 0';
  const purged = new Set(rowsOf(await root.ExecuteQuery(query, [account])).map((row) => row['contact_id']));
  for (const card of pass.cards.filter(({ id }) => purged.has(id))) {
    await pass.next();
    if (card.deleted || rules.isConferenceUri(card.uri)) continue;
    const isOnServer = pass.isOnServer(card);
    timestampedLog(
      `[ab] [get] [reconcile] storage-purged contact ${card.uri} remote_id=${card.remote_id || '∅'} onServer=${isOnServer} (serverContacts=${pass.book.contacts.length})`,
    );
    if (isOnServer) continue;
    timestampedLog('[ab] [get] storage-purged contact already gone from server — finalizing tombstone:', card.uri);
    const time = card.storagePurged || new Date().toISOString();
    await root._finalizeContactTombstone({ ...card, storagePurged: time }, 'ab-sync-gone-from-server');
  }
}

/** Whose server contact is gone, with all addresses, was removed on another device. */
export async function buryOrphans(pass: Pass, cards: readonly Contact[]): Promise<void> {
  const { account, root, rules } = pass;
  const orphans: Contact[] = [];
  for (const card of cards) {
    await pass.next();
    if (!card.remote_id || card.deleted || pass.isOnServer(card)) continue;
    const isConference = rules.isConferenceUri(card.uri);
    if (!isConference && (isSameAddress(card.uri, account) || isLocalDomain(card.uri))) continue;
    // The server can't use their addresses, but this phone can.
    if (localContactUris(card).every(isLanAddress)) {
      await root.changeContact(card.id, () => ({ remote_id: '' }), 'addressbook-replicate-id');
      continue;
    }
    timestampedLog(
      isConference
        ? `[ab] [get] orphan conference → tombstone: ${card.uri} remote_id=${card.remote_id} gone from server`
        : `[ab] [get] orphan → graveyard: ${card.uri} remote_id=${card.remote_id} gone from server — clearing id + tombstoning (deleted=1)`,
    );
    orphans.push(card);
  }
  if (orphans.length === 0) return;
  const ids = orphans.map(({ id }) => id);
  await root.ExecuteQuery(
    `update contacts set remote_id = '', deleted = 1, deleted_timestamp = ifnull(deleted_timestamp, ?)
      where account = ? and contact_id in (select value from json_each(?))`,
    [new Date().toISOString(), account, JSON.stringify(ids)],
  );
  root._leaveContactList(...ids);
  for (const card of orphans) root._auditContactEvent('TOMBSTONE', card, 'ab-orphan');
  timestampedLog(`[ab] [get] orphan → graveyard: tombstoned ${orphans.length} orphaned contact(s)`);
  void root.refreshGraveyardCount();
}

/** A room without a name is called by its address. */
export async function nameRooms(pass: Pass, cards: readonly Contact[]): Promise<void> {
  const { root, rules } = pass;
  for (const { id, name, uri } of cards) {
    await pass.next();
    const better = isRoom(rules, { uri }) ? rules.conferenceName(name, uri) : name;
    if (better === name) continue;
    timestampedLog(`[ab] [get] conference-name: "${name}" → "${better}" for ${uri}`);
    await root.changeContact(id, () => ({ name: better }), 'addressbook-conf-name');
  }
}
