import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { CONVERSATION_READ } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { rowTimes } from '../messaging/messageRows';
import { canonicalPeerUri } from '../messaging/peerAddresses';
import type { JournalEntry } from '../nuvrartc/types';
import { subjectOf } from './journalOperations';
import type { Replay } from './journalReplay';

interface Reading {
  until: Date;
  /** Ids of what came before it and after it, whatever their dates say: not all phones know the time. */
  earlier: string[];
  later: string[];
}

/** Of a message. What comes within the same second may be later than the reading. */
const WRITTEN = `(unix_timestamp, ifnull(timestamp, ''))`;

/** Calls are stored with the second in which they came. */
const WHOLE_SECOND_MS = 1000;

/** Conversations that the user has read on other devices. */
export const journalReads = operations({
  /** Known before the messages are stored, so that nobody is told once more that they came. */
  _noteReads({ readUntil }: Replay, entries: readonly JournalEntry[]): void {
    for (const [contact, { time }] of readsAmong(this, entries))
      for (const address of this._addressesOf(contact))
        readUntil.set(address.toLowerCase(), Math.max(Date.parse(time), readUntil.get(address.toLowerCase()) ?? 0));
  },

  /** Read on another device just now: whatever a sync has fetched and not yet stored is older. */
  _noteReadMeanwhile(address: string): void {
    if (!this._journalSync?.isAnswered) return;
    for (const one of this._addressesOf(address))
      this._journalSync.readUntil.set(one.toLowerCase(), Number.POSITIVE_INFINITY);
  },

  /** Takes what was stored before out of the unread. */
  async _followReads({ account }: Replay, entries: readonly JournalEntry[]): Promise<void> {
    for (const [contact, read] of readsAmong(this, entries)) {
      if (!this._isSignedIn(account)) return;
      const idsOf = (some: JournalEntry[]): string[] => some.map(({ id }) => id);
      const earlier = idsOf(entries.filter(({ time }) => time <= read.time));
      const later = idsOf(entries.filter(({ time }) => time > read.time));
      await this._markRead(account, contact, { until: read.timestamp, earlier, later });
    }
  },

  async _markRead(account: string, address: string, reading: Reading): Promise<void> {
    const { earlier, later, until } = reading;
    const contacts = this.lookupContacts(address);
    const senders = this._addressesOf(address).map(canonicalPeerUri);
    await this.ExecuteQuery(
      `update messages set received = 2
       where account = ? and from_uri in (select value from json_each(?)) and to_uri = ? and direction = 'incoming'
         and received < 2 and (${WRITTEN} <= (?, ?) or msg_id in (select value from json_each(?)))
         and msg_id not in (select value from json_each(?))`,
      [
        account,
        JSON.stringify(senders),
        canonicalPeerUri(account),
        ...instant(until),
        JSON.stringify(earlier),
        JSON.stringify(later),
      ],
    );
    const unread = contacts.filter((contact) => contact.unread.length > 0);
    for (const contact of unread) await keepUnread(this, account, contact, reading);
  },
});

/** By conversation, the latest of these entries that says so. */
function readsAmong(root: Nuvra, entries: readonly JournalEntry[]): Map<string, JournalEntry> {
  const reads = entries.filter(
    ({ contentType, sender }) => contentType === CONVERSATION_READ && root._isOwnAddress(sender.uri),
  );
  const latest = new Map(reads.map((entry) => [subjectOf(entry).contact, entry]));
  latest.delete('');
  return latest;
}

function instant(date: Date): [seconds: number, text: string] {
  const { timestamp, unix_timestamp } = rowTimes(date);
  return [unix_timestamp, timestamp];
}

/** Only what is later stays unread. What is no message is a call. */
async function keepUnread(
  root: Nuvra,
  account: string,
  contact: Contact,
  { earlier, later, until }: Reading,
): Promise<void> {
  const result = await root.ExecuteQuery(
    `select msg_id, ${WRITTEN} > (?, ?) as is_later from messages
     where account = ? and msg_id in (select value from json_each(?))`,
    [...instant(until), account, JSON.stringify(contact.unread)],
  );
  if (!root._isSignedIn(account)) return;
  const messages = new Map(rowsOf(result).map((row) => [String(row['msg_id']), row['is_later'] === 1]));
  const { lastCallTimestamp } = contact;
  const isCallLater = lastCallTimestamp !== null && Number(until) - Number(lastCallTimestamp) < WHOLE_SECOND_MS;
  const isLater = (id: string): boolean =>
    later.includes(id) || (!earlier.includes(id) && (messages.get(id) ?? isCallLater));
  const unread = contact.unread.filter(isLater);
  if (unread.length === 0) return void (await root.resetUnreadCount(contact.uri));
  if (unread.length === contact.unread.length) return;
  contact.unread = unread;
  await root.saveNuvraContact(contact.uri, contact, 'journal');
}
