import type { Contact, LocalProperties } from '../contacts/contact';
import { withChanges } from '../contacts/contactLists';
import { isSameAddress } from '../contacts/conversationRows';
import { isDeletedContact } from '../contacts/deletionMarks';
import { operations } from '../core/operations';
import type { Nuvra } from '../core/Nuvra';
import { timestampedLog } from '../foundation/log';
import {
  AUTO_LOCAL_GROUPS,
  capitalizeGroup,
  groupKey,
  groupNameToTag,
  isForeignGroup,
  isLanAddress,
  isPurgeGroup,
  localContactUris,
} from '../foundation/uriRules';
import type { AddressBookEvents, ServerContact, ServerGroup } from '../nuvrartc/types';
import { leaveGroupsHere } from './groupMembership';
import { writeGroup } from './groupReplication';
import { deletedPeople, wantedGroups, withoutGroup } from './groupTags';

type Flag = 'serverDeletePending' | 'serverRestorePending' | 'serverDeleted';

const DELETED_ID = '_deleted';
const TRY_AGAIN_MS = 15_000;

/** The Deleted folder's other half, on the server: a group that all devices of the account follow. */
export const deletedGroup = operations({
  /** What is still to be told to the server. The given record may not be the one in the list any more: it gets it too. */
  async _abSetLocalFlag(contact: Contact, flag: Flag, on: boolean): Promise<void> {
    const flagged = ({ localProperties }: Contact): { localProperties: LocalProperties } => {
      const { [flag]: _, ...others } = localProperties ?? {};
      return { localProperties: on ? { ...others, [flag]: true } : others };
    };
    Object.assign(contact, flagged(contact));
    await this.changeContact(contact.id, flagged, 'deletedGroup');
  },

  /** Moves those marked as deleted into the group. False when something is left to be done. */
  async _abPushDeletes(contacts: Contact[], reason: string): Promise<boolean> {
    const pending = contacts.filter(({ id, localProperties }) => id && localProperties?.serverDeletePending);
    if (!this._serverBook()) return false;
    return pending.length === 0 || (await pushDeletes(this, pending, reason)) || tryLater(this);
  },

  async _abLeaveDeleted(contacts: Contact[], reason: string): Promise<boolean> {
    for (const contact of contacts.filter(({ id }) => id)) {
      await this._abSetLocalFlag(contact, 'serverDeletePending', false);
      await this._abSetLocalFlag(contact, 'serverRestorePending', true);
    }
    try {
      return await this._abPushRestores(contacts, reason);
    } catch (error) {
      timestampedLog(`[trash] restore not written to the server (${reason}):`, (error as Error).message);
      return false;
    }
  },

  /** Takes those who were restored out of the group. False when something is left to be done. */
  async _abPushRestores(contacts: Contact[], reason: string): Promise<boolean> {
    const pending = contacts.filter(({ id, localProperties }) => id && localProperties?.serverRestorePending);
    if (!this._serverBook()) return false;
    return pending.length === 0 || (await pushRestores(this, pending, reason)) || tryLater(this);
  },

  /** Another device has removed something for good. */
  async _abApplyServerDelete({ data, type }: AddressBookEvents['dataDeleted'][0]): Promise<void> {
    try {
      if (type === 'contact') await followDeletedContact(this, data.id);
      else await followDeletedGroup(this, data);
    } catch (error) {
      console.log('[ab] [delete] _abApplyServerDelete error', (error as Error).message);
    }
  },
});

/** The next run sends what is pending. Without a connection, none comes before that is back. */
function tryLater(root: Nuvra): false {
  root._session.after(TRY_AGAIN_MS, () => root._abMaybeRun('deletions pending'));
  return false;
}

const isDeletedGroup = (group: ServerGroup): boolean => isForeignGroup(group);
const addressesOf = (root: Nuvra, contacts: readonly Contact[]): string =>
  contacts.map(({ uri }) => root._abRules.normalizeUri(uri)).join(', ');
const logPending = (root: Nuvra, what: string, reason: string, contacts: readonly Contact[]): false => {
  timestampedLog(`[trash] ${what} (${reason}) for ${addressesOf(root, contacts)}; kept pending`);
  return false;
};

