import type { AddressBook } from '../nuvrartc/types';
import type { BookIndex } from './BookIndex';
import { FetchScheduler, SendThrottle } from './changeNotice';
import type { ContactWriter } from './ContactWriter';
import type { RetryQueue } from './RetryQueue';
import type { SeenContacts } from './SeenContacts';
import type { SeenMembers } from './SeenMembers';
import type { WriteTally } from './serverWrites';

export const addressBookFields = () => ({
  _abStamped: new WeakSet<AddressBook>(),
  /** "account step" of what happens once in a run of the app. */
  _abDoneOnce: new Set<string>(),
  /** Runs of the step that moves groups to their reserved ids, by account. */
  _abReservedIdTries: new Map<string, number>(),
  /** Migrated, or found migrated, in this run of the app. */
  _abMigratedAccounts: new Set<string>(),
  _abLoggedPendingPut: new Set<string>(),
  _abWriteReason: '',
  /** Stands before the writes in the log, "[migrate] ". */
  _abCtx: '',
  _abOriginTurn: Promise.resolve(),
});

export const addressBookOfAccount = () => ({
  /** The account to which the store of pictures is bound, "|", and whether the server keeps pictures. */
  _avatarBoundKey: null as string | null,
  /** The phone book was read, and its photos are with the contacts. */
  _avatarPhonebookRead: false,
  /** Whose contacts were declared settled last. */
  _abImportDoneForAccount: null as string | null,
  /** The server's own book has been seen since the sign-in: now it may be written to. */
  _abServerFetched: false,
  /** The server's last answer can't be right. */
  _abSnapshotAnomaly: false,
  /** Whose book was read, from the phone or from the server. */
  _abServerDataAccount: null as string | null,
  /** Whose book was fetched. */
  _abFetchedAccount: null as string | null,
  /** Every address in the server's book at the last run. */
  _abServerUriSet: new Set<string>() as ReadonlySet<string>,
  /** What the user has said of whom, by main number: empty unless some numbers stand there as they are dialled at home. */
  _abDescribedNumbers: new Map<string, readonly string[]>() as ReadonlyMap<string, readonly string[]>,
  /** All who come before the first book wait together. */
  _peopleAwaited: null as Promise<boolean> | null,
  _abIndex: null as { rules: unknown[]; index: BookIndex } | null,
  _abLastBlockers: null as string | null,
  _abPendingSource: '',
  _abIsRunPlanned: false,
  _abReconcileRunning: false,
  _abRerunPending: false,
  _abLastPassSig: '',
  /** Runs in a row that wrote the same. */
  _abWriteRepeat: 0,
  _abWritesReadyLast: null as boolean | null,
  /** While addresses move to an edited contact, on this phone. */
  _abAddressMoves: Promise.resolve(),
  _abWrites: { underway: 0, failed: 0, ofRun: null } as WriteTally,
  _abMadeQueue: null as RetryQueue | null,
  _abMadeWriter: null as ContactWriter | null,
  _abMadeSeenContacts: null as SeenContacts | null,
  _abMadeSeenMembers: null as SeenMembers | null,
  /** Addresses whose contacts a run has left alone, since their changes were on the way. */
  _abLeftAlone: new Set<string>(),
  _abMigratedMark: null as { acc: string; v: string } | null,
  /** Something was not written, since another device was faster. */
  _abHasConflict: false,
  _abGroupsFreshAt: 0,
  _abGroupsStaleWhy: null as string | null,
  /** What the migration is doing. */
  _abMigStep: '',
  _abMigDndActive: false,
  _stopSetupWatchdog: null as (() => void) | null,
  _stopFlushTimer: null as (() => void) | null,
  /** How often in a row the queue was not emptied, up to 3. */
  _abFlushBackoff: 0,
  _abNotifyThrottle: new SendThrottle(),
  _stopNotifyTimer: null as (() => void) | null,
  _abFetchScheduler: new FetchScheduler(),
  _stopFetchTimer: null as (() => void) | null,
  /** What other devices have named since the last fetch, for the log. */
  _abFetchWanted: { contacts: new Set<string>(), groups: new Set<string>(), truncated: false },
});
