import { timestampedLog } from '../foundation/log';
import { capitalizeGroup, groupIsShared, groupKey, groupKind, isPurgeGroup } from '../foundation/uriRules';
import type { ServerGroup } from '../nuvrartc/types';
import { kindForName } from './createGroup';
import { writeGroup } from './groupReplication';
import type { Pass } from './Pass';

const LISTED_MEMBERS = 60;
const MEMBERS_A_LINE = 6;

/** Copies the server's groups into the phone's table, and deletes leftovers of older address books there. */
export async function mirrorGroups(pass: Pass): Promise<void> {
  const { account, book, root } = pass;
  const isBogus = (group: ServerGroup): boolean => isPurgeGroup(group.name) && !groupIsShared(group);
  const rows = book.groups.flatMap((group) => (isBogus(group) ? [] : [[group.id, capitalizeGroup(group.name)]]));
  await Promise.all([
    root.ExecuteQuery('delete from contacts_groups where account = ?', [account]),
    root.ExecuteQuery(
      `insert or replace into contacts_groups (account, group_id, name)
        select ?, value ->> 0, value ->> 1 from json_each(?)`,
      [account, JSON.stringify(rows)],
    ),
  ]);
  for (const { id, name } of book.groups.filter(isBogus)) {
    await pass.next();
    timestampedLog(`[ab] [get] purge: deleting bogus server group "${name}"`);
    await root._abExec(`deleteGroup ${name} (purge)`, (done) => book.deleteGroup(id, done));
  }
}

/** The groups that count: without leftovers, and one for each key. */
export const workingGroups = ({ book }: Pass): ServerGroup[] => {
  const groups = book.groups.filter(({ name }) => !isPurgeGroup(name));
  return [...byKey(groups).values()].map((same) => (same.length > 1 ? foldedGroup(same) : same[0]!));
};

export function logGroups(pass: Pass): void {
  if (!pass.isFirst('groups listed')) return;
  const { account, book, index } = pass;
  const groups = book.groups.filter(({ name }) => !isPurgeGroup(name));
  timestampedLog(`[ab] [kind] server has ${groups.length} group(s) for ${account}:`);
  for (const group of groups) {
    const { contacts, id, name } = group;
    timestampedLog(
      `[ab] [kind]     id=${id || '?'} name="${capitalizeGroup(name)}" kind="${groupKind(group)}" members=${contacts.length}`,
    );
    const members = contacts.slice(0, LISTED_MEMBERS).map((one) => index.addressesOf(one)[0] ?? `<${one.id || '?'}>`);
    for (let at = 0; at < members.length; at += MEMBERS_A_LINE)
      timestampedLog(`[ab] [kind]         ${members.slice(at, at + MEMBERS_A_LINE).join(', ')}`);
    if (contacts.length > LISTED_MEMBERS)
      timestampedLog(`[ab] [kind]         ... and ${contacts.length - LISTED_MEMBERS} more`);
  }
}

/** "Favorites" is the group that every client knows as such, whoever made it. */
export async function stampKinds(pass: Pass): Promise<void> {
  if (!pass.isFirst('kinds stamped')) return;
  for (const group of pass.book.groups) {
    await pass.next();
    const name = capitalizeGroup(group.name);
    const wanted = kindForName(name);
    const kind = groupKind(group);
    if (!group.id || !wanted) continue;
    if (kind) {
      timestampedLog(
        kind === wanted
          ? `[ab] [kind] "${name}" already stamped kind="${kind}"`
          : `[ab] [kind] "${name}" carries kind="${kind}" already, leaving it alone (wanted "${wanted}")`,
      );
      continue;
    }
    timestampedLog(
      `[ab] [kind] stamping "${name}" (id=${group.id}, ${group.contacts.length} member(s)) with kind="${wanted}"`,
    );
    const stamped = { ...group, attributes: { ...group.attributes, kind: wanted } };
    await writeGroup(pass.root, stamped, { note: `stamp kind=${wanted}`, reason: 'group-kind' });
  }
}

/** Groups that are the same become one on the server too. */
export async function foldGroups(pass: Pass): Promise<void> {
  const groups = pass.book.groups.filter(({ id, name }) => id && !isPurgeGroup(name));
  const repeated = [...byKey(groups).values()].filter((same) => same.length > 1);
  if (repeated.length === 0 || !pass.isFirst('groups folded')) return;
  for (const same of repeated) {
    await pass.next();
    await foldGroup(pass, foldedGroup(same), same);
  }
}

async function foldGroup({ book, root }: Pass, kept: ServerGroup, same: readonly ServerGroup[]): Promise<void> {
  const name = capitalizeGroup(kept.name);
  const repeated = same.filter(({ id }) => id !== kept.id);
  timestampedLog(
    `[ab] [get] fold groups "${name}" keep id=${kept.id} merge ${kept.contacts.length} member(s), delete dup ids=[${repeated.map(({ id }) => id).join(', ')}]`,
  );
  const change = { joining: kept.contacts, note: `fold-dup keep ${kept.id}`, reason: 'fold-duplicates' };
  // Until the members are there, they are only in the others.
  if ((await writeGroup(root, kept, change)) !== 'done') return;
  for (const { id } of repeated) {
    if (!book.getGroup(id)) continue;
    const label = `deleteGroup ${name} (fold-dup loser, keep=${kept.id})`;
    await root._abExec(label, (done) => book.deleteGroup(id, done));
  }
}

function byKey(groups: readonly ServerGroup[]): Map<string, ServerGroup[]> {
  const found = new Map<string, ServerGroup[]>();
  for (const group of groups) {
    if (!group.id) continue;
    const key = groupKey(group);
    found.set(key, [...(found.get(key) ?? []), group]);
  }
  return found;
}

/** The one with the smallest id, with the members of all. */
function foldedGroup(same: readonly ServerGroup[]): ServerGroup {
  const kept = same.toSorted((one, other) => (one.id < other.id ? -1 : 1))[0]!;
  const members = new Map(same.flatMap(({ contacts }) => contacts.map((member) => [member.id, member])));
  const kind = groupKind(kept) || same.map(groupKind).find(Boolean);
  const attributes = kind && !groupKind(kept) ? { ...kept.attributes, kind } : kept.attributes;
  return { ...kept, attributes, contacts: [...members.values()] };
}
