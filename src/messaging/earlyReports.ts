import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { MessageState } from '../nuvrartc/types';
import { phone } from '../platform/phone';

const keysOf = (account: string): string => `earlyReport:${account}:`;

/**
 * Reports on messages that the journal has yet to bring. The server makes each of them once, and its pages, which know
 * nothing of them, may wait here for the next start of the app: so do the reports.
 */
export const earlyReports = operations({
  async _keepEarlyReport(id: string, state: MessageState): Promise<void> {
    try {
      await phone.keyValue.set(keysOf(this.state.accountId) + id, state);
    } catch (error) {
      timestampedLog(`[message] ${id}: the early state "${state}" was not kept:`, (error as Error).message);
    }
  },

  /** After a sync, which brought what they are about, or when it is not complete some of it. */
  async _followEarlyReports(account: string, isComplete: boolean): Promise<void> {
    const ours = keysOf(account);
    try {
      const keys = (await phone.keyValue.keys()).filter((key) => key.startsWith(ours));
      for (const key of keys) {
        const state = (await phone.keyValue.get(key)) as MessageState;
        if (!this._isSignedIn(account)) return;
        await this.updateMessageState(key.slice(ours.length), state, 'earlyReport');
      }
      if (isComplete) await phone.keyValue.removeMany(keys);
    } catch (error) {
      timestampedLog('[message] early reports could not be followed:', (error as Error).message);
    }
  },
});
