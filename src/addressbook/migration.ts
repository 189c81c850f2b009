import type { Contact } from '../contacts/contact';
import { IMPORT_TIMESTAMP } from '../contacts/importTimestamp';
import { isSameAddress } from '../contacts/conversationRows';
import { isDeletedContact } from '../contacts/deletionMarks';
import type { Nuvra } from '../core/Nuvra';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { isIpDomain, isLanAddress, localContactUris } from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';
import { meet, noteTaken } from './bringTogether';
import { cardFor, latestMessageTimes } from './contactImport';
import { attributeText, finalDisplayName } from './contactIdentity';
import { foldDuplicates } from './duplicateFold';
import { deletedPeople } from './groupTags';
import { migrateGroups } from './migrateGroups';
import { previewContactMigration, previewGroupMigration } from './migrationPreview';
import { MIGRATION_VERSION } from './migrationVersion';
import { applySelfContactFromServer, ownLocalContact, ownServerContact, writeSelfMigrationMarker } from './ownContact';
import { AccountChanged, Pass } from './Pass';
import { beginSetup, endSetup, noteStep } from './setupMode';

const ABORTED = 'migration aborted';

const versionIn = (text: string): number => Number.parseInt(text, 10) || 0;

/**
 * The first time that this phone meets the account's address book, both are brought together. Once it has ended well, it never
 * runs again; until then, the next run of the address book repeats it, and finds what is done already.
 */
export async function migrateOnce(root: Nuvra, source: string, isStale: () => boolean): Promise<void> {
  const { accountId: account } = root.state;
  const book = root._serverBook();
  if (!book || !account || root._abMigratedAccounts.has(account)) return;
  const stored = await storedVersion(root, account);
  const onServer = versionOnServer(root);
  if (isStale()) return;
  if (stored < MIGRATION_VERSION && onServer < MIGRATION_VERSION) {
    const pass = new Pass(root, book, account, true, isStale);
    if (stored === 0) await beginSetup(root);
    try {
      if (!(await migrate(pass, source))) return;
    } finally {
      root._abCtx = '';
      await endSetup(root, 'migration finished');
    }
  } else if (stored < MIGRATION_VERSION) {
    root._abMigratedMark = { acc: account, v: String(onServer) };
    await storeVersion(root, account, onServer).catch(() =>
      timestampedLog('[ab] [migrate] adopt-marker persist failed'),
    );
    timestampedLog(
      `[ab] [migrate] self MigratedVersion=${onServer} on server — already migrated by another client; skipping (stamped column)`,
    );
  } else {
    root._abMigratedMark = { acc: account, v: String(MIGRATION_VERSION) };
    if (onServer < MIGRATION_VERSION) await writeSelfMigrationMarker(root, account);
  }
  root._abMigratedAccounts.add(account);
  root._onContactsReady();
}

function versionOnServer(root: Nuvra): number {
  const own = ownServerContact(root);
  return own ? versionIn(attributeText(own, 'MigratedVersion')) : 0;
}

async function storedVersion(root: Nuvra, account: string): Promise<number> {
  try {
    const [row] = rowsOf(await root.ExecuteQuery('select ab_migration from accounts where account = ?', [account]));
    return versionIn(String(row?.['ab_migration'] ?? ''));
  } catch {
    return 0;
  }
}

async function storeVersion(root: Nuvra, account: string, version: number): Promise<number> {
  const values = [String(version), account];
  const { rowsAffected } = await root.ExecuteQuery('update accounts set ab_migration = ? where account = ?', values);
  return rowsAffected;
}

