import type { Contact } from '../contacts/contact';
import { isSameAddress } from '../contacts/conversationRows';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { isLanAddress, isLocalDomain, localContactUris } from '../foundation/uriRules';
import type { Nuvra } from '../core/Nuvra';
import type { ServerContact } from '../nuvrartc/types';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import { bringTogether, meet } from './bringTogether';
import { findMatches, isName } from './contactIdentity';
import { isRoom } from './groupTags';
import { AccountChanged, type Pass } from './Pass';

/** Whose server contact is gone goes on with the one that has the address now. */
export async function relinkOrphans(pass: Pass): Promise<void> {
  const { book, index, root, rules } = pass;
  const linked = pass.cardsByServerId();
  for (const card of pass.cards) {
    await pass.next();
    if (!card.remote_id || book.getContact(card.remote_id)) continue;
    // Who has a card of their own only becomes one with this one if they have taken over its main address.
    const isHeir = (contact: ServerContact): boolean =>
      !linked.has(contact.id) || index.addressesOf(contact).includes(rules.normServerUri(card.uri));
    const heir = findMatches(rules, index, card).find(isHeir);
    if (!heir) continue;
    const address = rules.normalizeUri(card.uri);
    timestampedLog(`[ab] [get] orphan-relink: ${address} remote_id ${card.remote_id} (gone from server) → ${heir.id}`);
    await root.changeContact(card.id, () => ({ remote_id: heir.id }), 'addressbook-orphan-relink');
    if (linked.has(heir.id)) pass.reload = true; // which makes one of the two
  }
}

/** What other devices have changed is changed here; a name that the server lacks goes there. */
export async function adoptContacts(pass: Pass): Promise<void> {
  const { account, book, index, root } = pass;
  const seen = root._abSeenContacts;
  const linked = pass.cardsByServerId();
  const adopted = new Set<string>();
  const found: [Contact, ServerContact][] = [];
  for (const { id } of book.contacts) {
    await pass.next();
    const contact = book.getContactOnServer(id);
    if (!contact || index.addressesOf(contact).length === 0) continue;
    if ((linked.get(id)?.length ?? 0) > 1) {
      pass.reload = true; // which makes one of them, and must find each with its own addresses
      root._abMaybeRun('made one');
      continue;
    }
    for (const card of pass.cardsFor(contact, linked)) {
      if (adopted.has(card.id)) continue;
      adopted.add(card.id);
      pass.noteUnderway(card);
      if (seen.areAlike(card, contact)) continue;
      const { change, switches, theirs } = meet(root, card, contact);
      const isNews = Object.keys(change).length > 0 || switches.length > 0;
      if (!isNews) seen.note(card.id, id, theirs);
      if (isNews || lacksName(pass, card, contact)) found.push([card, contact]);
      else if (!isSameAddress(card.uri, account)) seen.noteAlike(card, contact); // whose settings may change too
    }
  }
  await seen.store();
  await pass.together(found, ([card, contact]) => adoptContact(pass, card, contact));
}

/** This phone knows a name, and the server only an address. */
function lacksName(pass: Pass, card: Contact, contact: ServerContact): boolean {
  if (card.remote_id !== contact.id || pass.isUnderway(card) || isGenuineName(pass, contact)) return false;
  return Boolean(card.name) && !pass.rules.isUriEcho(card.name, localContactUris(card));
}

async function adoptContact(pass: Pass, card: Contact, contact: ServerContact): Promise<void> {
  const { book, root, rules } = pass;
  await bringTogether(root, card, contact.id);
  const present = root.contactIndex.get(card.id) ?? card;
  if (!lacksName(pass, present, contact)) return;
  await pass.next();
  timestampedLog(
    `[ab] [get] name-sync → server for ${rules.normalizeUri(present.uri)}: "${present.name}" (server had "${contact.name}")`,
  );
  await root._abExecWhy(
    'name-sync',
    `updateContact ${rules.localToServerUri(present.uri)} (name-sync)`,
    (done) => book.updateContact(root._abServerContactPayload(present, contact.id), done),
    { kind: 'contact', id: contact.id },
  );
}

