import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { AddressBook, AddressBookEvents } from '../nuvrartc/types';
import { BookIndex } from './BookIndex';
import { applyDeletedGroup } from './deletedGroup';
import { migrateOnce } from './migration';
import { applySelfContactFromServer } from './ownContact';
import { reconcilePass } from './reconcilePass';

const DEBOUNCE_MS = 500;
const RERUN_MS = 1500;
const LONGEST_DELAY_MS = 300_000;
const GROUPS_FRESH_MS = 60_000;
const REFRESH_WITHIN_MS = 15_000;

/** When the server's address book is applied to the contacts, one run at a time. */
export const reconcileRuns = operations({
  _serverBook(): AddressBook | null {
    return this.state.connection?.addressbook ?? null;
  },

  /** The server's people by address, as they are now. */
  _abIndexOfServer(): BookIndex {
    return this._abAddressIndex().follow(this._serverBook()?.contacts ?? []);
  },

  /** As it was when it was asked last. */
  _abAddressIndex(): BookIndex {
    const { accountSetting, defaultConferenceDomain, defaultDomain, pstnRules } = this.state;
    // Under other rules, the same addresses are written otherwise.
    const rules = [accountSetting, defaultConferenceDomain, defaultDomain, pstnRules, this._abDescribedNumbers];
    const known = this._abIndex;
    const isSame = known !== null && rules.every((rule, place) => rule === known.rules[place]);
    if (!isSame) this._abIndex = { rules, index: new BookIndex(this._abRules) };
    return this._abIndex!.index;
  },

  /** Whether the server's address book had the address at the last run. */
  _abIsOnServer(address: string): boolean {
    return this._abServerUriSet.has(this._abRules.normServerUri(address));
  },

  /** Whether the server's book of the signed-in account has been read, now or in an earlier run of the app. */
  _abHasServerData(): boolean {
    return this._abServerDataAccount !== null && this._abServerDataAccount === this.state.accountId;
  },

  /** Something has happened that may make a run possible. */
  _abMaybeRun(edge: string): void {
    if (!this.state.accountId) return;
    const blockers = readyBlockers(this).join(', ');
    if (blockers) {
      if (blockers !== this._abLastBlockers) timestampedLog(`[ab] not ready (edge=${edge}) — waiting on: ${blockers}`);
      this._abLastBlockers = blockers;
      return;
    }
    if (this._abLastBlockers) timestampedLog(`[ab] ready (edge=${edge})`);
    this._abLastBlockers = null;
    this._abPendingSource = edge;
    if (!this._abIsRunPlanned) planRun(this, DEBOUNCE_MS, () => this._abPendingSource);
  },

  _abOnDataCacheLoaded(): void {
    this._abServerDataAccount = this.state.accountId;
    timestampedLog('[ab] [get] cache loaded');
    this._abMaybeRun('dataCacheLoaded');
  },

  _abOnDataUpdated(): void {
    abTakeFetched(this, 'dataUpdated');
  },

  _abOnDataLoaded(): void {
    const { accountId } = this.state;
    const { contacts, groups } = this._serverBook() ?? {};
    const age = Date.now() - this._abBootAt;
    timestampedLog(
      `[ab] [lifecycle] snapshot FETCHED for ${accountId} (${contacts?.length ?? '?'} contacts, ${groups?.length ?? '?'} groups, ${age} ms since launch)`,
    );
    void this._abLogPendingPut(accountId);
    void this._abDumpHistory();
    abTakeFetched(this, 'dataLoaded');
  },

  _abOnDataDeleted(event: AddressBookEvents['dataDeleted'][0]): void {
    void this._abApplyServerDelete(event);
  },

  /** Whether the groups may be trusted for a write: they are fetched first when they may be old. */
  async _abEnsureFreshGroups(purpose: string): Promise<boolean> {
    const age = Date.now() - this._abGroupsFreshAt;
    if (this._abGroupsFreshAt > 0 && age < GROUPS_FRESH_MS) return true;
    const book = this._serverBook();
    if (!book) return false;
    const stale = this._abGroupsStaleWhy ? `stale (${this._abGroupsStaleWhy})` : 'never fetched this session';
    const state = this._abGroupsFreshAt > 0 ? `${Math.round(age / 1000)}s old` : stale;
    timestampedLog(`[ab] [group] cached groups ${state} — fetching before ${purpose}`);
    return new Promise((answer) => {
      const stopWaiting = this.app.owned.after(REFRESH_WITHIN_MS, () => answer(false));
      book.refresh((error) => {
        stopWaiting();
        if (error) timestampedLog(`[ab] [group] fetch before ${purpose} failed: ${error.message}`);
        else this._abGroupsFreshAt = Date.now();
        answer(!error);
      });
    });
  },

  /** Other devices may have written since. */
  _abMarkGroupsStale(reason: string): void {
    if (this._abGroupsFreshAt === 0) return;
    this._abGroupsFreshAt = 0;
    this._abGroupsStaleWhy = reason;
    timestampedLog('[ab] [group] cached groups marked stale:', reason);
  },
});

