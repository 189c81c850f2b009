import { creation, type Table } from './table';

/** What a contact had when it got an id of its own. */
const CARRIED = [
  'account, contact_id, uri, uris, name, organization, tags, photo, email, participants, public_key, timestamp',
  'direction, last_message, last_message_id, unread_messages, last_call_media, last_call_duration, last_call_id',
  'properties, local_properties, conference',
].join(', ');

/** An account is part of the key; a contact that lacks one is kept all the same. */
const giveKeys = (table: string): string =>
  `update ${table} set account = ifnull(account, ''), contact_id = ifnull(contact_id, lower(hex(randomblob(16))))`;

const shape = {
  columns: {
    account: 'text not null',
    contact_id: 'text not null',
    /** Its id in the server's address book. */
    remote_id: `text not null default ''`,
    uri: 'text',
    uris: 'text',
    name: 'text',
    organization: 'text',
    tags: 'text',
    photo: 'blob',
    email: 'text',
    participants: 'text',
    public_key: 'text',
    /** Whole seconds, as the time of the last call. */
    timestamp: 'integer',
    direction: 'text',
    last_message: 'text',
    last_message_id: 'text',
    unread_messages: 'text',
    last_call_media: 'text',
    last_call_duration: 'integer default 0',
    last_call_id: 'text',
    last_call_timestamp: 'integer',
    properties: 'text',
    /** This phone's own settings for the contact. */
    local_properties: 'text',
    remote_properties: 'text',
    conference: 'integer default 0',
    /** 1 for a tombstone: no list shows the address, and no synchronisation brings it back. */
    deleted: 'integer default 0',
    /** ISO text, while the contact is in the Deleted folder. */
    deleted_timestamp: 'text',
    storage_purged: 'text',
  },
  key: 'account, contact_id',
  indexes: {
    // A save looks for its address among all contacts.
    idx_contacts_uri: '(account, uri collate nocase)',
    // Whoever has more than one address is looked up by each.
    idx_contacts_other_uris: '(account, uris) where uris <> uri',
    // Few are, and keys make the other rows long to read.
    idx_contacts_deleted: '(account) where deleted = 1 or deleted_timestamp is not null or storage_purged is not null',
  },
};

export const contacts: Table = {
  name: 'contacts',
  version: 16,
  ...shape,
  steps: {
    // From the address as key to an id of its own.
    10: [
      giveKeys('contacts'),
      'drop table if exists contacts_ng',
      creation('contacts_ng', shape),
      `insert into contacts_ng (${CARRIED}) select ${CARRIED} from contacts`,
      'drop table contacts',
      'alter table contacts_ng rename to contacts',
    ],
    // Earlier versions set the old table aside, also when the copy had failed: then all contacts are still there.
    11: [
      `create table if not exists contacts_v9 as select ${CARRIED} from contacts where false`,
      giveKeys('contacts_v9'),
      `insert into contacts (${CARRIED}) select ${CARRIED} from contacts_v9
      where not exists (select 1 from contacts join contacts_v9 using (account, contact_id))`,
      'drop table contacts_v9',
    ],
  },
};
