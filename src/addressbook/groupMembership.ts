import type { Contact } from '../contacts/contact';
import { canTake } from '../contacts/contactTags';
import type { Nuvra } from '../core/Nuvra';
import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import {
  AUTO_LOCAL_GROUPS,
  capitalizeGroup,
  DYNAMIC_LOCAL_GROUPS,
  groupKey,
  groupKind,
  isDeviceLocalGroup,
  isDeviceLocalName,
  isForeignGroup,
  isForeignTag,
  isPurgeGroup,
  NON_GROUP_TAGS,
  tagForGroup,
  tagToGroupName,
} from '../foundation/uriRules';
import type { ServerGroup } from '../nuvrartc/types';
import { bringTogether } from './bringTogether';
import { createGroup } from './createGroup';
import { workingGroups } from './groupHygiene';
import { writeGroup } from './groupReplication';
import { canBeTag, deletedPeople, groupTags, hasTagOf, isRoom, withoutGroup } from './groupTags';
import type { Pass } from './Pass';

/** Contacts by group, as this phone has them: those that are on the server, and perhaps not in the group there. */
export interface LocalGroups {
  members: Map<string, Contact[]>;
  serverOnly: string[];
  localOnly: string[];
}

const seenGroupsKey = (account: string): string => `ab_seen_groups.${account.toLowerCase()}`;

/**
 * Whom another device has taken out of a group, or whose group it has deleted, loses the tag here. Before anything else looks
 * at the tags, or they would go back into it.
 */
export async function followDepartures(pass: Pass): Promise<void> {
  const { book, isFetched, root } = pass;
  if (!isFetched || book.groups.length === 0) return;
  await pass.next();
  const seen = root._abSeen;
  await seen.open();
  const groups = workingGroups(pass);
  const deleted = deletedPeople(groups);
  const members = new Map(groups.map((group) => [groupKey(group), new Set(group.contacts.map(({ id }) => id))]));
  for (const card of pass.cards) {
    await pass.next();
    const id = card.remote_id;
    if (!id || deleted.has(id) || pass.isUnderway(card)) continue;
    const lost = seen.groupsOf(id).filter((key) => !members.get(key)?.has(id));
    if (lost.length === 0) continue;
    timestampedLog('[ab] [get]', pass.rules.normalizeUri(card.uri), 'left on another device:', lost.join(', '));
    await leaveGroupsHere(root, card, lost);
  }
}

/** The user may put them there again at once. */
export async function leaveGroupsHere(root: Nuvra, card: Contact, keys: readonly string[]): Promise<void> {
  const change = ({ tags, uri }: Contact): Pick<Contact, 'tags'> | null => {
    if (root._abQueue.has(root._abRules.normalizeUri(uri))) return null; // the user was faster
    for (const key of keys) root._abSeen.change(key, [], new Set([card.remote_id ?? '']));
    void root._abSeen.store();
    return { tags: keys.reduce<readonly string[]>(withoutGroup, tags) };
  };
  await root.changeContact(card.id, change, 'addressbook-group-adopt');
  // Nobody was muted while they were blocked, whatever the server said.
  if (keys.includes('blocked') && card.remote_id) await bringTogether(root, card, card.remote_id);
  const present = root.contactIndex.get(card.id);
  // Another maker's client takes away a star, and leaves what goes with it.
  const isNoCaregiver = card.localProperties?.caregiver && !present?.localProperties?.caregiver;
  if (isNoCaregiver && present) void root._abReplicateToServer(present);
}

