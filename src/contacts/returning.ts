import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { Contact } from './contact';
import { withChanges, withoutIds } from './contactLists';
import { withoutRights } from './contactTags';

/** By "Restore", pressed on this phone; by a call or a text; or by another device of the user. */
export type Return = 'restored' | 'active' | 'elsewhere';

type Returned = Pick<Contact, 'localProperties' | 'remote_id' | 'tags'>;

const alive = { deleted: false, deletedTimestamp: null, storagePurged: null };

/** The one way out of the Deleted folder and the graveyard. */
export const returning = operations({
  /**
   * With the whole conversation. Only "Restore" gives people what they could do before; whoever comes back otherwise is a
   * stranger, or as another device of the user says by now, and loses the rest in the same moment, or a call might still use it.
   * A block holds. Answers them as they are shown.
   */
  async _bringBack(contacts: readonly Contact[], by: Return): Promise<Contact[]> {
    // The server still says what they could do, and would give it back to them.
    if (by !== 'elsewhere') await this._abExpectChange(...contacts);
    const changes = new Map(contacts.map((contact) => [contact.id, returned(this, contact, by)]));
    try {
      await this.ExecuteQuery(
        `with returned (id, remote, tags, properties) as materialized
            (select value ->> 0, value ->> 1, value ->> 2, value ->> 3 from json_each(?1))
          update contacts set deleted = 0, deleted_timestamp = null, storage_purged = null,
            remote_id = remote, tags = returned.tags, local_properties = returned.properties
          from returned where account = ?2 and contact_id = id`,
        [JSON.stringify([...changes].map(([id, change]) => [id, ...columnsOf(change)])), this.state.accountId],
      );
    } catch (error) {
      timestampedLog('[trash]', contacts.map(({ uri }) => uri).join(), 'not revived on disk:', error);
    }
    // Another device hides the messages of all addresses, so all of them are shown again.
    const addresses = new Set(contacts.flatMap((contact) => this.getAllContactUris(contact)));
    await Promise.all([...addresses].map((address) => this._setMessagesDeletedForUri(address, 0)));
    const hasTombstones = contacts.some(({ deleted }) => deleted);
    for (const contact of contacts) {
      this._auditContactEvent(contact.deleted ? 'REVIVE-FROM-GRAVEYARD' : 'REVIVE', contact, 'revive', `by=${by}`);
      Object.assign(contact, alive, changes.get(contact.id));
    }
    this.setState(({ allContacts, graveyardContacts }) => ({
      allContacts: withChanges(allContacts, new Map([...changes].map(([id, change]) => [id, { ...alive, ...change }]))),
      graveyardContacts: withoutIds(graveyardContacts, ...changes.keys()),
    }));
    this.syncBypassDndToNative(this.state.allContacts);
    if (hasTombstones) {
      await this.refreshGraveyardCount();
      await this.loadNuvraContacts('revive', true);
    }
    return contacts.map((contact) => this.contactIndex.get(contact.id) ?? contact);
  },
});

function returned(root: Nuvra, contact: Contact, by: Return): Returned {
  const copy = root._abFindServerContactByUri(contact);
  // Without that time, only their messages were deleted.
  const keepsRights = by === 'restored' || !contact.deletedTimestamp;
  const stranger = keepsRights ? contact : { ...contact, ...withoutRights(contact) };
  const { localProperties, tags } = copy && by === 'elsewhere' ? root._abWithRightsOf(stranger, copy) : stranger;
  const { serverDeletePending: _, serverDeleted, ...others } = localProperties ?? {};
  // Until the server has heard of it, its Deleted group would bury them again.
  const marks = by === 'elsewhere' ? {} : { serverDeleted, serverRestorePending: true };
  return { localProperties: { ...others, ...marks }, remote_id: copy?.id ?? '', tags };
}

const columnsOf = ({ localProperties, remote_id, tags }: Returned): string[] => [
  remote_id ?? '',
  tags.join(),
  JSON.stringify(localProperties),
];
