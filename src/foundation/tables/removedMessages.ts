import type { Table } from './table';

/** Messages that are gone, and that some road may still bring. */
export const removedMessages: Table = {
  name: 'removed_messages',
  version: 1,
  columns: {
    account: 'text not null',
    msg_id: 'text not null',
    /** Senders choose ids. In lower case: with whom it was exchanged, or who took it back. */
    person: 'text not null',
    removal: 'text not null',
    /** Milliseconds since 1970. */
    time: 'integer not null',
  },
  key: 'account, msg_id, person, removal',
  steps: {},
};