export async function localGroups(pass: Pass, groups: readonly ServerGroup[]): Promise<LocalGroups> {
  const members = new Map<string, Contact[]>();
  // Another device has just deleted them; they are followed at the end of the run.
  const deleted = deletedPeople(groups);
  // Whoever was there is there still, or was taken out by another device.
  const isNew = (key: string, card: Contact): boolean => !pass.root._abSeen.has(key, card.remote_id ?? '');
  for (const card of await pass.usableCards()) {
    await pass.next();
    const keys = new Set(groupTags(pass.rules, card).map((tag) => tagToGroupName(tag).toLowerCase()));
    if (isRoom(pass.rules, card)) keys.add('conference');
    for (const key of keys) {
      const others = members.get(key) ?? [];
      const isMember = card.remote_id && !card.deletedTimestamp && !deleted.has(card.remote_id);
      if (isMember && isNew(key, card)) others.push(card);
      members.set(key, others);
    }
  }
  const onServer = new Set(groups.map(groupKey));
  return {
    members,
    serverOnly: [...onServer].filter((key) => !members.has(key)),
    localOnly: [...members.keys()].filter((key) => !onServer.has(key)),
  };
}

/** "Calls" follows what happens on each device: an empty one is of no use to anybody. */
export async function deleteStaleGroups(pass: Pass, { serverOnly }: LocalGroups): Promise<void> {
  for (const key of serverOnly.filter((one) => DYNAMIC_LOCAL_GROUPS.has(one))) {
    await pass.next();
    const group = pass.book.groups.find((one) => groupKey(one) === key);
    if (!group?.id) continue;
    const name = capitalizeGroup(group.name);
    const [kind, count] = [groupKind(group), group.contacts.length];
    if (kind)
      timestampedLog(
        `[ab] [heal] KEEP server group "${name}" id=${group.id} kind="${kind}" members=${count} -- cross-client group, not this device to delete`,
      );
    else if (count > 0)
      timestampedLog(
        `[ab] [heal] KEEP server group "${name}" id=${group.id} members=${count} -- not stale, it has members (local tags say otherwise)`,
      );
    else {
      timestampedLog(
        `[ab] [heal] DELETE server group "${name}" id=${group.id} kind="" members=0 -- empty, and no local contact is a member`,
      );
      const label = `deleteGroup ${name} (stale dynamic)`;
      await pass.root._abExec(label, (done) => pass.book.deleteGroup(group.id, done));
    }
  }
}

/** Groups that only this phone has go to the server, and so do members that groups there lack. */
export async function putGroups(pass: Pass, local: LocalGroups): Promise<void> {
  const { book, root } = pass;
  for (const key of local.localOnly) {
    await pass.next('group put aborted');
    const isMine = !isPurgeGroup(key) && !isDeviceLocalName(key) && !isForeignTag(key);
    const members = (local.members.get(key) ?? []).map(({ remote_id }) => ({ id: remote_id! }));
    if (!isMine || members.length === 0 || book.groups.some((group) => groupKey(group) === key)) continue;
    const count = `${members.length} member${members.length === 1 ? '' : 's'}`;
    timestampedLog(`[ab] [get] put local-only group "${capitalizeGroup(key)}" → server (${count})`);
    await createGroup(root, key, members, 'local-only put');
  }
  await putMissingMembers(pass, local);
}

async function putMissingMembers(pass: Pass, { members }: LocalGroups): Promise<void> {
  const incomplete = workingGroups(pass).flatMap((group) => {
    const key = groupKey(group);
    const isOurs = group.id && key !== 'conference' && !isDeviceLocalGroup(key, group) && !isForeignGroup(group);
    const present = new Set(group.contacts.map(({ id }) => id));
    const missing = isOurs ? (members.get(key) ?? []).filter(({ remote_id }) => !present.has(remote_id!)) : [];
    return missing.length > 0 ? [{ group, missing }] : [];
  });
  if (incomplete.length === 0 || !pass.isFirst('group members pushed')) return;
  for (const { group, missing } of incomplete) {
    await pass.next('group put aborted');
    const addresses = missing.map(({ uri }) => pass.rules.normalizeUri(uri));
    timestampedLog(
      `[ab] [get] push ${missing.length} local member(s) → server group "${capitalizeGroup(group.name)}" [${addresses.join(', ')}]`,
    );
    await writeGroup(pass.root, group, {
      joining: missing.map(({ remote_id }) => ({ id: remote_id! })),
      note: 'add local members',
      reason: 'group-members',
    });
  }
}

