import { operations } from '../core/operations';
import { USER_AGENT } from '../foundation/deviceTexts';
import { timestampedLog } from '../foundation/log';
import { dateOrNow } from './messageRows';

/** Gives the list time to draw its "loading" row. */
const BEFORE_LOADING_EARLIER_MS = 10;

/** How far this phone has followed the server's journal, and what is due once it has caught up for the first time. */
export const journalCursor = operations({
  /**
   * Only the journal's sync passes `persist`: live messages never move the cursor, so nothing between them is skipped.
   * Without `skipState`, later writes are also judged against this one.
   */
  async saveLastSyncId(
    id: string | null,
    persist = false,
    timestamp: Date | string | null = null,
    reset = false,
    skipState = false,
  ): Promise<void> {
    if (!persist) return;
    if (id) return this._moveCursor(id, timestamp, skipState);
    if (reset) return this._forgetCursor();
    timestampedLog('[journal] the cursor stays: no entry given');
  },

  async _moveCursor(id: string, timestamp: Date | string | null, skipState: boolean): Promise<void> {
    const { accountId, lastSyncTimestamp } = this.state;
    const at = dateOrNow(timestamp);
    if (lastSyncTimestamp && at < lastSyncTimestamp) {
      timestampedLog(`[journal] the cursor stays: ${id} of ${at.toISOString()} is older`);
      return;
    }
    const stored = await this._writeCursor(
      'update accounts set last_sync_id = ?, last_sync_timestamp = ? where account = ?',
      [id, JSON.stringify(at), accountId],
    );
    if (stored && !skipState && this.state.accountId === accountId) {
      this.setState({ lastSyncId: id, lastSyncTimestamp: at });
    }
  },

  async _forgetCursor(): Promise<void> {
    const { accountId } = this.state;
    const stored = await this._writeCursor('update accounts set last_sync_id = null where account = ?', [accountId]);
    if (stored && this.state.accountId === accountId) this.setState({ lastSyncId: null });
  },

  async _writeCursor(text: string, values: string[]): Promise<boolean> {
    try {
      await this.ExecuteQuery(text, values);
      return true;
    } catch (error) {
      timestampedLog('[journal] the cursor was not stored:', (error as Error).message);
      return false;
    }
  },

  async afterFirstSync(): Promise<void> {
    await this.waitForContactsLoaded();
    this._firstJournalSyncDone = true;
    if (this._notifPromptDeferred) {
      this._notifPromptDeferred = false;
      void this.requestNotificationsPermission();
      this._maybeTriggerPushPermissionAfterKeys('post-journal-sync');
    }
    // A downloaded configuration brings the contacts for test calls itself.
    if (!(await this._downloadTestNumbers())) this.createTestNumbers();
    await this._sendActivationNote();
  },

  async _downloadTestNumbers(): Promise<boolean> {
    const { testNumbers, configurationUrl, defaultDomain } = this.state;
    if (testNumbers?.length || !configurationUrl || !defaultDomain) return false;
    try {
      return !!(await this.downloadNuvraConfiguration(defaultDomain, configurationUrl));
    } catch (error) {
      timestampedLog('[server] the configuration could not be downloaded:', (error as Error).message);
      return false;
    }
  },

  /** Under the device's id. A new account has its first sync twice: sent again, the note would go above all chats. */
  async _sendActivationNote(): Promise<void> {
    if (await this._isStored(this.deviceId)) return;
    await this.sendMessage(this.state.accountId, {
      _id: this.deviceId,
      key: this.deviceId,
      text: `Account activated on ${USER_AGENT}`,
      createdAt: new Date(),
      direction: 'outgoing',
      contentType: 'text/plain',
      metadata: {},
      user: {},
    });
  },

  async loadEarlierMessages(filter: { category?: string | null; pinned?: boolean } = {}): Promise<void> {
    const { selectedContact, totalMessageExceeded } = this.state;
    if (!selectedContact || totalMessageExceeded) return;
    await this._changeState(({ messageZoomFactor }) => ({ messageZoomFactor: messageZoomFactor + 1 }));
    await this._sleep(BEFORE_LOADING_EARLIER_MS);
    if (!this.state.selectedContact) return;
    const { category, pinned } = filter;
    await this.getMessages(this.state.selectedContact, { category, pinned, origin: 'loadEarlier' });
  },
});
