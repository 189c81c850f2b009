import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import { NoAnswer } from '../nuvrartc';
import type { Account, Done } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import type { OutgoingJournalEntry } from './fields';
import { removedConversations } from './removalNotes';

export type JournalAction = 'readConversation' | 'removeConversation' | 'removeMessage';

/** Answers come in bursts, and each time the whole list is written. */
const TIDY_AFTER_MS = 300;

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
    void this._storeJournalEntries();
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
      if (entry.action === 'readConversation') void this._carryReadMark(account, key, entry);
      else this._carryEntry(account, key, entry);
    }
  },

  _carryEntry(account: Account, key: string, entry: OutgoingJournalEntry): void {
    this._journalCarriers.set(key, account);
    carry(account, entry, this._wireUri, (error) => this._journalAnswered(key, error));
  },

  /** The senders hear first. */
  async _carryReadMark(account: Account, key: string, entry: OutgoingJournalEntry): Promise<void> {
    if (!this._isReadMarkDue(key, entry)) return;
    this._journalCarriers.set(key, account);
    const isTold = await this._tellWhatWasRead(entry.id);
    if (this._journalCarriers.get(key) !== account) return;
    this._journalCarriers.delete(key);
    // Meanwhile a later mark may have taken its place, or somebody has written.
    const isCurrent = key in this.outgoingJournalEntries && this.state.account === account && this.canSend();
    if (isTold && isCurrent && this._isReadMarkDue(key, entry)) this._carryEntry(account, key, entry);
  },

  _journalAnswered(key: string, error?: Error | null): void {
    this._journalCarriers.delete(key);
    if (error instanceof NoAnswer) return;
    if (error) timestampedLog('[journal] the server refused:', this.outgoingJournalEntries[key], error.message);
    this._forgetJournalEntry(key);
  },

  /** What came meanwhile must not be marked as read: nobody has seen it, and its sender would never hear of it. */
  _isReadMarkDue(key: string, { id }: OutgoingJournalEntry): boolean {
    if (!this._isInStep() || this._awaitNewMessages(id)) return false;
    const isRead = this.lookupContacts(id).every(({ unread }) => unread.length === 0);
    if (!isRead) this._forgetJournalEntry(key);
    return isRead;
  },

  /** Some are here and not yet in the conversation: nobody knows whether they will be seen. */
  _awaitNewMessages(address: string): boolean {
    const isTaken = this._addressesOf(address).some((one) => this._conversationTurns.isTaken(one.toLowerCase()));
    if (isTaken)
      this._newMessagesAwaited ??= this._conversationTurns.settled().then(() => {
        this._newMessagesAwaited = null;
        this._sendJournalEntries();
      });
    return isTaken;
  },

  _forgetJournalEntry(key: string): void {
    delete this.outgoingJournalEntries[key];
    // Should the app end before that, the server only hears of it once more.
    this._cancelJournalTidying ??= this.owned.after(TIDY_AFTER_MS, () => {
      this._cancelJournalTidying = null;
      void this._storeJournalEntries();
    });
  },

  /** One writing at a time. A change meanwhile makes it write once more. */
  async _storeJournalEntries(): Promise<void> {
    this._journalEntriesChanged = true;
    if (this._storingJournalEntries) return;
    this._storingJournalEntries = true;
    while (this._journalEntriesChanged) {
      this._journalEntriesChanged = false;
      try {
        await jsonStore.set('outgoingJournalEntries', this.outgoingJournalEntries);
      } catch (error) {
        timestampedLog('[journal] waiting entries were not stored:', (error as Error).message);
      }
    }
    this._storingJournalEntries = false;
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
