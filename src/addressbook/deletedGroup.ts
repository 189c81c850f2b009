import { operations } from '../core/operations';
import type { Contact, LocalProperties } from '../contacts/contact';

type Flag = 'serverDeletePending' | 'serverRestorePending' | 'serverDeleted';

/** The Deleted folder's other half, on the server. */
export const deletedGroup = operations({
  /** What is still to be told to the server. Rejects when it can't be stored. */
  async _abSetLocalFlag(contact: Contact, flag: Flag, on: boolean): Promise<void> {
    const { [flag]: _, ...others } = contact.localProperties ?? {};
    const localProperties: LocalProperties = on ? { ...others, [flag]: true } : others;
    const listed = this.state.allContacts.find(({ id }) => id === contact.id);
    for (const record of [contact, listed]) if (record) record.localProperties = localProperties;
    await this.ExecuteQuery('update contacts set local_properties = ? where account = ? and contact_id = ?', [
      JSON.stringify(localProperties),
      this.state.accountId,
      contact.id,
    ]);
  },
});
