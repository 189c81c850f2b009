import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isSupportReport } from '../diagnostics/supportFile';
import { unreadCounterTypes } from '../foundation/constants';
import { LOCATION, METADATA } from '../foundation/contentTypes';
import { isPgpEncryptedBody } from '../foundation/messageBody';
import { nuvra2ChatMessage } from '../foundation/messageConverters';
import { isLocationJournalPayload } from '../location/locationRecords';
import { readIncoming } from '../messaging/incomingMessages';
import { type OwnCopy, readOwnCopy } from '../messaging/ownCopies';
import type { Outcome } from '../messaging/storeIncoming';
import type { JournalMessage } from './journalMessages';
import type { News } from './journalNews';
import type { Replay } from './journalReplay';

/**
 * What the user got, and what the user has sent from other devices: ready to be saved together with the rest of a page.
 * The rules are those of messages that come live.
 */
export const journalRoads = operations({
  /** Null for what is not kept. */
  _newsIn(replay: Replay, message: JournalMessage): News | null {
    const { entry, isOwn, text } = message;
    if (entry.contentType === LOCATION) return locationNews(this, message);
    if (isLocationJournalPayload(entry, text)) return null;
    return isOwn
      ? this.outgoingMessageFromJournal(replay, message)
      : this.saveincomingMessageFromJournal(replay, message);
  },

  /** Only works out what is to be stored: the replay stores it, with all others. */
  saveincomingMessageFromJournal(replay: Replay, { entry, text }: JournalMessage): News | null {
    const { account, isRenewing, readUntil, stored } = replay;
    const message = readIncoming(entry, text, account);
    if (!message) return null;
    const { contentType, dispositionNotification, encrypted, id, isShown, peer, timestamp } = message;
    const isBlocked = this.isBlockedUri(peer); // it had come before that, and is no news
    const isRead = isBlocked || Date.parse(entry.time) <= (readUntil.get(peer.toLowerCase()) ?? 0);
    const isAwaited = dispositionNotification.includes('display');
    const incoming = this._incomingRow(message);
    // Who does not ask whether it was seen is owed nothing once it has come.
    const row = { ...incoming, ...((isRead || (!isAwaited && incoming['received'] === 1)) && { received: 2 }) };
    return {
      id,
      peer,
      time: entry.time,
      timestamp,
      isOwn: false,
      isMessage: isShown,
      isUnread: !isRead && this._isUnread(message),
      revives: !isBlocked && (unreadCounterTypes.has(contentType) || contentType.startsWith('image/')),
      contacts: () => this._contactsOf(message),
      changes: (contact) => ({
        ...(encrypted === 1 && isShown && { lastMessageId: id }), // its text follows when it can be read
        ...this._changesByMessage(contact, message),
      }),
      store: () => this._storeIncomingRow(message, row, stored.has(id), isRenewing),
      receipt: row.received === 0 ? message : null,
      follow: () => this._followContent(message),
    };
  },

  outgoingMessageFromJournal(replay: Replay, { entry, text }: JournalMessage): News | null {
    const peer = this._rerouteCallRecording(entry, text) ?? entry.receiver;
    const copy = readOwnCopy(entry, text, replay.account);
    if (!copy) return null;
    const { content, direction, record } = copy;
    if (record?.action === 'autoanswer') {
      replay.autoAnswers.set(record.uri ?? '', content);
      return null;
    }
    const isSealed = text === null && isPgpEncryptedBody(entry.content);
    const shown = { ...nuvra2ChatMessage(copy.message, content, direction), ...(isSealed && { text: null }) };
    return {
      id: entry.id,
      peer,
      time: entry.time,
      timestamp: entry.timestamp,
      isOwn: true,
      isMessage: entry.contentType !== METADATA && !isSupportReport(peer, shown),
      isUnread: false,
      revives: false,
      receipt: null,
      contacts: () => this._contactsWrittenTo(peer, entry.timestamp),
      changes: (contact) => this._changesByOwnMessage(contact, entry, shown),
      store: () => storeOwnNews(this, replay, copy, isSealed ? 1 : text === null ? 0 : 2),
      follow: () => {
        // Notes on recordings were taken before the recordings themselves.
        if (record && record.action !== 'call_recording') this.handleMessageMetadata(replay.account, content);
      },
    };
  },
});

/** The engine decides what of it is still true. */
function locationNews(root: Nuvra, { entry, isOwn }: JournalMessage): News {
  const peer = isOwn ? entry.receiver : entry.sender.uri;
  return {
    id: entry.id,
    peer,
    time: entry.time,
    timestamp: entry.timestamp,
    isOwn,
    isMessage: false,
    isUnread: false,
    revives: false,
    receipt: null,
    contacts: () => [],
    changes: () => ({}),
    store: async () => {
      let isNews = false;
      // One after the other: the user's answer, for one, comes before what it answers is over.
      await root._inTurn(peer, async () => {
        isNews = isOwn
          ? await root._renderOwnLocationCarbon(entry, { persistOnly: true })
          : await root._storeJournalLocation(entry);
      });
      return isNews ? 'stored' : 'known';
    },
    follow: () => undefined,
  };
}

/** The server's copy of a file completes what this phone knows of it. */
async function storeOwnNews(
  root: Nuvra,
  { isRenewing, stored }: Replay,
  copy: OwnCopy,
  encrypted: number,
): Promise<Outcome> {
  if (copy.file || !stored.has(copy.message.id)) return root._storeOwnCopy(copy, encrypted);
  await root._backfillEmptyMessageContent(root._ownCopyRow(copy, encrypted), isRenewing);
  return 'known';
}
