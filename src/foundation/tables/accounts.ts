import type { Table } from './table';

/** So that the old table can be read also where it never was. */
const LEGACY_KEYS = 'create table if not exists keys (account, private_key, public_key, last_sync_id)';
const KEY_OWNERS = 'insert or ignore into accounts (account) select account from keys where account is not null';

export const accounts: Table = {
  name: 'accounts',
  version: 23,
  columns: {
    account: 'text',
    /** Protected at rest, as the private key. */
    password: 'text',
    email: 'text',
    /** 1 for the one that signs in by itself; written as a number or a text. */
    active: `text default '0'`,
    // Settings now; nobody reads the next five any more.
    dnd: 'text',
    reject_anonymous: 'text',
    reject_non_contacts: 'text',
    chat_sounds: 'text',
    read_receipts: 'text',
    private_key: 'text',
    public_key: 'text',
    /** The last journal entry taken in, and its date. */
    last_sync_id: 'text',
    last_sync_timestamp: `text not null default ''`,
    server: 'text',
    last_active_timestamp: `text not null default ''`,
    app_state: 'text',
    server_call_history: 'text',
    settings: 'text',
    /** Apart from the settings, which an early write at the start can overwrite. */
    ab_migration: 'text',
    install_date: 'integer',
  },
  key: 'account',
  steps: {
    // Keys once had a table of their own.
    11: [
      LEGACY_KEYS,
      KEY_OWNERS,
      `update accounts set private_key = ifnull(keys.private_key, accounts.private_key),
        public_key = ifnull(keys.public_key, accounts.public_key),
        last_sync_id = ifnull(keys.last_sync_id, accounts.last_sync_id)
        from keys where keys.account = accounts.account`,
    ],
    // The copy above failed on some phones: what the account still lacks comes along before the table goes.
    12: [
      LEGACY_KEYS,
      KEY_OWNERS,
      `update accounts set private_key = keys.private_key, public_key = keys.public_key
        from keys where keys.account = accounts.account and accounts.private_key is null`,
      'drop table keys',
    ],
  },
};
