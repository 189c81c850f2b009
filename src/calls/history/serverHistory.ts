import type { Contact } from '../../contacts/contact';
import { withTag } from '../../contacts/contactTags';
import { isDeletedContact } from '../../contacts/deletionMarks';
import { asAcquaintance } from '../../contacts/strangers';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { chunkArray } from '../../foundation/chunkArray';
import { timestampedLog } from '../../foundation/log';
import { entriesOf, idsOf, newestOfEach, type ServerCallHistory, type ServerHistoryEntry } from './serverHistoryRules';

const APPLIED_AT_ONCE = 20;
const FIRST_IMPORT_MS = 6000;
/** The server has written a call down by then. */
const REFRESH_AFTER_MS = 5000;

/** What the server saw while this phone was off, or while another device had the call. */
export const serverHistory = operations({
  /** After a call, and after a time without the server, in which some may have come. Several in a row are asked about once. */
  _refreshHistoryLater(): void {
    this._cancelHistoryRefresh?.();
    this._cancelHistoryRefresh = this._session.after(REFRESH_AFTER_MS, () => {
      this.refreshAccountInfo({ force: true }).catch(() => undefined);
    });
  },

  /** Null when this phone has never got one for the account. */
  _takeStoredHistory(ids: string | null): void {
    if (ids) timestampedLog('[history] hydrated server_call_history cache from SQL,', ids.length, 'bytes');
    this._serverCallHistoryCache = ids;
    if (ids !== null) this._serverHistory.oldCalls = new Set(ids.split(','));
  },

  /** Runs never overlap; of those that come meanwhile, the newest waits. */
  async processServerCallHistory(history: ServerCallHistory): Promise<void> {
    const state = this._serverHistory;
    if (state.isRunning) {
      state.queued = history;
      return;
    }
    state.isRunning = true;
    for (let next: ServerCallHistory | null = history; next; next = state.queued) {
      state.queued = null;
      try {
        await this._processServerCallHistoryImpl(next);
      } catch (error) {
        timestampedLog('[history] failed:', error);
      }
      if (state !== this._serverHistory) return; // the account has left
    }
    state.isRunning = false;
  },

  async _processServerCallHistoryImpl(history: ServerCallHistory): Promise<void> {
    const session = this._session;
    const state = this._serverHistory;
    const ids = idsOf(history);
    state.last = history;
    if (ids === this._serverCallHistoryCache) return;
    const missing = historyWaitsFor(this);
    if (missing) {
      state.held = history;
      return timestampedLog('[history] waits:', missing);
    }
    state.held = null;
    state.oldCalls ??= new Set(ids.split(','));
    const { oldCalls } = state;
    const known = new Set(this._serverCallHistoryCache?.split(','));
    const entries = entriesOf(history, this._callPeer);
    const noted = await this.saveCallSystemMessages(entries.filter(({ sessionId }) => !known.has(sessionId)));
    const kept = newestOfEach(entries, known);
    if (!session.lasts || (kept.length === 0 && this._serverCallHistoryCache !== null)) return;
    await this.saveHistory(kept, new Set([...noted].filter((id) => !oldCalls.has(id))));
    if (!session.lasts) return;
    this._serverCallHistoryCache = ids;
    const values = [ids, this.state.accountId];
    await this.ExecuteQuery('update accounts set server_call_history = ? where account = ?', values);
  },

  /** `fresh`: the calls that are news to the user. Nobody hears again of a missed one that was seen. */
  async saveHistory(entries: readonly ServerHistoryEntry[], fresh: ReadonlySet<string>): Promise<void> {
    const session = this._session;
    let updated = 0;
    for (const some of chunkArray([...entries], APPLIED_AT_ONCE)) {
      for (const entry of some) {
        if (!session.lasts) return;
        if (await applyServerCall(this, entry, fresh.has(entry.sessionId))) updated += 1;
      }
      await new Promise<void>((next) => this._session.after(0, next)); // long histories don't hold up the screen
    }
    timestampedLog('[history] contacts updated:', updated, 'skipped:', entries.length - updated);
  },

  /** Contacts are there, or have settled. */
  _onContactsReady(): void {
    const state = this._serverHistory;
    const { held } = state;
    if (!held || this.unmounted) return;
    state.held = null;
    this._session.after(0, () => void this.processServerCallHistory(held));
  },

  /** Contacts of the sign-in have settled: a little later, all calls find theirs. */
  _finishFirstHistory(): void {
    this._onContactsReady();
    const state = this._serverHistory;
    if (state.isFirstImportAwaited) return;
    state.isFirstImportAwaited = true;
    this._session.after(FIRST_IMPORT_MS, () => void importAgain(this));
  },
});

