import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { groupIsShared, isPurgeGroup, localContactUris } from '../foundation/uriRules';
import type { AddressBook } from '../nuvrartc/types';
import type { Contact } from './contact';

/** Removing a contact from the server's address book. */
export const serverCopies = operations({
  async _deleteServerCopy(contact: Contact): Promise<'yes' | 'no' | 'failed'> {
    const book = this.state.connection?.addressbook;
    if (!book) return 'no';
    try {
      const id = serverCopyOf(this, contact, book);
      if (!id) return 'no';
      const change = { kind: 'contact', id };
      const done = await this._abExec(`deleteContact ${id}`, (answer) => book.deleteContact(id, answer), change);
      this._avatarExpunge(id, contact.id);
      for (const group of groupsOfNobodyElse(book.groups, id))
        await this._abExec(`deleteGroup ${group.id}`, (answer) => book.deleteGroup(group.id, answer), {
          kind: 'group',
          id: group.id,
        });
      return done ? 'yes' : 'failed';
    } catch (error) {
      timestampedLog('[trash]', contact.uri, 'not deleted on the server:', error);
      return 'failed';
    }
  },
});

/** Null when there is none, or when it belongs to another contact that stays. */
function serverCopyOf(root: Nuvra, contact: Contact, { contacts }: AddressBook): string | null {
  const linked = contacts.some(({ id }) => id === contact.remote_id) ? contact.remote_id : null;
  const id = linked ?? root._abFindServerContactByUri(contact)?.id ?? null;
  const heir =
    id && root.state.allContacts.find((other) => other.id !== contact.id && inherits(other, id, contact.uri));
  if (heir) timestampedLog('[trash]', contact.uri, 'leaves its server copy to', heir.uri);
  return heir ? null : id;
}

/** A contact that took over the address in a merge, and has no server copy of its own, goes on with this one. */
function inherits(contact: Contact, serverId: string, address: string): boolean {
  if (contact.remote_id || contact.deletedTimestamp) return contact.remote_id === serverId;
  return localContactUris(contact).includes(address.toLowerCase());
}

function groupsOfNobodyElse(groups: AddressBook['groups'], member: string): AddressBook['groups'] {
  return groups.filter((group) => {
    const members = (group.contacts ?? []).flatMap(({ id }) => id || []);
    const isAlone = members.length > 0 && members.every((id) => id === member);
    return isAlone && !isPurgeGroup(group.name) && !groupIsShared(group);
  });
}
