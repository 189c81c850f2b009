import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { CONVERSATION_READ } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { isNoSpace, NOT_ENOUGH_SPACE } from '../foundation/noSpace';
import type { RemovedMessage } from '../messaging/serverRemovals';
import type { JournalEntry, JournalPage } from '../nuvrartc/types';
import type { JournalRequest } from './fields';
import { journalPages } from './journalPages';
import { deletedConversations } from './removalNotes';

/** One catching up with the server's journal, from the request to the last entry applied. */
export interface JournalSync {
  account: string;
  startedAt: number;
  entriesFetched: number;
  /** What was read on other devices: most of a long history needs no receipts any more. */
  reads: JournalEntry[];
  /** Server time in ms until which a conversation was read elsewhere, by address in lower case. */
  readUntil: Map<string, number>;
  /** Messages that were removed elsewhere meanwhile. */
  removed: RemovedMessage[];
  /** The server tells live whatever happens from now on. */
  isAnswered: boolean;
  /** False when the next one has to begin earlier than this one has ended, for the sake of a long text. */
  isAtEnd: boolean;
  /** The last entry that is kept here, applied or not. */
  lastKept: JournalEntry | null;
  /** Why it is not complete. */
  error?: string | undefined;
  stopWaiting(): void;
}

const YEAR_MS = 365 * 24 * 60 * 60 * 1000;
const FIRST_SYNC_MS = 5 * YEAR_MS;
/** The account itself gives up a little earlier, and says why. */
const PAGE_WITHIN_MS = 65_000;
const AGAIN_AFTER_MS = 10_000;
const AGAIN_AFTER_AT_MOST_MS = 10 * 60_000;
/** Half a minute, where the server refuses at once. */
const ENOUGH_TRIES = 3;
const FIRST_TASKS_AFTER_MS = 100;

/** Asks the server for what all devices of the account did meanwhile, and keeps its answer until it is applied. */
export const journalRequests = operations({
  /** After each registration, or as soon as it is known from where to go on. */
  _requestRegisteredJournalSync(): void {
    const { accountId, lastSyncId, lastSyncTimestamp } = this.state;
    this._pendingRegisteredSync = this._syncCursorHydratedFor !== accountId;
    if (this._pendingRegisteredSync)
      return timestampedLog('[journal] deferring post-register sync until SQL cursor hydrates');
    this.requestSyncConversations(lastSyncId, lastSyncTimestamp ? { since: lastSyncTimestamp } : {});
  },

  /** What happened on other devices is not all here yet. Nobody waits for a server that goes on refusing to tell it. */
  _isBehind(): boolean {
    const isAskedAgain = this._failedSyncs > 0 && this._failedSyncs < ENOUGH_TRIES;
    return this.syncRequested || this._pendingRegisteredSync || isAskedAgain;
  },

  /** The server has told all that there is, and tells live whatever comes. */
  _isInStep(): boolean {
    return this.state.registrationState === 'registered' && !this._isBehind();
  },

  requestSyncConversations(...request: JournalRequest): void {
    const { account, lastSyncId, lastSyncTimestamp } = this.state;
    if (!account || this.signOut || this.syncRequested) return;
    const [lastId = null, { since = null } = {}] = request;
    const isFirst = !lastId && !since && !lastSyncId && !lastSyncTimestamp;
    if (isFirst) this.setState({ firstSyncPending: true });
    if (isFirst && this._awaitsFirstBook()) {
      this._pendingFirstJournalSync = request;
      return;
    }
    this._beginSync(isFirst);
    const latest = lastSyncTimestamp ?? new Date(Date.now() - FIRST_SYNC_MS);
    account.syncConversations(lastId, { since: since ?? (lastId ? null : latest) });
  },

  _beginSync(isFirst: boolean): void {
    this._journalSync?.stopWaiting();
    if (isFirst) this._neverInStep = this.state.accountId;
    this._journalSync = {
      account: this.state.accountId,
      startedAt: Date.now(),
      lastKept: null,
      entriesFetched: 0,
      reads: [],
      readUntil: new Map(),
      removed: [],
      isAnswered: false,
      isAtEnd: true,
      stopWaiting: () => undefined,
    };
    awaitPage(this, this._journalSync);
    this.syncRequested = true;
    this.setState({ journalSyncActive: true });
  },

  /** Pages are kept one after the other, and applied with the last one. */
  syncConversations(page: JournalPage): Promise<void> {
    const sync = this._journalSync;
    if (!sync) return Promise.resolve();
    sync.isAnswered = true;
    if (page.more) awaitPage(this, sync);
    else sync.stopWaiting();
    this._journalTurn = this._journalTurn
      .then(() => takePage(this, sync, page))
      .catch((error: Error) => timestampedLog('[journal] not ended in order:', error.message));
    return this._journalTurn;
  },
});