const isGenuineName = ({ index, rules }: Pass, contact: ServerContact): boolean =>
  isName(rules, contact.name, index.addressesOf(contact), contact.attributes['named']);

/** Whoever was removed for good here while the server kept them is back, but for those who were merged into somebody. */
export async function reviveTombstones(pass: Pass): Promise<void> {
  const { account, book, index, root, rules } = pass;
  try {
    const query = 'select contact_id, uri, remote_id from contacts where account = ? and deleted = 1';
    const rows = rowsOf(await root.ExecuteQuery(query, [account]));
    const linked = pass.cardsByServerId();
    const isFree = (contact: ServerContact | undefined): contact is ServerContact =>
      Boolean(contact && !linked.has(contact.id));
    const present: Row[] = [];
    for (const row of rows) {
      await pass.next();
      const own = book.getContact(String(row['remote_id']));
      const address = rules.normServerUri(String(row['uri']));
      const isAtAddress = index.find(address).some((one) => isFree(one) && index.addressesOf(one)[0] === address);
      if (isFree(own) && isMerged(pass, own)) await deleteMerged(root, String(row['contact_id']));
      else if (isFree(own) || isAtAddress) present.push(row);
    }
    if (present.length === 0) return;
    for (const { uri } of present)
      timestampedLog(
        '[ab] [get] tombstone still on server — SERVER WINS, un-tombstoning',
        rules.normalizeUri(String(uri)),
      );
    // Before anybody looks for them: else they would be imported as somebody new.
    const ids = JSON.stringify(present.map((row) => row['contact_id']));
    await root._bringBack(
      await root._tombstones('and contact_id in (select value from json_each(?))', [ids]),
      'elsewhere',
    );
    for (const row of present) void writeLastEdits(pass, String(row['contact_id']));
    root._abMaybeRun('tombstones revived'); // what has changed on the server meanwhile
  } catch (error) {
    if (error instanceof AccountChanged) throw error;
    console.log('[ab] tombstone server-wins error', (error as Error).message);
  }
}

/** What was changed before the deletion has never gone there. Of somebody who was added again since, the new card tells. */
async function writeLastEdits({ book, root }: Pass, id: string): Promise<void> {
  const card = root.contactIndex.get(id);
  if (!card?.remote_id || !book.getContact(card.remote_id)) return;
  if (root._abSeenContacts.of(id, card.remote_id)) await root._abReplicateToServer(card);
}

/** One card has all their addresses: they became one here, while the server could not be told. */
function isMerged({ index, root, rules }: Pass, contact: ServerContact): boolean {
  const [main = '', ...others] = index.addressesOf(contact);
  const hasOthers = (card: Contact): boolean => {
    const addresses = localContactUris(card).map(rules.normServerUri);
    return others.every((address) => addresses.includes(address));
  };
  return root._holdersOf(main).some(hasOthers);
}

async function deleteMerged(root: Nuvra, id: string): Promise<void> {
  const [contact] = await root._tombstones('and contact_id = ?', [id]);
  if (contact) await root._deleteServerCopy(contact);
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

/** Kept from the moment on in which the server's book was found lost, until everybody is on their way to the new one. */
export const lostBook = (account: string): string => `ab_book_lost.${account}`;

/** Whose server contact is gone, with all addresses, was removed on another device. */
export async function buryOrphans(pass: Pass, cards: readonly Contact[]): Promise<void> {
  const { account, root, rules } = pass;
  const orphans: Contact[] = [];
  for (const card of cards) {
    await pass.next();
    // Whom the user has changed here is added anew.
    if (!card.remote_id || card.deleted || pass.isUnderway(card) || pass.isOnServer(card)) continue;
    const isConference = rules.isConferenceUri(card.uri);
    const isKept = !isConference && (isSameAddress(card.uri, account) || isLocalDomain(card.uri));
    if (isKept && !pass.isBookLost) continue;
    // The server can't use their addresses, but this phone can.
    if (pass.isBookLost || localContactUris(card).every(isLanAddress)) {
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
  if (pass.book.contacts.length === 0) return; // lost while this was looked through
  if (pass.isBookLost) {
    await phone.keyValue.remove(lostBook(account));
    root._abMaybeRun('book lost'); // which puts them there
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
