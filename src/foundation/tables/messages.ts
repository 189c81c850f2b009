import { FILE, LOCATION, METADATA } from '../contentTypes';
import type { Table } from './table';

/** Lets queries for bubbles pass by the thousands of positions of a long track. */
export const IS_NO_TRACK_STEP = `(related_action is null or related_action not in ('location_update', 'meeting_update'))`;

/** The other side must still hear that a share or a meeting is over, whatever becomes of the conversation. */
export const IS_NO_OWED_END = `(ifnull(pending, 0) = 0 or ifnull(related_action, '') not in ('location_stop', 'meeting_end'))`;

export const messages: Table = {
  name: 'messages',
  version: 20,
  columns: {
    account: 'text not null',
    msg_id: 'text not null',
    /** JSON text of a date. */
    timestamp: 'text',
    /** The same instant in whole seconds: what rows are ordered by. */
    unix_timestamp: 'integer default 0',
    sender: 'text',
    content: 'blob',
    /** The armoured body, kept once it could be read. */
    content_encrypted: 'blob',
    content_type: 'text',
    metadata: 'text',
    from_uri: 'text',
    to_uri: 'text',
    sent: 'integer',
    sent_timestamp: 'text',
    /** Outgoing: 1 once it was read. Incoming: 0 until its sender heard that it came, 2 when nothing is owed any more. */
    received: 'integer',
    received_timestamp: 'text',
    expire_interval: 'integer',
    /** Whole seconds since 1970; 0 for never. */
    expire: 'integer default 0',
    /** 1 hidden with its conversation, and shown again with it; 2 removed for itself. */
    deleted: 'integer',
    pinned: 'integer',
    pending: 'integer',
    system: 'integer',
    url: 'text',
    related_msg_id: 'text',
    related_action: 'text',
    local_url: 'text',
    image: 'text',
    /** 0 plain, 1 not yet decrypted, 2 decrypted, 3 failed. */
    encrypted: 'integer default 0',
    direction: 'text',
    state: 'text',
    disposition_notification: 'text',
    category: 'text',
    /** Null until the text was looked at. */
    has_link: 'integer',
    call_id: 'text',
    /** Names the export that the row was imported from. */
    origin: 'text',
  },
  key: 'account, msg_id',
  indexes: {
    idx_messages_account_time: '(account, unix_timestamp desc)',
    // The newest page of a chat, and its pages by category.
    idx_messages_contact_ts: '(account, from_uri, to_uri, unix_timestamp)',
    // Also counts the days of a chat by itself, without a look at its messages.
    idx_messages_contact_category_days: '(account, from_uri, to_uri, category, unix_timestamp, deleted)',
    idx_messages_contact_category_link_ts: '(account, from_uri, to_uri, category, has_link, unix_timestamp)',
    idx_messages_bubbles_ts: `(account, from_uri, to_uri, unix_timestamp) where ${IS_NO_TRACK_STEP}`,
    // Few rows among many: without these, looking for them would read every message.
    idx_messages_location: `(account, from_uri, to_uri, unix_timestamp) where content_type = '${LOCATION}'`,
    idx_messages_files: `(account, unix_timestamp) where content_type = '${FILE}'`,
    idx_messages_call: '(account, call_id) where call_id is not null',
    idx_messages_related: '(account, related_msg_id, content_type) where related_msg_id is not null',
    idx_messages_pending: '(account, from_uri) where pending = 1',
    idx_messages_unconfirmed: `(account, from_uri, to_uri) where received < 2 and direction = 'incoming'`,
    idx_messages_receipt_owed: `(account) where received = 0 and direction = 'incoming'`,
    idx_messages_sealed_notes: `(account) where encrypted = 1 and content_type = '${METADATA}'`,
    idx_messages_expire: '(expire) where expire > 0',
  },
  steps: {
    2: ['delete from messages'],
    5: [
      `update messages set account = from_uri where direction = 'outgoing'`,
      `update messages set account = to_uri where direction = 'incoming'`,
    ],
    13: [`delete from messages where content_type = '${METADATA}'`],
  },
};
