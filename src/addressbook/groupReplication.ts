import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { timestampedLog } from '../foundation/log';
import {
  capitalizeGroup,
  groupIsShared,
  groupKey,
  groupKind,
  isForeignGroup,
  isPurgeGroup,
} from '../foundation/uriRules';
import type { ServerGroup } from '../nuvrartc/types';
import { createGroup } from './createGroup';
import { followsRemovals, wantedGroups } from './groupTags';
import { noteOwnWrite, type OwnWrite } from './memberNotes';
import type { WriteOutcome } from './serverWrites';

interface Change extends OwnWrite {
  /** "+1", for the log. */
  note: string;
  reason?: string | null;
}

/**
 * Writes a group with other members, and remembers who is in it now. Whoever else has joined or left since the caller has
 * looked at the group stays as they are.
 */
export async function writeGroup(root: Nuvra, group: ServerGroup, change: Change): Promise<WriteOutcome> {
  const book = root._serverBook();
  if (!book) return 'failed';
  const { attributes, id } = group;
  const name = capitalizeGroup(group.name);
  const gone = new Set(change.leaving?.map((member) => member.id));
  const present = (book.getGroup(id) ?? group).contacts.filter((member) => !gone.has(member.id));
  const members = new Map([...present, ...(change.joining ?? [])].map((member) => [member.id, { id: member.id }]));
  const contacts = [...members.values()].filter((member) => member.id);
  const outcome = await root._abWrite(
    change.reason ?? null,
    `updateGroup ${name} (${change.note})`,
    (done) => book.updateGroup({ id, name, attributes, contacts }, done),
    { kind: 'group', id },
  );
  if (outcome === 'done') await noteOwnWrite(root, group, change);
  return outcome;
}

/** Puts many into their groups at once: each group is written once. */
export async function joinTogether(root: Nuvra, contacts: readonly Contact[]): Promise<WriteOutcome> {
  const members = new Map<string, Set<string>>();
  for (const contact of contacts) {
    if (!contact.remote_id) continue;
    for (const key of wantedGroups(root._abRules, contact))
      members.set(key, (members.get(key) ?? new Set()).add(contact.remote_id));
  }
  for (const [key, ids] of members) {
    const outcome = await join(root, key, [...ids]);
    if (outcome !== 'done') return outcome;
  }
  return 'done';
}

/** Brings the contact's groups on the server in line with its tags. `only` limits the work to these groups. */
export async function replicateMemberships(
  root: Nuvra,
  contact: Contact,
  only: readonly string[] | null,
): Promise<WriteOutcome> {
  const { remote_id: id } = contact;
  if (!root._serverBook() || !id || contact.deletedTimestamp) return 'done';
  const address = root._abRules.normalizeUri(contact.uri);
  const session = root._session;
  const isFresh = await root._abEnsureFreshGroups(`the group update of ${address}`);
  if (!session.lasts) return 'failed'; // the book is another account's by now
  if (!isFresh) {
    timestampedLog(`[ab] [group] groups of ${address} not written: the addressbook could not be fetched first`);
    return 'failed';
  }
  await root._abSeen.open();
  if (!session.lasts) return 'failed';
  const limits = only && new Set(only.map((key) => key.toLowerCase()));
  const isMeant = (key: string): boolean => !limits || limits.has(key);
  const wanted = wantedGroups(root._abRules, contact);
  // Another device has taken them out; the next run takes the tag away.
  const hasLeft = (key: string): boolean => root._abSeen.has(key, id) && !isOnServer(root, key, id);
  const joined = await joinGroups(
    root,
    id,
    [...wanted].filter((key) => isMeant(key) && !hasLeft(key)),
  );
  return joined === 'done' ? leaveGroups(root, id, (key) => isMeant(key) && !wanted.has(key)) : joined;
}

const isOnServer = (root: Nuvra, key: string, id: string): boolean => {
  const book = root._serverBook()!;
  return book.groups.some((group) => groupKey(group) === key && book.isMember(group.id, id));
};

/** The first outcome that isn't "done" ends the work: it is done again later. */
async function joinGroups(root: Nuvra, id: string, keys: readonly string[]): Promise<WriteOutcome> {
  for (const key of keys) {
    const outcome = await join(root, key, [id]);
    if (outcome !== 'done') return outcome;
  }
  return 'done';
}

async function join(root: Nuvra, key: string, ids: readonly string[]): Promise<WriteOutcome> {
  const book = root._serverBook()!;
  const group = book.groups.findLast((one) => groupKey(one) === key);
  const added = ids.filter((id) => !group || !book.isMember(group.id, id)).map((id) => ({ id }));
  if (!group) return createGroup(root, key, added, 'replicate');
  if (added.length === 0) return 'done';
  return writeGroup(root, group, { joining: added, note: `+${added.length}` });
}

async function leaveGroups(root: Nuvra, id: string, isUnwanted: (key: string) => boolean): Promise<WriteOutcome> {
  const book = root._serverBook()!;
  for (const listed of book.groups) {
    const group = book.getGroup(listed.id); // others may have left it meanwhile
    if (!group || !book.isMember(group.id, id)) continue;
    const key = groupKey(group);
    if (!isUnwanted(key) || isForeignGroup(group) || isPurgeGroup(group.name)) continue;
    // Another device may have put the contact there a moment ago.
    if (followsRemovals(key) && !root._abSeen.has(key, id)) continue;
    const outcome = await leaveGroup(root, group, id);
    if (outcome !== 'done') return outcome;
  }
  return 'done';
}

async function leaveGroup(root: Nuvra, group: ServerGroup, id: string): Promise<WriteOutcome> {
  const isLast = group.contacts.every((member) => member.id === id);
  if (isLast && !groupIsShared(group)) {
    const change = { kind: 'group', id: group.id };
    const label = `deleteGroup ${group.name} (emptied)`;
    return root._abWrite(null, label, (done) => root._serverBook()!.deleteGroup(group.id, done), change);
  }
  if (isLast) logKeptEmpty(group, 'emptying it here is not a reason to delete it');
  return writeGroup(root, group, { leaving: [{ id }], note: '-1' });
}

export function logKeptEmpty(group: ServerGroup, why: string): void {
  timestampedLog(
    `[ab] [heal] KEEP empty server group "${capitalizeGroup(group.name)}" id=${group.id} kind="${groupKind(group)}" -- cross-client group, ${why}`,
  );
}
