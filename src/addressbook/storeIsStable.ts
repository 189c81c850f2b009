import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';

/** What other work waits for: contacts that no longer change under it. */
export const storeIsStable = operations({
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