async function pushDeletes(root: Nuvra, contacts: readonly Contact[], reason: string): Promise<boolean> {
  if (!(await root._abEnsureFreshGroups(`writing Deleted (${reason})`))) {
    timestampedLog(
      `[trash] Deleted on the server not written (${reason}): the addressbook could not be fetched first; kept pending`,
    );
    return false;
  }
  const moved = new Map<string, Contact>();
  for (const contact of contacts) {
    const copy = contact.deletedTimestamp ? root._abFindServerContactByUri(contact) : null;
    if (copy) {
      moved.set(copy.id, contact);
      continue;
    }
    await root._abSetLocalFlag(contact, 'serverDeletePending', false);
    if (!contact.deletedTimestamp) continue;
    await root._abSetLocalFlag(contact, 'serverDeleted', true); // back when another device adds them
    timestampedLog('[trash]', addressesOf(root, [contact]), 'is not on the server: deleted here only');
  }
  if (moved.size === 0) return true;
  const people = [...moved.values()];
  if (!(await enterDeleted(root, [...moved.keys()])))
    return logPending(root, 'Deleted on the server not written', reason, people);
  const left = await leaveOtherGroups(root, moved);
  for (const [id, contact] of moved) {
    // Else whoever is restored elsewhere would look as if the server had only just got to know them.
    if (!contact.remote_id) await root.changeContact(contact.id, () => ({ remote_id: id }), 'addressbook-replicate-id');
    await root._abSetLocalFlag(contact, 'serverDeletePending', false);
    await root._abSetLocalFlag(contact, 'serverDeleted', true);
    root._auditContactEvent('SERVER-DELETED-GROUP', contact, reason);
  }
  const out = left.length > 0 ? ` (out of ${left.join(', ')})` : '';
  timestampedLog(`[trash] moved to Deleted on the server (${reason}): ${addressesOf(root, people)}${out}`);
  return true;
}

async function enterDeleted(root: Nuvra, ids: readonly string[]): Promise<boolean> {
  const book = root._serverBook()!;
  const group = book.groups.find(isDeletedGroup);
  const present = new Set(group?.contacts.map(({ id }) => id));
  const added = ids.filter((id) => !present.has(id)).map((id) => ({ id }));
  if (added.length === 0) return true;
  if (group)
    return (await writeGroup(root, group, { joining: added, note: `+${added.length}`, reason: 'delete' })) === 'done';
  const made = { id: DELETED_ID, name: 'Deleted', attributes: {}, contacts: added };
  const change = { kind: 'group', id: DELETED_ID };
  return root._abExecWhy('delete', 'addGroup Deleted (_deleted)', (done) => book.addGroup(made, done), change);
}

async function leaveOtherGroups(root: Nuvra, moved: ReadonlyMap<string, Contact>): Promise<string[]> {
  const left: string[] = [];
  for (const group of root._serverBook()!.groups) {
    const leaving = group.contacts.filter(({ id }) => moved.has(id));
    // A block holds also where nobody has known them before.
    const isKept = isDeletedGroup(group) || isPurgeGroup(group.name) || groupKey(group) === 'blocked';
    if (leaving.length === 0 || !group.id || isKept) continue;
    await writeGroup(root, group, { leaving, note: `-${leaving.length}, deleted`, reason: 'delete' });
    left.push(capitalizeGroup(group.name));
  }
  return left;
}

async function pushRestores(root: Nuvra, contacts: readonly Contact[], reason: string): Promise<boolean> {
  if (!(await root._abEnsureFreshGroups(`leaving Deleted (${reason})`))) {
    timestampedLog(
      `[trash] restore not written to the server (${reason}): the addressbook could not be fetched first; kept pending`,
    );
    return false;
  }
  const restored: Contact[] = [];
  for (const contact of contacts) {
    if (contact.deletedTimestamp || contact.deleted) await root._abSetLocalFlag(contact, 'serverRestorePending', false);
    else restored.push(contact);
  }
  // What they may do now comes first: other devices bring them back as soon as they have left.
  for (const contact of restored)
    if (root._abQueue.has(root._abRules.normalizeUri(contact.uri))) await root._abReplicateToServer(contact);
  const copies = new Map(restored.map((contact) => [contact, root._abFindServerContactByUri(contact)?.id]));
  const ids = new Set(copies.values());
  const group = root._serverBook()!.groups.find(isDeletedGroup);
  const leaving = group?.contacts.filter(({ id }) => ids.has(id)) ?? [];
  if (group && leaving.length > 0) {
    const change = { leaving, note: `-${leaving.length}, restored`, reason: 'restore' };
    if ((await writeGroup(root, group, change)) !== 'done')
      return logPending(root, 'restore not written to the server', reason, restored);
  }
  for (const contact of restored) {
    await root._abSetLocalFlag(contact, 'serverRestorePending', false);
    await root._abSetLocalFlag(contact, 'serverDeleted', false);
  }
  const named = restored.map(
    (contact) => `${addressesOf(root, [contact])}${copies.get(contact) ? '' : ' (was not in it)'}`,
  );
  if (named.length > 0) timestampedLog(`[trash] out of Deleted on the server (${reason}): ${named.join(', ')}`);
  for (const contact of restored) await root.replicateGroup(contact);
  return true;
}

