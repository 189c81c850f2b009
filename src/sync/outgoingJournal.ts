import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import { isFinal } from '../nuvrartc';
import type { Account, Done } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import type { OutgoingJournalEntry } from './fields';
import { removedConversations } from './removalNotes';

export type JournalAction = 'readConversation' | 'removeConversation' | 'removeMessage';

/** Answers come in bursts, and each time the whole list is written. */
const TIDY_AFTER_MS = 300;
const AGAIN_AFTER_MS = 2000;
const AGAIN_AFTER_AT_MOST_MS = 10 * 60_000;

/** What the user did to conversations here reaches the server, and from there the other devices, also when it was done offline. */
export const outgoingJournal = operations({
  /** `id`: a message, or the address of a conversation. */
  addJournal(id: string, action: JournalAction, data: OutgoingJournalEntry['data'] = {}): void {
    this._addToJournal(action, [{ id, data }]);
  },

  /** Thousands at once are stored and sent together. */
  _addToJournal(action: JournalAction, subjects: readonly Pick<OutgoingJournalEntry, 'id' | 'data'>[]): void {
    const { accountId } = this.state;
    const named = subjects.filter(({ id }) => id);
    if (named.length === 0 || !accountId) return;
    const now = new Date();
    if (action === 'readConversation') for (const { id } of named) forgetReadMarks(this, id);
    for (const { data, id } of named)
      this.outgoingJournalEntries[phone.crypto.uuid()] = {
        id,
        action,
        data,
        ts: now.toISOString(),
        account: accountId,
      };
    void storeJournalEntries(this);
    if (action === 'removeConversation')
      void removedConversations.note(
        accountId,
        named.map(({ id }) => id.toLowerCase()),
        now.getTime(),
      );
    // Reading a chat sends nothing that waits.
    if (action === 'readConversation') this._sendJournalEntries();
    else this.replayJournal();
  },

  replayJournal(): void {
    this._sendJournalEntries();
    void this.sendPendingMessages();
  },

  /** An entry stays until the server has answered: who carried it away may be gone with the connection. */
  _sendJournalEntries(): void {
    const { account, accountId } = this.state;
    if (!account || !this.canSend()) return timestampedLog('[journal] entries wait for the connection');
    for (const [key, entry] of Object.entries(this.outgoingJournalEntries)) {
      if (entry.account !== accountId || this._journalCarriers.get(key) === account) continue;
      // The server forgets all of it, also what this phone has still to fetch.
      if (entry.action === 'removeConversation' && !this._isInStep()) continue;
      if (entry.action === 'readConversation') void carryReadMark(this, account, key, entry);
      else carryEntry(this, account, key, entry);
    }
  },
});

/** One is enough for each conversation. */
function forgetReadMarks(root: Nuvra, address: string): void {
  const { accountId } = root.state;
  for (const [key, { account, action, id }] of Object.entries(root.outgoingJournalEntries))
    if (action === 'readConversation' && account === accountId && isSameAddress(id, address))
      delete root.outgoingJournalEntries[key];
}

/** Stored telephone numbers lose their domain; the server knows them only with it. */
function carry(
  account: Account,
  entry: OutgoingJournalEntry,
  fullAddress: (address: string) => string,
  done: Done,
): void {
  const { action, data, id, ts } = entry;
  if (action === 'removeConversation') account.removeConversation(fullAddress(id), ts, done);
  else if (action === 'readConversation') account.markConversationRead(fullAddress(id), done);
  else account.removeMessage({ id, receiver: fullAddress(data.uri ?? '') }, done);
}

function carryEntry(root: Nuvra, account: Account, key: string, entry: OutgoingJournalEntry): void {
  root._journalCarriers.set(key, account);
  carry(account, entry, root._wireUri, (error) => journalAnswered(root, key, error));
}

