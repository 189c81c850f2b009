import type { Contact } from '../contacts/contact';
import { withChanges } from '../contacts/contactLists';
import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { timestampedLog } from '../foundation/log';
import { generateServerId } from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';
import { bringTogether } from './bringTogether';
import { MIGRATION_VERSION } from './migrationVersion';
import { latest } from './writeContact';

/** The account itself, among the contacts on the server. Somebody of the household may list its address too. */
export function ownServerContact(root: Nuvra): ServerContact | null {
  const { accountId } = root.state;
  const book = root._serverBook();
  if (!book || !accountId) return null;
  const index = root._abIndexOfServer();
  const address = accountId.toLowerCase();
  const holders = index.find(address);
  const found = holders.find((contact) => index.addressesOf(contact)[0] === address) ?? holders[0];
  return found ?? book.contacts.find(({ uris }) => uris.some(({ uri }) => isSameAddress(uri, accountId))) ?? null;
}

export const ownLocalContact = (root: Nuvra, account = root.state.accountId): Contact | null =>
  root.state.allContacts.find(({ uri }) => isSameAddress(uri, account)) ?? null;

/** Tells all devices of the account that its contacts have come to the server. */
export async function writeSelfMigrationMarker(root: Nuvra, account: string): Promise<boolean> {
  const [book, own] = [root._serverBook(), ownLocalContact(root, account)];
  if (!book || !own) return false;
  const session = root._session;
  const id = ownServerContact(root)?.id;
  if (id) await bringTogether(root, own, id);
  if (!session.lasts) return false;
  const operation = id ? 'updateContact' : 'addContact';
  const payload = root._abServerContactPayload(latest(root, own), id ?? generateServerId());
  return root._abExecWhy('migration-marker', `${operation} (self MigratedVersion=${MIGRATION_VERSION})`, (done) =>
    book[operation](payload, done),
  );
}

/** What another device has switched is switched here too. */
export async function applySelfContactFromServer(root: Nuvra): Promise<void> {
  const { accountId } = root.state;
  if (!root._serverBook() || !accountId) return;
  try {
    await healOwnContact(root, accountId);
    const [card, server] = [ownLocalContact(root), ownServerContact(root)];
    if (card && server) await bringTogether(root, card, server.id);
  } catch (error) {
    console.log('[ab] [self] applySelfContactFromServer error', (error as Error).message);
  }
}

/** Nobody deletes himself. */
async function healOwnContact(root: Nuvra, account: string): Promise<void> {
  const marked = root.state.allContacts.filter(
    ({ deleted, deletedTimestamp, storagePurged, uri }) =>
      isSameAddress(uri, account) && (deleted || deletedTimestamp || storagePurged),
  );
  if (marked.length === 0) return;
  const alive = { deleted: false, deletedTimestamp: null, storagePurged: null };
  root.setState(({ allContacts }) => ({
    allContacts: withChanges(allContacts, new Map(marked.map(({ id }) => [id, alive]))),
  }));
  try {
    await root.ExecuteQuery(
      `update contacts set deleted = 0, deleted_timestamp = null, storage_purged = null
        where account = ? and lower(uri) = lower(?)`,
      [account, account],
    );
    timestampedLog('[ab] [self] healed stray trash marker on own account', account, '— removed from Deleted folder');
  } catch (error) {
    console.log('[ab] [self] heal trash marker failed', (error as Error).message);
  }
}