/** Whoever is in a group on the server gets its tag here. */
export async function adoptGroups(pass: Pass): Promise<void> {
  const linked = pass.cardsByServerId();
  for (const group of workingGroups(pass)) {
    await pass.next('group adopt aborted');
    const tag = tagOfGroup(group);
    if (!tag) continue;
    const entering = await cardsWithout(pass, group, linked);
    const enter = (card: Contact): Promise<boolean> => {
      timestampedLog(`[ab] [get] adopt group "${capitalizeGroup(group.name)}" → ${pass.rules.normalizeUri(card.uri)}`);
      // By now, the user may have taken them out of it.
      const change = (present: Contact): Pick<Contact, 'tags'> | null =>
        pass.isUnderway(present) ? null : { tags: [...present.tags, tag] };
      return pass.root.changeContact(card.id, change, 'addressbook-group-adopt');
    };
    await pass.together(entering, enter, 'group adopt aborted');
  }
}

/** Members of the group on the server that lack its tag here. */
export async function cardsWithout(
  pass: Pass,
  group: ServerGroup,
  linked: ReadonlyMap<string, readonly Contact[]>,
): Promise<Contact[]> {
  const found = new Set<Contact>();
  const isIn = hasTagOf(group);
  const tag = tagForGroup(group);
  const isEntering = (card: Contact): boolean => !isIn(card) && canTake(card.tags, tag) && !pass.isUnderway(card);
  for (const member of group.contacts) {
    await pass.next('group adopt aborted');
    for (const card of pass.cardsFor(member, linked)) if (isEntering(card)) found.add(card);
  }
  return [...found];
}

/** Null for groups whose members are nobody else's business, or whose name is none for a tag. */
export function tagOfGroup(group: ServerGroup): string | null {
  const key = groupKey(group);
  if (key === 'conference' || isDeviceLocalGroup(key, group) || isForeignGroup(group) || !canBeTag(group)) return null;
  const tag = tagForGroup(group);
  if (!NON_GROUP_TAGS.has(tag.trim().toLowerCase())) return tag;
  timestampedLog(
    `[ab] [get] ignoring server group "${capitalizeGroup(group.name)}" — "${tag}" is a per-device flag, not a group`,
  );
  return null;
}

/** A group that was on the server once and is gone was deleted on another device, while this one was away. */
export async function stripDeletedGroups(
  pass: Pass,
  groups: readonly string[],
  localOnly: readonly string[],
): Promise<void> {
  const { account, book, root } = pass;
  const seen = await jsonStore.get<string[]>(seenGroupsKey(account)).catch(() => null);
  if (seen && groups.length === 0)
    return timestampedLog(
      '[ab] [get] empty server group set with local group-tags present — skipping offline group-deletion strip (treating as partial fetch)',
    );
  const isGone = (key: string): boolean =>
    key !== 'conference' && !AUTO_LOCAL_GROUPS.has(key) && !book.groups.some((group) => groupKey(group) === key);
  const deleted = deletedPeople(book.groups);
  const gone = pass.isBookLost ? [] : localOnly.filter((one) => seen?.includes(one) && isGone(one));
  for (const key of gone) {
    for (const card of pass.cards) {
      await pass.next('group strip aborted');
      if (withoutGroup(card.tags, key).length === card.tags.length || pass.isUnderway(card)) continue;
      if (deleted.has(card.remote_id ?? '')) continue;
      timestampedLog(
        `[ab] [get] group "${capitalizeGroup(key)}" gone from server (deleted while offline) — removed tag from ${pass.rules.normalizeUri(card.uri)}`,
      );
      await leaveGroupsHere(root, card, [key]);
    }
  }
  const now = [...new Set([...groups, ...book.groups.map(groupKey)])];
  await jsonStore.set(seenGroupsKey(account), now);
}
