import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { chunkArray } from '../foundation/chunkArray';
import { timestampedLog } from '../foundation/log';
import type { Receipt } from '../messaging/receiptRules';
import { idThere } from '../messaging/takenIds';
import type { Outcome } from '../messaging/storeIncoming';
import type { JournalMessage } from './journalMessages';
import type { Replay } from './journalReplay';
import { deletedConversations } from './removalNotes';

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
  /** False for what is said about other messages, and for what nobody has written. */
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

/** Stores what a stretch of the journal brings, all of it in few steps. */
export const journalNews = operations({
  async _takeJournalMessages(replay: Replay, messages: JournalMessage[]): Promise<void> {
    if (messages.length === 0 || !this._isSignedIn(replay.account)) return;
    const found = messages.map((message) => this._newsIn(replay, message)).filter((one) => one !== null);
    for (const { id, isOwn, peer } of found)
      if (isOwn && this.cancelledUploads.has(id)) void this.deleteMessage(id, peer); // a file that had just arrived
    const news = await withoutDeleted(this, replay.account, found);
    if (!this._isSignedIn(replay.account)) return;
    // Contacts first: if the app ends between the two, the page comes again, and what is unread is counted once.
    await this._tellContacts(replay, news);
    const kept = await withoutDeleted(this, replay.account, news); // the user may have deleted some just now
    if (!this._isSignedIn(replay.account)) return;
    const outcomes = await Promise.all(kept.map((one) => one.store()));
    // What has come stays where it is until the phone can write.
    if (outcomes.includes('failed')) throw new Error('The phone can store nothing now');
    const stored = kept.filter((_, index) => outcomes[index] === 'stored');
    for (const one of stored) {
      const isHeard = one.isMessage && !one.isOwn;
      replay.news.set(one.peer, isHeard || replay.news.get(one.peer) === true);
      one.follow();
    }
    void tellSenders(
      this,
      replay.account,
      stored.map(({ receipt }) => receipt).filter((receipt) => receipt !== null),
    );
  },
});

/** What the user has deleted on this phone, alone or with its whole conversation, does not come back. */
async function withoutDeleted(root: Nuvra, account: string, news: News[]): Promise<News[]> {
  const ids = news.map(({ id, peer }) => idThere(id, peer));
  const isDeleted = await root._removedAmong(account, 'deleted', ids);
  const conversations = await deletedConversations.load(account);
  return news.filter(
    ({ id, peer, time }) =>
      !isDeleted(idThere(id, peer), peer) && Date.parse(time) > root._removedUntil(conversations, peer),
  );
}

/** Notes it for all of them at once: one by one, that would keep the database longer than the messages themselves. */
async function tellSenders(root: Nuvra, account: string, receipts: Receipt[]): Promise<void> {
  const told: string[] = [];
  const tell = async (receipt: Receipt): Promise<void> => {
    if (await root.sendDispositionNotification(receipt, 'delivered')) told.push(receipt.id);
  };
  for (const some of chunkArray(receipts, TOLD_AT_ONCE)) await Promise.all(some.map(tell));
  if (told.length === 0) return;
  try {
    await root.ExecuteQuery(
      `update messages set received = iif(disposition_notification like '%display%', 1, 2)
       where account = ? and msg_id in (select value from json_each(?)) and direction = 'incoming' and received = 0`,
      [account, JSON.stringify(told)],
    );
  } catch (error) {
    timestampedLog('[journal] receipts were not noted:', (error as Error).message);
  }
}
