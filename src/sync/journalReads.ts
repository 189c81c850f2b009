import type { Contact } from '../contacts/contact';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { canonicalPeerUri } from '../messaging/peerAddresses';
import type { JournalEntry } from '../nuvrartc/types';
import { subjectOf } from './journalOperations';
import type { Replay } from './journalReplay';
import { CONVERSATION_READ } from './journalNotices';

/** Conversations that the user has read on other devices. */
export const journalReads = operations({
  /** By conversation, the latest of these entries that says so. */
  _readsAmong(entries: readonly JournalEntry[]): Map<string, JournalEntry> {
    const reads = entries.filter(
      ({ contentType, sender }) => contentType === CONVERSATION_READ && this._isOwnAddress(sender.uri),
    );
    const latest = new Map(reads.map((entry) => [subjectOf(entry).contact, entry]));
    latest.delete('');
    return latest;
  },

  /** Known before the messages are stored, so that nobody is told once more that they came. */
  _noteReads({ readUntil }: Replay, entries: readonly JournalEntry[]): void {
    for (const [contact, { time }] of this._readsAmong(entries))
      for (const address of this._addressesOf(this.lookupContact(contact) ?? contact))
        readUntil.set(address.toLowerCase(), Math.max(Date.parse(time), readUntil.get(address.toLowerCase()) ?? 0));
  },

  /** Takes what was stored before out of the unread. */
  async _followReads(entries: readonly JournalEntry[]): Promise<void> {
    for (const [contact, read] of this._readsAmong(entries)) {
      // A message that its sender's phone had held back may be dated before, and still be new.
      const later = entries.filter(({ time }) => time > read.time).map(({ id }) => id);
      await this._markRead(contact, read.timestamp, later);
    }
  },

  async _markRead(address: string, until: Date, later: string[]): Promise<void> {
    const { accountId } = this.state;
    const contacts = this.lookupContacts(address);
    const senders = this._addressesOf(contacts[0] ?? address).map(canonicalPeerUri);
    await this.ExecuteQuery(
      `update messages set received = 2
       where account = ? and from_uri in (select value from json_each(?)) and to_uri = ? and direction = 'incoming'
         and received < 2 and unix_timestamp <= ? and msg_id not in (select value from json_each(?))`,
      [accountId, JSON.stringify(senders), canonicalPeerUri(accountId), secondsOf(until), JSON.stringify(later)],
    );
    for (const contact of contacts) if (contact.unread.length > 0) await this._keepUnread(contact, until, later);
  },

  /** Only what is later stays unread. */
  async _keepUnread(contact: Contact, until: Date, later: string[]): Promise<void> {
    const result = await this.ExecuteQuery(
      `select msg_id from messages
       where account = ? and msg_id in (select value from json_each(?)) and unix_timestamp > ?`,
      [this.state.accountId, JSON.stringify(contact.unread), secondsOf(until)],
    );
    const kept = new Set([...later, ...rowsOf(result).map((row) => String(row['msg_id']))]);
    const { lastCallId, lastCallTimestamp } = contact;
    if (lastCallId && lastCallTimestamp && lastCallTimestamp > until) kept.add(lastCallId);
    const unread = contact.unread.filter((id) => kept.has(id));
    if (unread.length === 0) return this.resetUnreadCount(contact.uri);
    if (unread.length === contact.unread.length) return;
    contact.unread = unread;
    await this.saveNuvraContact(contact.uri, contact, 'journal');
  },
});

const secondsOf = (date: Date): number => Math.floor(date.getTime() / 1000);
