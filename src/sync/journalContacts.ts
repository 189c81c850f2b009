import type { Contact } from '../contacts/contact';
import { asAcquaintance } from '../contacts/strangers';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { rowDate } from '../messaging/messageRows';
import type { News } from './journalNews';
import type { Replay } from './journalReplay';

/** What the journal changes in the list of contacts: there something newer may stand already. */
export const journalContacts = operations({
  async _tellContacts({ account, overtaken, stored }: Replay, news: News[]): Promise<void> {
    const byPeer = new Map<string, News[]>();
    for (const one of news) {
      if (!one.isMessage || stored.has(one.id)) continue;
      const others = byPeer.get(one.peer);
      if (others) others.push(one);
      else byPeer.set(one.peer, [one]);
    }
    for (const [peer, messages] of byPeer) if (messages.some(({ isOwn }) => !isOwn)) this._forgetPushedMessage(peer);
    await Promise.all([...byPeer].map(([peer, messages]) => welcomeBack(this, peer, messages)));
    if (!this._isSignedIn(account)) return;
    const told = [...byPeer.values()].flatMap((messages) =>
      messages[0]!.contacts().map((contact) => ({ contact, messages })),
    );
    const lastSeen = await datesOf(
      this,
      told.map(({ contact }) => contact.lastMessageId),
    );
    if (!this._isSignedIn(account)) return;
    for (const { contact, messages } of told) {
      const known = lastSeen.get(contact.lastMessageId ?? '') ?? new Date(0);
      if (messages.some(({ timestamp }) => timestamp < known)) overtaken.add(contact);
      addNews(contact, messages, known);
    }
    const contacts = [...new Set(told.map(({ contact }) => contact))];
    await Promise.all(contacts.map((contact) => saveFromJournal(this, account, contact)));
  },

  /** A picture that has come live shows the text before it, and that may have been missed. */
  async _renewOvertakenPreviews({ account, overtaken }: Replay): Promise<void> {
    for (const contact of overtaken) {
      const { lastMessageId } = contact;
      const { lastMessage } = await this._lastTextMessageFor(contact);
      if (!this._isSignedIn(account)) return;
      // Unless another message has come meanwhile.
      if (lastMessage && contact.lastMessageId === lastMessageId) contact.lastMessage = lastMessage;
      await saveFromJournal(this, account, contact);
    }
  },

  /** Whether the contact's row says already what the journal has found out. */
  async _journalContactUnchanged({ lastMessage, lastMessageId, timestamp, unread, uri }: Contact): Promise<boolean> {
    const found = [Math.floor(timestamp.getTime() / 1000), unread.join(','), lastMessage ?? '', lastMessageId ?? ''];
    try {
      const answer = await this.ExecuteQuery(
        `select timestamp, ifnull(unread_messages, ''), ifnull(last_message, ''), ifnull(last_message_id, '')
         from contacts where account = ? and uri = ? collate nocase limit 1`,
        [this.state.accountId, uri],
      );
      const stored = rowsOf(answer).flatMap((row) => Object.values(row));
      return stored.length > 0 && stored.every((value, index) => String(value) === String(found[index]));
    } catch {
      return false;
    }
  },
});

/** Who was deleted and has written since is back, as if the message had come live. */
async function welcomeBack(root: Nuvra, peer: string, messages: News[]): Promise<void> {
  const written = messages.filter(({ revives }) => revives);
  if (written.length === 0) return;
  const time = newestOf(written).timestamp.getTime();
  await root._reviveDeletedContactForActivity(peer, time, 'message (journal)', { skipTombstone: true });
}

async function datesOf(root: Nuvra, ids: (string | null | undefined)[]): Promise<Map<string, Date>> {
  const result = await root.ExecuteQuery(
    `select msg_id, timestamp, unix_timestamp from messages
     where account = ? and msg_id in (select value from json_each(?))`,
    [root.state.accountId, JSON.stringify(ids.filter(Boolean))],
  );
  return new Map(rowsOf(result).map((row) => [String(row['msg_id']), rowDate(row)]));
}

const newestOf = (news: readonly News[]): News =>
  news.reduce((one, next) => (next.timestamp < one.timestamp ? one : next));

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
  if (messages.some(({ isOwn }) => isOwn)) Object.assign(contact, asAcquaintance(contact, 'outgoingMessage'));
  // The user may have answered since, and not every message says who has sent it.
  for (const { changes } of messages.filter(({ isOwn }) => !isOwn)) {
    const { name, tags = contact.tags } = changes(contact);
    Object.assign(contact, { name: name || contact.name, tags });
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

async function saveFromJournal(root: Nuvra, account: string, contact: Contact): Promise<void> {
  if ((await root._journalContactUnchanged(contact)) || !root._isSignedIn(account)) return;
  await root.saveNuvraContact(contact.uri, contact, 'journal');
}