/** Answers whether all of it was done. */
async function migrate(pass: Pass, source: string): Promise<boolean> {
  const { account, root } = pass;
  const start = Date.now();
  const failed = root._abWrites.failed;
  root._abCtx = '[migrate] ';
  previewContactMigration(root, source);
  previewGroupMigration(root, source);
  timestampedLog(`[ab] [migrate] ===== START account=${account} source=${source} =====`);
  try {
    await migrateContacts(pass);
  } catch (error) {
    if (error instanceof AccountChanged) timestampedLog(error.message);
    else timestampedLog('[ab] [migrate] error', (error as Error).message, (error as Error).stack);
    return false;
  }
  const seconds = ((Date.now() - start) / 1000).toFixed(1);
  const count = root._abWrites.failed - failed;
  if (count === 0) return finishMigration(pass, seconds);
  timestampedLog(
    `[ab] [migrate] ===== INCOMPLETE after ${seconds}s: ${count} op(s) failed (e.g. connection not ready) — will retry on next load =====`,
  );
  return false;
}

async function finishMigration({ account, root }: Pass, seconds: string): Promise<true> {
  root._abMigratedMark = { acc: account, v: String(MIGRATION_VERSION) };
  try {
    const rows = await storeVersion(root, account, MIGRATION_VERSION);
    const readback = await storedVersion(root, account);
    timestampedLog(`[ab] [migrate] persist ab_migration rowsAffected=${rows} readback=${readback || '(no row)'}`);
  } catch {
    timestampedLog('[ab] [migrate] failed to persist ab_migration');
  }
  const isPublished = await writeSelfMigrationMarker(root, account);
  timestampedLog(`[ab] [migrate] self MigratedVersion=${MIGRATION_VERSION} published=${isPublished ? 'ok' : 'failed'}`);
  timestampedLog(
    `[ab] [migrate] ===== DONE (clean) — ab_migration=${MIGRATION_VERSION} for ${account} in ${seconds}s =====`,
  );
  root._abMarkImportFinished(account);
  return true;
}

async function migrateContacts(pass: Pass): Promise<void> {
  const { account, root } = pass;
  await purge(pass);
  await foldDuplicates(pass);
  const matched = await linkOrImport(pass);
  await root.loadNuvraContacts('post-reconcile', true);
  await pass.next(ABORTED);
  if (!ownLocalContact(root)) {
    const own = root.newContact(account, root.state.displayName, { src: 'migration' });
    if (own) await root.saveNuvraContact(account, own, 'addressbook-import');
  }
  const cards = pass.cards.filter(
    (card) => !matched.has(card.id) && !card.remote_id && !isIpDomain(card.uri) && !isDeletedContact(card),
  );
  const put = ([place, card]: [number, Contact]): Promise<boolean> => {
    timestampedLog(`[ab] [migrate] put ${place + 1}/${cards.length} ${pass.rules.normalizeUri(card.uri)}`);
    return root._abPutLocalContactToServer(card);
  };
  await pass.together(cards.entries(), put, ABORTED);
  await applySelfContactFromServer(root);
  await migrateGroups(pass);
  await pass.next(ABORTED);
  await root.loadNuvraContacts('post-migration', true);
}

/** An address that nobody can use goes; whoever has no other goes with it. */
async function purge(pass: Pass): Promise<void> {
  const { book, root, rules } = pass;
  const isBad = (address: string): boolean => isIpDomain(address) || rules.isConferenceAnomaly(address);
  for (const contact of book.contacts) {
    await pass.next(ABORTED);
    const { id } = contact;
    const addresses = pass.index.addressesOf(contact);
    if (!addresses.some(isBad)) continue;
    const change = { kind: 'contact', id };
    if (addresses.every(isBad)) {
      await root._abExecWhy('migrate', `deleteContact ${id} (purge)`, (done) => book.deleteContact(id, done), change);
      continue;
    }
    const uris = contact.uris.filter(({ uri }) => !isBad(rules.normServerUri(uri)));
    const isMain = contact.default_uri && isBad(rules.normServerUri(contact.default_uri.uri));
    const cleaned = { ...contact, uris, default_uri: isMain ? null : contact.default_uri };
    await root._abExecWhy(
      'migrate',
      `updateContact ${id} (purge)`,
      (done) => book.updateContact(cleaned, done),
      change,
    );
  }
}

