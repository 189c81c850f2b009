import { operations } from '../core/operations';
import type { Nuvra } from '../core/Nuvra';
import { capitalizeGroup, groupKey, isForeignGroup } from '../foundation/uriRules';
import { deletedPeople, followsRemovals, hasTagOf, type Membership } from './groupTags';
import { SeenContacts } from './SeenContacts';
import { SeenMembers } from './SeenMembers';

type Members = readonly { readonly id: string }[];

export interface OwnWrite {
  joining?: Members;
  leaving?: Members;
}

export const memberNotes = operations({
  /** The signed-in account's. */
  get _abSeen(): SeenMembers {
    const { accountId } = this.state;
    if (!accountId) return new SeenMembers(''); // for whoever has not noticed yet that the user has signed out
    if (this._abMadeSeenMembers?.account !== accountId) this._abMadeSeenMembers = new SeenMembers(accountId);
    return this._abMadeSeenMembers!;
  },

  get _abSeenContacts(): SeenContacts {
    const { accountId } = this.state;
    if (!accountId) return new SeenContacts(this, '');
    if (this._abMadeSeenContacts?.account !== accountId) this._abMadeSeenContacts = new SeenContacts(this, accountId);
    return this._abMadeSeenContacts!;
  },
});

/**
 * Remembers who is in which group on the server and has its tag here. Whoever has left there is forgotten once the tag has gone
 * here as well, but for the Deleted folder, where people keep their tags.
 */
export async function noteMembers(root: Nuvra, groups: readonly Membership[]): Promise<void> {
  if (!root.state.accountId) return;
  const seen = root._abSeen;
  await seen.open();
  const deleted = deletedPeople(groups);
  const cards = new Map(root.state.allContacts.map((contact) => [contact.remote_id, contact]));
  const followed = new Map(groups.flatMap((group) => (isFollowed(group) ? [[groupKey(group), group]] : [])));
  let isNews = false;
  for (const key of new Set([...followed.keys(), ...seen.keys()])) {
    const group = followed.get(key) ?? { id: '', name: capitalizeGroup(key), attributes: {}, contacts: [] };
    const isIn = hasTagOf(group);
    const isTagged = (id: string): boolean => isIn(cards.get(id) ?? { tags: [] });
    const before = seen.membersOf(key);
    const members = new Set(group.contacts.map(({ id }) => id));
    const stillSeen = [...members].filter((id) => before.has(id) || isTagged(id));
    const leaving = [...before].filter((id) => !members.has(id) && !deleted.has(id) && isTagged(id));
    isNews = seen.note(key, new Set([...stillSeen, ...leaving])) || isNews;
  }
  if (isNews) await seen.store();
}

/** After an own write. Whoever else has come or gone meanwhile is found by the next run. */
export async function noteOwnWrite(root: Nuvra, group: Membership, change: OwnWrite): Promise<void> {
  if (!isFollowed(group) || !root.state.accountId) return;
  const seen = root._abSeen;
  await seen.open();
  const { joining = [], leaving = [] } = change;
  const tagged = new Set(root.state.allContacts.filter(hasTagOf(group)).map(({ remote_id }) => remote_id));
  const joined = joining.map(({ id }) => id).filter((id) => tagged.has(id));
  seen.change(groupKey(group), joined, new Set(leaving.map(({ id }) => id)));
  await seen.store();
}

const isFollowed = (group: Membership): boolean => followsRemovals(groupKey(group)) && !isForeignGroup(group);
