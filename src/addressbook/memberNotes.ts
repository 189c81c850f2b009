import { operations } from '../core/operations';
import type { Nuvra } from '../core/Nuvra';
import { groupKey, isForeignGroup } from '../foundation/uriRules';
import { deletedPeople, followsRemovals, hasTagOf, type Membership } from './groupTags';
import { SeenContacts } from './SeenContacts';
import { SeenMembers } from './SeenMembers';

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

/** Remembers who is in these groups on the server and has their tags here. */
export async function noteMembers(root: Nuvra, groups: readonly Membership[], areAll = false): Promise<void> {
  if (!root.state.accountId) return;
  const seen = root._abSeen;
  await seen.open();
  const followed = groups.filter((group) => followsRemovals(groupKey(group)) && !isForeignGroup(group));
  const deleted = deletedPeople(groups);
  const cards = new Map(root.state.allContacts.map((contact) => [contact.remote_id, contact]));
  let isNews = areAll && seen.keepOnly(new Set(followed.map(groupKey)));
  for (const group of followed) {
    const isIn = hasTagOf(group);
    const isTagged = (id: string): boolean => {
      const card = cards.get(id);
      return Boolean(card && isIn(card));
    };
    const members = group.contacts.flatMap(({ id }) => (deleted.has(id) ? [] : id));
    isNews = seen.note(groupKey(group), members, isTagged) || isNews;
  }
  if (isNews) await seen.store();
}