/** The senders hear first. */
async function carryReadMark(root: Nuvra, account: Account, key: string, entry: OutgoingJournalEntry): Promise<void> {
  if (!isReadMarkDue(root, key, entry)) return;
  root._journalCarriers.set(key, account);
  const isTold = await root._tellWhatWasRead(entry.id);
  if (root._journalCarriers.get(key) !== account) return;
  root._journalCarriers.delete(key);
  // Meanwhile a later mark may have taken its place, or somebody has written.
  const isCurrent = key in root.outgoingJournalEntries && root.state.account === account && root.canSend();
  if (isTold && isCurrent && isReadMarkDue(root, key, entry)) carryEntry(root, account, key, entry);
}

function journalAnswered(root: Nuvra, key: string, error?: Error | null): void {
  root._journalCarriers.delete(key);
  if (error && !isFinal(error)) return sendAgainLater(root);
  const entry = root.outgoingJournalEntries[key];
  if (error && entry && !isGone(error)) tellRefusal(root, entry, error);
  root._journalRefusals = 0;
  forgetJournalEntry(root, key);
}

/** There is nothing to delete any more. */
const isGone = ({ message }: Error): boolean => /^4(?:04|10)\b/.test(message);

/** While the phone stays connected, nothing else would send them once more. */
function sendAgainLater(root: Nuvra): void {
  if (root._cancelJournalRetry) return;
  const delay = Math.min(AGAIN_AFTER_MS * 2 ** root._journalRefusals, AGAIN_AFTER_AT_MOST_MS);
  root._journalRefusals += 1;
  root._cancelJournalRetry = root._session.after(delay, () => {
    root._cancelJournalRetry = null;
    root._sendJournalEntries();
  });
}

/** Who deletes something for others has to know that they still have it. */
function tellRefusal(root: Nuvra, entry: OutgoingJournalEntry, error: Error): void {
  const { action, data, id } = entry;
  timestampedLog('[journal] the server refused:', entry, error.message);
  if (action === 'readConversation') return;
  const peer = data.uri || id;
  const name = root.lookupContact(peer)?.name || peer;
  root._showInfo(
    'Deleted on this phone only',
    `The server refused to delete what you exchanged with ${name} anywhere else.`,
  );
}

/** What came meanwhile must not be marked as read: nobody has seen it, and its sender would never hear of it. */
function isReadMarkDue(root: Nuvra, key: string, { id }: OutgoingJournalEntry): boolean {
  if (!root._isInStep() || awaitNewMessages(root, id)) return false;
  const isRead = root.lookupContacts(id).every(({ unread }) => unread.length === 0);
  if (!isRead) forgetJournalEntry(root, key);
  return isRead;
}

/** Some are here and not yet in the conversation: nobody knows whether they will be seen. */
function awaitNewMessages(root: Nuvra, address: string): boolean {
  const isTaken = root._addressesOf(address).some((one) => root._conversationTurns.isTaken(one.toLowerCase()));
  if (isTaken)
    root._newMessagesAwaited ??= root._conversationTurns.settled().then(() => {
      root._newMessagesAwaited = null;
      root._sendJournalEntries();
    });
  return isTaken;
}

function forgetJournalEntry(root: Nuvra, key: string): void {
  delete root.outgoingJournalEntries[key];
  // Should the app end before that, the server only hears of it once more.
  root._cancelJournalTidying ??= root.app.owned.after(TIDY_AFTER_MS, () => {
    root._cancelJournalTidying = null;
    void storeJournalEntries(root);
  });
}

/** One writing at a time. A change meanwhile makes it write once more. */
async function storeJournalEntries(root: Nuvra): Promise<void> {
  root._journalEntriesChanged = true;
  if (root._storingJournalEntries) return;
  root._storingJournalEntries = true;
  while (root._journalEntriesChanged) {
    root._journalEntriesChanged = false;
    try {
      await jsonStore.set('outgoingJournalEntries', root.outgoingJournalEntries);
    } catch (error) {
      timestampedLog('[journal] waiting entries were not stored:', (error as Error).message);
    }
  }
  root._storingJournalEntries = false;
}
