import type { Contact } from '../contacts/contact';
import { operations } from '../core/operations';
import { chunkArray } from '../foundation/chunkArray';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { rowDate } from '../messaging/messageRows';
import type { Receipt } from '../messaging/receiptRules';
import type { Outcome } from '../messaging/storeIncoming';
import type { JournalMessage } from './journalMessages';
import type { Replay } from './journalReplay';
import { deletedConversations, deletedMessages } from './removalNotes';

/** A message as it becomes part of a conversation here, whoever wrote it. */
export interface News {
  id: string;
  /** The other side. */
  peer: string;
  /** When the server got it. */
  time: string;
  timestamp: Date;
  isOwn: boolean;
  /** On no device of the user. */
  isUnread: boolean;
  /** False for what is said about other messages. */
  isMessage: boolean;
  /** Brings a deleted contact back. */
  revives: boolean;
  /** For a sender who wants to hear that it came. */
  receipt: Receipt | null;
  contacts(): Contact[];
  /** What it changes in a contact, when nothing newer has. */
  changes(contact: Contact): Partial<Contact>;
  store(): Promise<Outcome>;
  follow(): void;
}

/** The user's hand on the screen comes between. */
const TOLD_AT_ONCE = 50;

const newestOf = (news: readonly News[]): News =>
  news.reduce((one, next) => (next.timestamp < one.timestamp ? one : next));

/** Stores what a stretch of the journal brings, all of it in few steps. */
export const journalNews = operations({
  async _takeJournalMessages(replay: Replay, messages: JournalMessage[]): Promise<void> {
    if (messages.length === 0 || !this._isSignedIn(replay.account)) return;
    const found = messages.map((message) => this._newsIn(replay, message)).filter((one) => one !== null);
    const news = await this._withoutDeleted(replay.account, found);
    if (!this._isSignedIn(replay.account)) return;
    // Contacts first: if the app ends between the two, the page comes again, and what is unread is counted once.
    await this._tellContacts(replay, news);
    const kept = await this._withoutDeleted(replay.account, news); // the user may have deleted some just now
    if (!this._isSignedIn(replay.account)) return;
    const outcomes = await Promise.all(kept.map((one) => one.store()));
    if (outcomes.includes('failed')) await this._checkDatabase(replay.account);
    const stored = kept.filter((_, index) => outcomes[index] === 'stored');
    for (const one of stored) {
      const isHeard = one.isMessage && !one.isOwn;
      replay.news.set(one.peer, isHeard || replay.news.get(one.peer) === true);
      one.follow();
    }
    void this._tellSenders(
      replay.account,
      stored.map(({ receipt }) => receipt).filter((receipt) => receipt !== null),
    );
  },

  /** What the user has deleted on this phone, alone or with its whole conversation, does not come back. */
  async _withoutDeleted(account: string, news: News[]): Promise<News[]> {
    const messages = await deletedMessages.load(account);
    const conversations = await deletedConversations.load(account);
    return news.filter(
      ({ id, peer, time }) => !messages.has(id) && Date.parse(time) > this._removedUntil(conversations, peer),
    );
  },

  /** Notes it for all of them at once: one by one, that would keep the database longer than the messages themselves. */
  async _tellSenders(account: string, receipts: Receipt[]): Promise<void> {
    const told: string[] = [];
    const tell = async (receipt: Receipt): Promise<void> => {
      if (await this.sendDispositionNotification(receipt, 'delivered')) told.push(receipt.id);
    };
    for (const some of chunkArray(receipts, TOLD_AT_ONCE)) await Promise.all(some.map(tell));
    if (told.length === 0) return;
    try {
      await this.ExecuteQuery(
        `update messages set received = iif(disposition_notification like '%display%', 1, 2)
         where account = ? and msg_id in (select value from json_each(?)) and direction = 'incoming' and received = 0`,
        [account, JSON.stringify(told)],
      );
    } catch (error) {
      timestampedLog('[journal] receipts were not noted:', (error as Error).message);
    }
  },

  /** Fails when nothing can be stored: the page must stay then. A row that alone is refused would only be refused again. */
  async _checkDatabase(account: string): Promise<void> {
    await this.ExecuteQuery('update accounts set last_sync_id = last_sync_id where account = ?', [account]);
  },

  async _tellContacts({ account, overtaken, stored }: Replay, news: News[]): Promise<void> {
    const byPeer = new Map<string, News[]>();
    for (const one of news) {
      if (!one.isMessage || stored.has(one.id)) continue;
      const others = byPeer.get(one.peer);
      if (others) others.push(one);
      else byPeer.set(one.peer, [one]);
    }
    for (const [peer, messages] of byPeer) if (messages.some(({ isOwn }) => !isOwn)) this._forgetPushedMessage(peer);
    await Promise.all([...byPeer].map(([peer, messages]) => this._welcomeBack(peer, messages)));
    if (!this._isSignedIn(account)) return;
    const told = [...byPeer.values()].flatMap((messages) =>
      messages[0]!.contacts().map((contact) => ({ contact, messages })),
    );
    const lastSeen = await this._datesOf(told.map(({ contact }) => contact.lastMessageId));
    if (!this._isSignedIn(account)) return;
    for (const { contact, messages } of told) {
      const known = lastSeen.get(contact.lastMessageId ?? '') ?? new Date(0);
      if (messages.some(({ timestamp }) => timestamp < known)) overtaken.add(contact);
      addNews(contact, messages, known);
    }
    const contacts = [...new Set(told.map(({ contact }) => contact))];
    await Promise.all(contacts.map((contact) => this._saveFromJournal(account, contact)));
  },

  /** Who was deleted and has written since is back, as if the message had come live. */
  async _welcomeBack(peer: string, messages: News[]): Promise<void> {
    const written = messages.filter(({ revives }) => revives);
    if (written.length === 0) return;
    const time = newestOf(written).timestamp.getTime();
    await this._reviveDeletedContactForActivity(peer, time, 'message (journal)', { skipTombstone: true });
  },

  async _datesOf(ids: (string | null | undefined)[]): Promise<Map<string, Date>> {
    const result = await this.ExecuteQuery(
      `select msg_id, timestamp, unix_timestamp from messages
       where account = ? and msg_id in (select value from json_each(?))`,
      [this.state.accountId, JSON.stringify(ids.filter(Boolean))],
    );
    return new Map(rowsOf(result).map((row) => [String(row['msg_id']), rowDate(row)]));
  },

  /** A picture that has come live shows the text before it, and that may have been missed. */
  async _renewOvertakenPreviews({ account, overtaken }: Replay): Promise<void> {
    for (const contact of overtaken) {
      const { lastMessageId } = contact;
      const { lastMessage } = await this._lastTextMessageFor(contact);
      if (!this._isSignedIn(account)) return;
      // Unless another message has come meanwhile.
      if (lastMessage && contact.lastMessageId === lastMessageId) contact.lastMessage = lastMessage;
      await this._saveFromJournal(account, contact);
    }
  },

  async _saveFromJournal(account: string, contact: Contact): Promise<void> {
    if ((await this._journalContactUnchanged(contact)) || !this._isSignedIn(account)) return;
    await this.saveNuvraContact(contact.uri, contact, 'journal');
  },
});

