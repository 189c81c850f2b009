import type { Contact } from '../contacts/contact';
import {
  AUTO_LOCAL_GROUPS,
  capitalizeGroup,
  groupKey,
  isForeignGroup,
  isForeignTag,
  isPurgeTag,
  NON_GROUP_TAGS,
  tagForGroup,
  tagToGroupName,
  type UriRules,
} from '../foundation/uriRules';
import type { ServerGroup } from '../nuvrartc/types';

/** A group as far as its members matter. */
export type Membership = Pick<ServerGroup, 'id' | 'name' | 'attributes'> & {
  readonly contacts: readonly { readonly id: string }[];
};

const plain = (tag: string): string => tag.trim().toLowerCase();

/** Tags that stand for groups, and not for flags of the contact. */
export function groupTags(rules: UriRules, contact: Pick<Contact, 'tags' | 'uri' | 'uris'>): string[] {
  return contact.tags
    .map((tag) => tag.trim())
    .filter(
      (tag) =>
        tag && !NON_GROUP_TAGS.has(tag.toLowerCase()) && !isPurgeTag(tag) && rules.contactQualifiesForTag(contact, tag),
    );
}

export const isRoom = ({ isConferenceAnomaly, isConferenceUri }: UriRules, { uri }: Pick<Contact, 'uri'>): boolean =>
  isConferenceUri(uri) && !isConferenceAnomaly(uri);

/** Keys of the groups that the contact belongs to as far as this phone knows. Rooms need no tag for theirs. */
export function wantedGroups(rules: UriRules, contact: Pick<Contact, 'tags' | 'uri' | 'uris'>): Set<string> {
  const keys = groupTags(rules, contact)
    .filter((tag) => !isForeignTag(tag))
    .map((tag) => tagToGroupName(tag).toLowerCase());
  return new Set(isRoom(rules, contact) ? [...keys, 'conference'] : keys);
}

/** Whether the tag puts somebody into the group. */
const belongsTo = (key: string, groupTag: string) => (tag: string) =>
  plain(tag) === groupTag.toLowerCase() || tagToGroupName(tag.trim()).toLowerCase() === key;

/** Whether a contact belongs to the group, as far as this phone knows. */
export function hasTagOf(
  group: Pick<ServerGroup, 'id' | 'name' | 'attributes'>,
): (card: Pick<Contact, 'tags'>) => boolean {
  const isIn = belongsTo(groupKey(group), tagForGroup(group));
  return ({ tags }) => tags.some(isIn);
}

export const withoutGroup = (tags: readonly string[], key: string): string[] => {
  const isIn = belongsTo(key, tagForGroup({ name: capitalizeGroup(key) }));
  return tags.filter((tag) => !isIn(tag));
};

/** Server ids of those in the Deleted group. They keep their tags: whoever is restored returns to the groups. */
export const deletedPeople = (groups: readonly Membership[]): Set<string> =>
  new Set(groups.find(isForeignGroup)?.contacts.map(({ id }) => id));

export const hasStar = (groups: readonly ServerGroup[], id: string): boolean =>
  groups.some((group) => groupKey(group) === 'favorites' && group.contacts.some((member) => member.id === id));

/** A comma separates tags: such a name would become two of them. */
export const canBeTag = (group: ServerGroup): boolean => !tagForGroup(group).includes(',');

/**
 * Groups whose members other devices may take out. The others follow what happens on each device, and a new call may have
 * come in since somebody left "Missed".
 */
export const followsRemovals = (key: string): boolean =>
  key !== 'conference' && key !== 'missed' && !AUTO_LOCAL_GROUPS.has(key);
