import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { RetryQueue } from './RetryQueue';

const FIRST_RETRY_MS = 15_000;
const LONGEST_RETRY_MS = 120_000;
const MOST_STEPS = 3;

/** Changes that have not reached the server are written again until they have. */
export const retrying = operations({
  /** The signed-in account's. */
  get _abQueue(): RetryQueue {
    const { accountId } = this.state;
    if (this._abMadeQueue?.account !== accountId) this._abMadeQueue = new RetryQueue(accountId);
    return this._abMadeQueue!;
  },

  async _abLogPendingPut(account: string): Promise<void> {
    if (!account || this._abLoggedPendingPut.has(account)) return;
    this._abLoggedPendingPut.add(account);
    const queue = this._abQueue;
    await queue.open();
    const key = `ab_ops_queue.${account}`;
    timestampedLog(
      queue.size > 0
        ? `[ab] [queue] ${queue.size} contact(s) queued for re-put (${key}): ${queue.all().join(', ')}`
        : `[ab] [queue] pending-put queue empty (${key})`,
    );
  },

  _abScheduleFlushPendingPut(): void {
    // A timer of an account that has left would never end, and the next account would wait for it.
    if (this._stopFlushTimer || !this._session.lasts) return;
    const delay = Math.min(LONGEST_RETRY_MS, FIRST_RETRY_MS * 2 ** this._abFlushBackoff);
    this._stopFlushTimer = this._session.after(delay, () => {
      this._stopFlushTimer = null;
      void this._abFlushPendingPutBackoff();
    });
  },

  /** The connection is back: what was changed without it need not wait as long as the last tries have. */
  _abRetrySoon(): void {
    this._abFlushBackoff = 0;
    this._stopFlushTimer?.();
    this._stopFlushTimer = null;
    if (this.state.addressBookServer) this._abScheduleFlushPendingPut();
  },

  async _abFlushPendingPutBackoff(): Promise<void> {
    if (this._abReconcileRunning || this._abWriter.isBusy) return this._abScheduleFlushPendingPut();
    const session = this._session;
    const queue = this._abQueue;
    await queue.open();
    if (queue.size > 0) await this._abFlushPendingPut();
    if (!session.lasts) return;
    this._abFlushBackoff = queue.size > 0 ? Math.min(this._abFlushBackoff + 1, MOST_STEPS) : 0;
    if (queue.size > 0) this._abScheduleFlushPendingPut();
  },

  async _abFlushPendingPut(): Promise<void> {
    const queue = this._abQueue;
    await queue.open();
    timestampedLog(`[ab] [put] flushing ${queue.size} queued contact put(s)`);
    await this._abWriter.tryAgain();
  },
});