function readyBlockers(root: Nuvra): string[] {
  const { accountId, addressBookServer, connection, contactsLoaded } = root.state;
  const isOurs = (account: string | null): boolean => account === accountId;
  const conditions: [boolean, string][] = [
    [Boolean(accountId), 'accountId=none'],
    [addressBookServer, `addressBookServer=${addressBookServer}`],
    [connection?.state === 'ready', `connection=${connection?.state ?? 'null'}`],
    [contactsLoaded, 'contactsLoaded=false'],
    [isOurs(root._contactsAccountId), `contactsAccountId=${root._contactsAccountId || 'none'}`],
    [isOurs(root._accountSettingId), `accountSettingId=${root._accountSettingId || 'none'}`],
    [isOurs(root._abServerDataAccount), `serverDataAccount=${root._abServerDataAccount || 'none'}`],
  ];
  return conditions.flatMap(([holds, blocker]) => (holds ? [] : blocker));
}

/** Whether a run may start. */
export const isReady = (root: Nuvra): boolean => readyBlockers(root).length === 0;

/** A server that takes the same writes again and again without keeping them is asked less and less often. */
const nextDelay = (root: Nuvra, ms: number): number =>
  root._abWriteRepeat === 0 ? ms : Math.min(ms * 2 ** root._abWriteRepeat, LONGEST_DELAY_MS);

function planRun(root: Nuvra, ms: number, edge: () => string): void {
  root._abIsRunPlanned = true;
  root._session.after(nextDelay(root, ms), () => {
    root._abIsRunPlanned = false;
    void run(root, edge());
  });
}

async function run(root: Nuvra, edge: string): Promise<void> {
  if (root._abReconcileRunning) {
    root._abRerunPending = true;
    return;
  }
  root._abReconcileRunning = true;
  const start = Date.now();
  const { _abNotifyThrottle: throttle, _abWrites: writes, _session: session } = root;
  const account = root.state.accountId;
  const isStale = (): boolean => !session.lasts;
  timestampedLog(`[ab] [lifecycle] applying the server addressbook (edge=${edge})`);
  throttle.suppress();
  writes.ofRun = [];
  let isComplete = false;
  try {
    isComplete = isReady(root) && (await apply(root, account, edge, isStale));
  } catch (error) {
    console.log('[ab] _abRunReconcile error', (error as Error).message);
  }
  const signature = (writes.ofRun ?? []).toSorted().join('|');
  const count = writes.ofRun?.length ?? 0;
  writes.ofRun = null;
  throttle.resume();
  root._abReconcileRunning = false;
  if (!isStale()) {
    noteSignature(root, signature);
    writeAfterConflict(root);
  }
  timestampedLog(`[ab] [lifecycle] applied in ${Date.now() - start}ms, ${count} write(s) issued`);
  if (isComplete && !root._abRerunPending && !isStale()) root._avatarOnAddressbookSettled();
  if (!root._abRerunPending) return;
  root._abRerunPending = false;
  if (!root._abIsRunPlanned) planRun(root, RERUN_MS, () => edge);
}

/** What the other device has written is here now: there is no reason to wait any longer. */
function writeAfterConflict(root: Nuvra): void {
  if (!root._abHasConflict) return;
  root._abHasConflict = false;
  void root._abFlushPendingPutBackoff();
}

function noteSignature(root: Nuvra, signature: string): void {
  root._abWriteRepeat = signature !== '' && signature === root._abLastPassSig ? root._abWriteRepeat + 1 : 0;
  root._abLastPassSig = signature;
  if (root._abWriteRepeat === 0) return;
  const seconds = Math.round(nextDelay(root, DEBOUNCE_MS) / 1000);
  timestampedLog(
    `[ab] backoff: identical write set repeated ${root._abWriteRepeat}x (server not persisting our writes?) — next pass in ${seconds}s`,
  );
}

/** Answers whether it got through all steps. */
async function apply(root: Nuvra, account: string, edge: string, isStale: () => boolean): Promise<boolean> {
  const stopped = (line: string): boolean => {
    if (isStale()) timestampedLog(`[ab] ${line} — account changed mid-pass`);
    return isStale();
  };
  await reconcilePass(root, isStale);
  if (stopped('reconcile aborted')) return false;
  if (root._abSnapshotAnomaly) {
    timestampedLog('[ab] snapshot anomaly active — skipping self-contact apply, migration and key escrow (no writes)');
    return false;
  }
  await applySelfContactFromServer(root);
  if (root._abFetchedAccount !== account) return false;
  try {
    await applyDeletedGroup(root);
  } catch (error) {
    timestampedLog('[trash] applying Deleted from the server failed:', (error as Error).message);
  }
  if (stopped('reconcile aborted')) return false;
  await migrateOnce(root, edge, isStale);
  if (stopped('key escrow skipped')) return false;
  await root._keyEscrowEnsure(account);
  return true;
}

function abTakeFetched(root: Nuvra, edge: string): void {
  const { accountId } = root.state;
  root._abGroupsFreshAt = Date.now();
  root._abServerDataAccount = accountId;
  root._abFetchedAccount = accountId;
  root._abLogOrigins(accountId);
  root._abMaybeRun(edge);
}
