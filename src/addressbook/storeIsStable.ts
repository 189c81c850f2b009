import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';

const PEOPLE_WITHIN_MS = 30_000;

/** What other work waits for: contacts that no longer change under it. */
export const storeIsStable = operations({
  /** A phone that the account has never used knows neither friends nor the blocked until the server's book is here. */
  _awaitsFirstBook(): boolean {
    const { accountId, addressBookServer, lastSyncId, lastSyncTimestamp } = this.state;
    return !!addressBookServer && !lastSyncId && !lastSyncTimestamp && this._abImportDoneForAccount !== accountId;
  },

  _knowsPeople(): boolean {
    return this.state.contactsLoaded && !this._awaitsFirstBook();
  },

  /** A book that can't be reached holds nothing up for longer. */
  async _oncePeopleKnown(): Promise<void> {
    await this.waitForContactsLoaded();
    this._peopleAwaited ??= this._waitUntil(this._knowsPeople, PEOPLE_WITHIN_MS);
    await this._peopleAwaited;
  },

  /** Also for a server without an address book: then contacts stay on the phone, and are settled from the start. */
  _abMarkImportFinished(account?: string): void {
    const settled = account || this.state.accountId;
    if (!this._isSignedIn(settled) || this._abImportDoneForAccount === settled) return;
    this._abImportDoneForAccount = settled;
    const age = Date.now() - this._abBootAt;
    timestampedLog(
      '[ab] [lifecycle] addressbook STABLE for',
      settled,
      `— fetched, applied, and open for writes (${age} ms)`,
    );
    this.owned.after(0, () => void this.healContactStore('addressbook-stable'));
    this._finishFirstHistory();
    const heldSync = this._pendingFirstJournalSync;
    if (heldSync) {
      this._pendingFirstJournalSync = null;
      timestampedLog('[journal] addressbook synced — starting deferred first sync');
      this.requestSyncConversations(...heldSync);
    }
    if (this._pendingKeyModal) {
      this._pendingKeyModal = false;
      this._surfaceOrHoldKeyModal('addressbook synced');
    }
  },
});