/** Answers the ids of the cards that belong to somebody on the server. */
async function linkOrImport(pass: Pass): Promise<Set<string>> {
  const { account, book, index, root, rules } = pass;
  const linked = pass.cardsByServerId();
  const latest = await latestMessageTimes(root, account);
  const deleted = deletedPeople(book.groups);
  const matched = new Set<string>();
  const contacts = [...book.contacts];
  const reconcile = async ([place, contact]: [number, ServerContact]): Promise<void> => {
    const address = rules.normServerUri(rules.chosenDefaultUri(contact) ?? '') || index.addressesOf(contact)[0] || '';
    const step = `reconcile ${place + 1}/${contacts.length} ${address || '?'}`;
    timestampedLog('[ab] [migrate]', step);
    noteStep(root, `${step} :: enter`);
    const cards = pass.cardsFor(contact, linked);
    for (const { id } of cards) matched.add(id);
    const [card, other] = cards;
    if (card && !other) await linkCard(pass, card, { contact, address, latest });
    // The next run brings whoever is deleted into the Deleted folder.
    else if (!card && !deleted.has(contact.id)) await importCard(pass, { contact, address, latest });
  };
  await pass.together(contacts.entries(), reconcile, ABORTED);
  await root._abSeenContacts.store();
  return matched;
}

interface Found {
  contact: ServerContact;
  address: string;
  latest: ReadonlyMap<string, number>;
}

async function importCard({ root }: Pass, { address, contact, latest }: Found): Promise<void> {
  const card = address ? cardFor(root, contact, address, []) : null;
  if (!card) return timestampedLog('[ab] [migrate] skip server contact — unusable uri:', address || '?');
  const seconds = latest.get(address);
  card.timestamp = seconds ? new Date(seconds * 1000) : IMPORT_TIMESTAMP;
  await root.saveNuvraContact(card.uri, card, 'addressbook-import'); // there may be one at the address by now
  noteTaken(root, card);
}

async function linkCard(pass: Pass, card: Contact, { address, contact, latest }: Found): Promise<void> {
  const { account, book, index, root, rules } = pass;
  if (pass.isUnderway(card)) return;
  const linkedTo = (present: Contact): Partial<Contact> => {
    const addresses = [...localContactUris(present), ...index.addressesOf(contact)];
    const uri = isSameAddress(present.uri, account) ? present.uri : address || present.uri;
    const others = [...new Set(addresses)].filter((one) => one !== uri);
    const hasMessages = addresses.some((one) => latest.has(one));
    return {
      ...meet(root, present, contact).change,
      remote_id: contact.id,
      name:
        rules.winningDisplayName(present.name, contact.name, addresses) ||
        finalDisplayName(root, present) ||
        present.name,
      uri,
      uris: others,
      timestamp: hasMessages ? present.timestamp : IMPORT_TIMESTAMP,
    };
  };
  const signature = (one: Partial<Contact>): string => {
    const { name, remote_id, timestamp, uri, uris, tags, localProperties } = { ...card, ...one };
    const seconds = Math.floor((timestamp?.getTime() ?? 0) / 1000);
    return JSON.stringify([remote_id, name, uri, uris.toSorted(), tags.toSorted(), localProperties, seconds]);
  };
  const { isAhead } = meet(root, card, contact);
  if (signature(card) !== signature(linkedTo(card))) await root.changeContact(card.id, linkedTo, 'addressbook-migrate');
  const present = root.contactIndex.get(card.id) ?? card;
  noteTaken(root, present);
  if (isAhead) void root._abReplicateToServer(present);
  const isNamed = !rules.isUriEcho(present.name, localContactUris(present));
  if (!isNamed || !rules.isUriEcho(contact.name, index.addressesOf(contact)) || isLanAddress(present.uri)) return;
  await root._abExecWhy(
    'name-sync',
    `updateContact ${rules.localToServerUri(address)} (name-sync)`,
    (done) => book.updateContact(root._abServerContactPayload(present, contact.id), done),
    { kind: 'contact', id: contact.id },
  );
}