/** Sends what the user has done here, and does here with everybody else what other devices have done. */
export async function applyDeletedGroup(root: Nuvra): Promise<void> {
  const { accountId, allContacts } = root.state;
  const book = root._serverBook();
  if (!book || !accountId || book.groups.length === 0) return;
  const candidates = allContacts.filter(
    ({ deleted, id, uri }) => id && uri && !deleted && !isSameAddress(uri, accountId),
  );
  await root._abPushDeletes(candidates, 'pending');
  await root._abPushRestores(candidates, 'pending');

  const members = deletedPeople(book.groups);
  const entering: Contact[] = [];
  const leaving: Contact[] = [];
  const unheard: Contact[] = [];
  for (const { id } of candidates) {
    const contact = root.contactIndex.get(id);
    // What the user has done here is still on its way.
    if (!contact || contact.localProperties?.serverDeletePending || contact.localProperties?.serverRestorePending)
      continue;
    const isMarked = Boolean(contact.localProperties?.serverDeleted);
    // Nobody looks for the server's copy of whoever was never there and is not.
    const copy = members.size > 0 || isMarked ? root._abFindServerContactByUri(contact) : null;
    if (copy && members.has(copy.id) && !isMarked) entering.push(contact);
    if (!copy || members.has(copy.id) || !isMarked || !isTheirs(root, contact, copy)) continue;
    // Deleted before the server knew them: another device has only found the old texts, and the user has added nobody.
    const isUnheard = !contact.remote_id && copy.attributes['stranger'] === true;
    (isUnheard ? unheard : leaving).push(contact);
  }
  for (const contact of unheard) await root._abSetLocalFlag(contact, 'serverDeletePending', true);
  await root._abPushDeletes(unheard, 'pending');
  if (entering.length > 0 || leaving.length > 0) await followDeleted(root, entering, leaving);
}

/** Not of somebody else who has only got their address too. */
const isTheirs = (root: Nuvra, { remote_id, uri }: Contact, copy: ServerContact): boolean =>
  remote_id === copy.id || root._abIndexOfServer().addressesOf(copy)[0] === root._abRules.normServerUri(uri);

async function followDeleted(root: Nuvra, entering: readonly Contact[], leaving: readonly Contact[]): Promise<void> {
  const time = new Date().toISOString();
  const changes = new Map<string, Partial<Contact>>();
  const returning: Contact[] = [];
  for (const contact of entering) {
    try {
      await root._abSetLocalFlag(contact, 'serverDeleted', true);
      if (contact.deletedTimestamp) continue;
      await hideContact(root, contact, time, entering);
      changes.set(contact.id, { deletedTimestamp: time });
    } catch (error) {
      timestampedLog('[trash] following Deleted on the server failed for', contact.uri, (error as Error).message);
    }
  }
  for (const contact of leaving) {
    try {
      await root._abSetLocalFlag(contact, 'serverDeleted', false);
      if (isDeletedContact(contact)) returning.push(contact);
    } catch (error) {
      timestampedLog('[trash] following a restore on the server failed for', contact.uri, (error as Error).message);
    }
  }
  if (returning.length > 0) await root._bringBack(returning, 'elsewhere');
  timestampedLog(
    `[trash] Deleted on the server: ${entering.length} entered, ${leaving.length} left, ${changes.size + returning.length} moved here`,
  );
  if (changes.size + returning.length > 0) await showMoves(root, changes);
  // Perhaps the device that has restored them doesn't know their groups.
  for (const { id } of leaving) {
    const contact = root.contactIndex.get(id);
    if (contact) await root.replicateGroup(contact, { only: [...wantedGroups(root._abRules, contact)] });
  }
}

async function showMoves(root: Nuvra, changes: ReadonlyMap<string, Partial<Contact>>): Promise<void> {
  root.setState(({ allContacts, selectedContact }) => ({
    allContacts: withChanges(allContacts, changes),
    selectedContact: selectedContact && changes.get(selectedContact.id)?.deletedTimestamp ? null : selectedContact,
  }));
  root.syncBypassDndToNative(root.state.allContacts);
  const { selectedContact } = root.state;
  if (selectedContact) await root.getMessages(selectedContact, { origin: 'deleted-group' }).catch(() => undefined);
}

async function hideContact(root: Nuvra, contact: Contact, time: string, entering: readonly Contact[]): Promise<void> {
  await root.ExecuteQuery('update contacts set deleted_timestamp = ? where account = ? and contact_id = ?', [
    time,
    root.state.accountId,
    contact.id,
  ]);
  const going = new Set(entering.map(({ id }) => id));
  const isShared = (address: string): boolean =>
    isSameAddress(address, root.state.accountId) ||
    root._holdersOf(address).some((other) => !going.has(other.id) && !isDeletedContact(other));
  const hidden = root.getAllContactUris(contact).filter((address) => !isShared(address));
  await Promise.all(hidden.map((address) => root._setMessagesDeletedForUri(address, 1)));
  timestampedLog(
    `[trash] ${contact.uri} is in Deleted on the server: moved to the Deleted folder, conversations hidden: ${hidden.join(', ') || 'none'}`,
  );
  root._auditContactEvent('SOFT-DELETE', contact, 'server-deleted-group');
}

