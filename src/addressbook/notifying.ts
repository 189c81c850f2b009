import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { ADDRESSBOOK_UPDATE } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import type { Message } from '../nuvrartc/types';
import { buildTick, type ChangeNote, isFresh, type NotifyBatch, parseTick } from './changeNotice';

const LOOK_AGAIN_MS = 1000;
const FUSE_MS = 30_000;

/** Keeps the user's devices in step: they tell each other what they have written, and fetch what others have. */
export const changeNotices = operations({
  /** What a run writes is told only where the user has changed it: all devices make the same repairs. */
  _abNoteChange({ id, kind }: ChangeNote, isUsers: boolean): void {
    if (!this.state.addressBookServer || !this._abNotifyThrottle.note(kind, id, isUsers)) return;
    this._abArmNotify(0);
  },

  _abArmNotify(atLeast: number): void {
    this._stopNotifyTimer?.();
    const delay = this._abNotifyThrottle.delay();
    if (delay !== null) this._stopNotifyTimer = this._session.after(Math.max(delay, atLeast), this._abFlushNotify);
  },

  _abFlushNotify(): void {
    const throttle = this._abNotifyThrottle;
    const batch = throttle.take(abIsSettled(this));
    if (batch) this._abSendNotify(batch);
    this._abArmNotify(batch ? 0 : throttle.fuseBlown ? FUSE_MS : LOOK_AGAIN_MS);
  },

  _abSendNotify(batch: NotifyBatch): void {
    const { account, accountId } = this.state;
    if (!account) return;
    const { contactIds, groupIds, truncated } = batch;
    timestampedLog(
      `[ab] [notify] addressbook changed -> own devices: contacts=${contactIds.length} groups=${groupIds.length}${truncated ? ' (truncated)' : ''}`,
    );
    try {
      const body = buildTick({ origin: this.deviceId, ...batch });
      account.sendMessage(accountId, body, ADDRESSBOOK_UPDATE, { skipJournal: true, skipDisposition: true });
    } catch (error) {
      timestampedLog('[ab] [notify] send failed:', (error as Error).message);
    }
  },

  /** Another device of the user has written something. */
  handleAddressbookNotify({ content }: Pick<Message, 'content'>): void {
    const tick = this.state.addressBookServer ? parseTick(content) : null;
    if (!tick || tick.origin === this.deviceId) return;
    if (!isFresh(tick.timestamp)) return timestampedLog('[ab] [notify] ignoring stale addressbook tick');
    const wanted = this._abFetchWanted;
    if (tick.truncated || !tick.contactIds) wanted.truncated = true;
    for (const id of tick.contactIds ?? []) wanted.contacts.add(id);
    for (const id of tick.groupIds ?? []) wanted.groups.add(id);
    const delay = this._abFetchScheduler.schedule();
    if (delay === null) return timestampedLog('[ab] [notify] tick merged into the fetch already coming');
    timestampedLog(`[ab] [notify] addressbook changed elsewhere — fetching in ${Math.round(delay / 1000)}s`);
    this._abArmFetch(delay);
  },

  /** To be called with what the scheduler answers; null leaves the fetch that is coming. */
  _abArmFetch(delay: number | null): void {
    if (delay === null) return;
    this._stopFetchTimer?.();
    this._stopFetchTimer = this._session.after(delay, this._abFireNotifyFetch);
  },

  _abFireNotifyFetch(): void {
    const scheduler = this._abFetchScheduler;
    const { backedOff, fetch, retryIn } = scheduler.fire(abIsSettled(this));
    if (backedOff) timestampedLog('[ab] [notify] too many fetches — backing off');
    if (!fetch) return this._abArmFetch(retryIn);
    const { contacts, groups, truncated } = this._abFetchWanted;
    const what = truncated
      ? '(full — sender could not name what changed)'
      : `(contacts=${contacts.size} groups=${groups.size})`;
    this._abFetchWanted = { contacts: new Set(), groups: new Set(), truncated: false };
    const done = (): void => {
      if (scheduler === this._abFetchScheduler) this._abArmFetch(scheduler.done());
    };
    const book = this._serverBook();
    if (!book) return done();
    timestampedLog('[ab] [notify] fetching addressbook', what);
    book.refresh((error) => {
      if (error) timestampedLog('[ab] [notify] fetch failed:', error.message);
      done();
    });
  },
});

/** No writes are underway, here or in a run. */
function abIsSettled(root: Nuvra): boolean {
  return root._abWrites.underway === 0 && !root._abReconcileRunning;
}