/** A message may be older than what has come live, or than a call. `known` is the time of the last one so far. */
function addNews(contact: Contact, messages: News[], known: Date): void {
  const newest = newestOf(messages);
  const { direction, lastCallDuration, lastMessageId, timestamp } = newest.changes(contact);
  const isLastMessage = newest.timestamp >= known;
  if (isLastMessage) Object.assign(contact, { lastMessage: previewSince(known, contact, messages), lastMessageId });
  if (isLastMessage && newest.timestamp >= contact.timestamp)
    Object.assign(contact, { direction, lastCallDuration, timestamp: timestamp ?? contact.timestamp });
  const unread = messages.filter(({ isUnread }) => isUnread).map(({ id }) => id);
  contact.unread = [...new Set([...contact.unread, ...unread])];
  // Not every message says who has sent it, and the user may have answered since.
  for (const { changes, isOwn } of messages) {
    const { name, tags } = isOwn ? {} : changes(contact);
    Object.assign(contact, { name: name || contact.name, tags: tags ?? contact.tags });
    if (name) break;
  }
}

/** A file has no preview, nor has what is still sealed: the text before it goes on standing in the list. */
function previewSince(known: Date, contact: Contact, messages: News[]): string | null | undefined {
  const newestFirst = messages
    .filter(({ timestamp }) => timestamp >= known)
    .toReversed()
    .sort((one, other) => other.timestamp.getTime() - one.timestamp.getTime());
  for (const message of newestFirst) {
    const { lastMessage } = message.changes(contact);
    if (lastMessage) return lastMessage;
  }
  return contact.lastMessage;
}