async function followDeletedContact(root: Nuvra, serverId: string): Promise<void> {
  const { accountId, allContacts } = root.state;
  const cards = allContacts.filter(({ remote_id }) => remote_id === serverId);
  if (cards.length === 0)
    console.log(`[ab] [delete] [contact] server id=${serverId} — no local row with that remote_id`);
  for (const card of cards) {
    if (card.deleted) continue;
    if (isSameAddress(card.uri, accountId)) {
      timestampedLog(
        `[ab] [delete] [contact] ignoring server delete for OWN account ${card.uri} — self is never trashed`,
      );
      continue;
    }
    if (await goOn(root, card)) continue;
    // The user has changed them here, and would lose that.
    if (root._abQueue.has(root._abRules.normalizeUri(card.uri))) await addAnew(root, card);
    else await moveToTrash(root, card);
  }
}

async function addAnew(root: Nuvra, card: Contact): Promise<void> {
  timestampedLog('[ab] [delete] [contact]', card.uri, 'was changed here meanwhile, and stays');
  await root.changeContact(card.id, () => ({ remote_id: '' }), 'addressbook-replicate-id');
  await root._abReplicateToServer(card);
}

/** Whoever was merged into another contact lives on there, and so does whoever only this network reaches here. */
async function goOn(root: Nuvra, card: Contact): Promise<boolean> {
  const [heir] = root._abIndexOfServer().find(root._abRules.normServerUri(card.uri));
  const isLocal = localContactUris(card).every(isLanAddress);
  if (!heir && !isLocal) return false;
  await root.changeContact(card.id, () => ({ remote_id: heir?.id ?? '' }), 'addressbook-foldlink');
  if (heir) await root.loadNuvraContacts('server-fold', true);
  return true;
}

async function moveToTrash(root: Nuvra, card: Contact): Promise<void> {
  const { accountId } = root.state;
  const time = card.deletedTimestamp || new Date().toISOString();
  await root
    .ExecuteQuery(
      'update contacts set deleted_timestamp = ifnull(deleted_timestamp, ?) where account = ? and contact_id = ?',
      [time, accountId, card.id],
    )
    .catch((error: Error) => console.log('[ab] [delete] mark deleted_timestamp failed', error.message));
  root.setState(({ allContacts, selectedContact }) => ({
    allContacts: withChanges(allContacts, new Map([[card.id, { deletedTimestamp: time }]])),
    selectedContact: selectedContact?.id === card.id ? null : selectedContact,
  }));
  root.updateBypassDndInNativeMap(card.uri, []);
  const deleted = { ...card, deletedTimestamp: time };
  if (card.storagePurged) await root._finalizeContactTombstone(deleted, 'xcap-server-delete');
  else
    await Promise.all(root._addressesOfNobodyElse(card).map((address) => root._setMessagesDeletedForUri(address, 1)));
}

async function followDeletedGroup(root: Nuvra, { id, name }: { id: string; name: string }): Promise<void> {
  const groupName = capitalizeGroup(name);
  const [key, tag] = [groupKey({ id, name }), groupNameToTag(groupName)];
  const isOwned =
    tag && key !== 'conference' && !AUTO_LOCAL_GROUPS.has(key) && !AUTO_LOCAL_GROUPS.has(tag.toLowerCase());
  if (!isOwned)
    return console.log(`[ab] [get] group "${groupName}" deleted on server — not a server-owned tag, ignored`);
  const twin = root._serverBook()?.groups.find((group) => group.id !== id && groupKey(group) === key);
  if (twin)
    return timestampedLog(
      `[ab] [get] group "${groupName}" lives on as id=${twin.id} (a fold, not a removal), tags left alone`,
    );
  const [queue, session] = [root._abQueue, root._session];
  await queue.open();
  if (!session.lasts) return;
  const deleted = deletedPeople(root._serverBook()?.groups ?? []);
  for (const card of root.state.allContacts) {
    if (withoutGroup(card.tags, key).length === card.tags.length || deleted.has(card.remote_id ?? '')) continue;
    if (queue.has(root._abRules.normalizeUri(card.uri))) continue; // the user may just have put them there
    await leaveGroupsHere(root, card, [key]);
    timestampedLog(
      `[ab] [get] group "${groupName}" deleted on server — removed tag from ${root._abRules.normalizeUri(card.uri)}`,
    );
  }
}