/** A server that falls silent must not hold the app up for ever. */
function awaitPage(root: Nuvra, sync: JournalSync): void {
  sync.stopWaiting();
  const silent = { entries: [], more: false, error: 'No page came' };
  sync.stopWaiting = root._session.after(PAGE_WITHIN_MS, () => void root.syncConversations(silent));
}

async function keepPage(root: Nuvra, sync: JournalSync, entries: JournalEntry[]): Promise<void> {
  await journalPages.store(sync.account, entries);
  if (!root._isSignedIn(sync.account)) return; // the next account has a cursor of its own
  sync.lastKept = entries.at(-1)!;
  const { id, time } = sync.lastKept;
  sync.entriesFetched += entries.length;
  sync.reads.push(...entries.filter(({ contentType }) => contentType === CONVERSATION_READ));
  await root.saveLastSyncId(id, true, time, false, true);
}

async function takePage(root: Nuvra, sync: JournalSync, { entries, error, more }: JournalPage): Promise<void> {
  if (!root._isSignedIn(sync.account)) return;
  try {
    // After one that was lost, the next ones would leave a gap.
    if (entries.length > 0 && !sync.error) await keepPage(root, sync, entries);
    if (more) return;
    sync.error ??= error;
    await root._syncConversations(sync);
  } catch (failure) {
    sync.error = (failure as Error).message;
    timestampedLog('[journal] stopped:', sync.error);
    // Once, however often it is tried again.
    if (isNoSpace(failure) && root._failedSyncs === 0) root.postSystemNotification(NOT_ENOUGH_SPACE);
  }
  if (!more) await endSync(root, sync);
}

async function endSync(root: Nuvra, sync: JournalSync): Promise<void> {
  // After a lost connection the next one has begun already.
  if (root._journalSync !== sync || !root._isSignedIn(sync.account)) return;
  root._journalSync = null;
  root.syncRequested = false;
  root._failedSyncs = sync.error ? root._failedSyncs + 1 : 0;
  root.setState({ firstSyncPending: false, journalSyncActive: false });
  root._sendJournalEntries();
  void root._followEarlyReports(sync.account, !sync.error);
  for (const message of sync.removed) void root.removeMessage(message);
  root._showRefetched();
  if (sync.error) return syncAgainLater(root, sync);
  root._renewingMessages = false;
  // From now on the server brings nothing from before.
  if (sync.isAtEnd) {
    await root._forgetDeletedBefore(sync.account, sync.startedAt);
    await deletedConversations.dropBefore(sync.account, sync.startedAt);
  }
  if (root._neverInStep !== sync.account) return;
  root._neverInStep = null;
  root._session.after(FIRST_TASKS_AFTER_MS, () => void root.afterFirstSync());
}

/** While the phone stays connected, nothing else would ask for what is missing. */
function syncAgainLater(root: Nuvra, { lastKept }: JournalSync): void {
  // Its pages lie here: only what came after them is asked for.
  if (lastKept) root.setState({ lastSyncId: lastKept.id, lastSyncTimestamp: new Date(lastKept.time) });
  const delay = Math.min(AGAIN_AFTER_MS * 2 ** (root._failedSyncs - 1), AGAIN_AFTER_AT_MOST_MS);
  root._session.after(delay, () => {
    if (root.state.registrationState === 'registered') root._requestRegisteredJournalSync();
  });
}
