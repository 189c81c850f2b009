import type { Contact } from '../contacts/contact';
import { hasTag, without, withTag } from '../contacts/contactTags';
import { timestampedLog } from '../foundation/log';
import {
  capitalizeGroup,
  groupIsShared,
  groupKey,
  isForeignGroup,
  isPurgeGroup,
  isPurgeTag,
  tagToGroupName,
} from '../foundation/uriRules';
import type { ServerGroup } from '../nuvrartc/types';
import { createGroup } from './createGroup';
import { logKeptEmpty, writeGroup } from './groupReplication';
import { cardsWithout, tagOfGroup } from './groupMembership';
import { isRoom, wantedGroups } from './groupTags';
import type { Pass } from './Pass';

/** Tags here and groups on the server become the same. */
export async function migrateGroups(pass: Pass): Promise<void> {
  const before = new Set(pass.book.groups.map(({ id }) => id));
  await tidyServerGroups(pass);
  await takeTags(pass);
  await putTags(pass);
  await tidyTags(pass);
  await deleteEmptyGroups(pass, before);
}

const ABORTED = 'migration aborted';
const next = (pass: Pass): Promise<void> => pass.next(ABORTED);

async function tidyServerGroups(pass: Pass): Promise<void> {
  const { book, root } = pass;
  for (const group of book.groups) {
    await next(pass);
    const { id } = group;
    const name = capitalizeGroup(group.name);
    if (isForeignGroup(group)) continue;
    if (isPurgeGroup(group.name) && !groupIsShared(group)) {
      const change = { kind: 'group', id };
      await root._abExecWhy(
        'migrate',
        `deleteGroup ${id} (${group.name})`,
        (done) => book.deleteGroup(id, done),
        change,
      );
    } else if (name !== group.name) await writeGroup(root, group, { note: `rename ${id}`, reason: 'migrate-groups' });
  }
}

const ownGroups = ({ book }: Pass): ServerGroup[] => book.groups.filter((group) => !isForeignGroup(group));

async function takeTags(pass: Pass): Promise<void> {
  const linked = pass.cardsByServerId();
  for (const group of ownGroups(pass)) {
    const tag = tagOfGroup(group);
    if (!tag) continue;
    const entering = await cardsWithout(pass, group, linked);
    const enter = (card: Contact): Promise<boolean> => {
      timestampedLog(
        `[ab] [migrate] adopt tag "${tag}" → ${pass.rules.normalizeUri(card.uri)} (server group "${group.name}")`,
      );
      return pass.root.changeContact(card.id, ({ tags }) => ({ tags: [...tags, tag] }), 'addressbook-migrate');
    };
    await pass.together(entering, enter, ABORTED);
  }
}

async function putTags(pass: Pass): Promise<void> {
  const wanted = new Map<string, Set<Contact>>();
  for (const card of pass.cards) {
    for (const key of wantedGroups(pass.rules, card)) wanted.set(key, (wanted.get(key) ?? new Set()).add(card));
  }
  for (const [key, cards] of wanted) {
    await next(pass);
    const group = pass.book.groups.findLast((one) => groupKey(one) === key);
    const present = new Set(group?.contacts.map(({ id }) => id));
    const added = [...cards].flatMap(({ deletedTimestamp, remote_id: id }) =>
      id && !deletedTimestamp && !present.has(id) ? [{ id }] : [],
    );
    if (!group) await createGroup(pass.root, tagToGroupName(key), added, `${added.length} members`);
    else if (added.length > 0)
      await writeGroup(pass.root, group, {
        joining: added,
        note: `+${added.length} members`,
        reason: 'migrate-groups',
      });
  }
}

async function tidyTags(pass: Pass): Promise<void> {
  const { root, rules } = pass;
  const tidied = (card: Contact): readonly string[] => {
    let tags: readonly string[] = card.tags.filter((tag) => !isPurgeTag(tag));
    if (hasTag({ tags }, 'chat')) tags = withTag(without(tags, 'chat'), 'messages');
    if (isRoom(rules, card) && !hasTag({ tags }, 'conference')) tags = withTag(tags, 'conference');
    return tags;
  };
  for (const card of pass.cards) {
    await next(pass);
    if (tidied(card).join() === card.tags.join()) continue;
    await root.changeContact(card.id, (present) => ({ tags: tidied(present) }), 'addressbook-migrate');
  }
}

/** One that was made just now is filled later. */
async function deleteEmptyGroups(pass: Pass, before: ReadonlySet<string>): Promise<void> {
  const { book, root } = pass;
  for (const group of ownGroups(pass)) {
    await next(pass);
    if (group.contacts.length > 0 || !before.has(group.id)) continue;
    if (groupIsShared(group)) {
      logKeptEmpty(group, 'created empty and filled later');
      continue;
    }
    const change = { kind: 'group', id: group.id };
    await root._abExecWhy(
      'migrate',
      `deleteGroup ${group.name} (empty)`,
      (done) => book.deleteGroup(group.id, done),
      change,
    );
  }
}