function withServerCall(
  contact: Contact,
  entry: ServerHistoryEntry,
  { countsAsUnread, isMissed }: { countsAsUnread: boolean; isMissed: boolean },
  isRoom: boolean,
): Partial<Contact> | null {
  const { direction, displayName, duration, media, sessionId, startedAt } = entry;
  const { lastCallTimestamp, name, tags, timestamp, unread } = contact;
  const isLatest = !lastCallTimestamp || (startedAt !== null && startedAt > lastCallTimestamp);
  const known = direction === 'outgoing' ? asAcquaintance({ ...contact, direction }, 'saveHistory') : null;
  if (!isLatest && !isMissed) return known;
  const marked = withTag(tags, 'calls');
  return {
    ...known,
    tags: isMissed ? withTag(marked, 'missed') : marked,
    ...(countsAsUnread && { unread: [...new Set([...unread, sessionId])] }),
    ...(startedAt && startedAt > timestamp && { timestamp: startedAt }),
    ...(!name && displayName && { name: displayName }),
    ...(isLatest && {
      direction,
      lastCallId: sessionId,
      lastCallDuration: duration,
      lastCallMedia: isRoom ? ['audio', 'video', 'chat'] : media,
      conference: isRoom,
      lastCallTimestamp: startedAt ?? lastCallTimestamp,
    }),
  };
}

function historyWaitsFor(root: Nuvra): string | null {
  const { accountId, allContacts, contactsLoaded } = root.state;
  if (root._syncCursorHydratedFor !== accountId) return 'the account is not read';
  if (!contactsLoaded) return 'contacts are not loaded';
  if (allContacts.length === 0) return 'there are no contacts';
  return root._abImportDoneForAccount === accountId ? null : 'the address book has not settled';
}

async function applyServerCall(root: Nuvra, entry: ServerHistoryEntry, isNew: boolean): Promise<boolean> {
  const { direction, duration, remoteParty, sessionId, startedAt, uri } = entry;
  if (root.isBlockedUri(uri) || (direction === 'incoming' && root._refusalOf(remoteParty))) return false;
  const known = root.lookupContact(uri);
  if (!known) return false;
  if (isDeletedContact(known)) {
    if (!startedAt) return false;
    await root._reviveDeletedContactForActivity(uri, startedAt.getTime(), 'call (history)');
  }
  const contact = root.lookupContact(uri); // reviving may have replaced it
  if (!contact || isDeletedContact(contact)) return false;
  const isMissed =
    isNew && direction === 'incoming' && !duration && !root._wasDeclinedNotMissed(sessionId) && sessionId !== '';
  const { missedCalls } = root.state;
  if (isMissed && !missedCalls.includes(sessionId)) root.setState({ missedCalls: [...missedCalls, sessionId] });
  const countsAsUnread = isMissed && root._serverHistory.isFirstImportOver;
  const isRoom = root._abRules.isConferenceUri(uri);
  const displayName = entry.displayName && root._abRules.conferenceName(entry.displayName, uri);
  const change = (present: Contact): Partial<Contact> | null =>
    withServerCall(present, { ...entry, displayName }, { isMissed, countsAsUnread }, isRoom);
  const isChanged = await root.changeContact(contact.id, change, 'saveHistory');
  const room = isRoom && !root._abRules.isConferenceAnomaly(uri) && root.contactIndex.get(contact.id);
  if (room && !room.remote_id) void root._abReplicateToServer(room); // rooms are the same on all devices
  return isChanged;
}

async function importAgain(root: Nuvra): Promise<void> {
  const state = root._serverHistory;
  root._serverCallHistoryCache = null;
  if (state.last) await root.processServerCallHistory(state.last);
  state.isFirstImportOver = true;
}
