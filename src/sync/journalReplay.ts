import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { JournalEntry } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import type { JournalMessage } from './journalMessages';
import { journalRemovals } from './journalOperations';
import { journalPages } from './journalPages';
import type { JournalSync } from './journalRequests';
import { type RemovalTimes, removedConversations } from './removalNotes';
import { UnfinishedTexts } from './unfinishedTexts';

const BANNER_MS = 10_000;

/** What applying the pages needs to know, and finds out. */
export interface Replay {
  account: string;
  /** By address, the last removal of the conversation on any device. */
  lastRemovals: RemovalTimes;
  readUntil: JournalSync['readUntil'];
  /** Ids of entries that are stored already, with the size of their content in bytes. */
  stored: Map<string, number>;
  /** By contact: of the user's devices the last one that was told to answers by itself. */
  autoAnswers: Map<string, string>;
  unfinished: UnfinishedTexts;
  /** Messages that are here take what comes of them. */
  isRenewing: boolean;
  /** Conversations with a new message, and whether any was written by the other side. */
  news: Map<string, boolean>;
  /** Contacts who had newer messages already than some that were missed. */
  overtaken: Set<Contact>;
  entriesApplied: number;
  /** On a new phone, the notes that say to whom recordings belong wait for the key, but only once. */
  keysKnown: Promise<unknown> | null;
}

/** Applies the kept pages, so that this phone shows what the account's other devices show. Doing it twice changes nothing. */
export const journalReplay = operations({
  async _syncConversations(sync: JournalSync): Promise<void> {
    // Without contacts everybody would look new: the pages stay for the next time, and this one is not complete.
    if (!(await this.waitForContactsLoaded())) throw new Error('The contacts are not loaded');
    const pages = await journalPages.list(sync.account);
    if (pages.length === 0 || !this._isSignedIn(sync.account)) return;
    const session = this._session;
    this._journalBulk = true;
    this.setState({ syncConversations: true, syncPercentage: 0 });
    try {
      const replay = await beginReplay(this, sync);
      for (const path of pages) {
        const entries = await journalPages.read(path);
        if (entries.length > 0) sync.isAtEnd = await applyEntries(this, replay, entries);
        if (!this._isSignedIn(sync.account)) return;
        await journalPages.remove(path);
        replay.entriesApplied += entries.length;
        showProgress(this, replay.entriesApplied / sync.entriesFetched);
        await this._yieldToEventLoop();
      }
      await endReplay(this, replay);
    } finally {
      if (session.lasts) {
        this._journalBulk = false;
        this.setState({ syncConversations: false, syncPercentage: 100 });
      }
    }
  },

  /** Answers whether all of it is settled. */
  async _applyPage(replay: Replay, page: JournalEntry[]): Promise<boolean> {
    const entries = await this._withIdsHere(page);
    this._noteReads(replay, entries); // of a page that was left from an earlier run
    await this._lookUpStored(replay, entries);
    // Notes on recordings come first: they say where the recordings belong.
    for (const entry of entries) await this._placeRecording(replay, entry);
    this._endJournalMeetings(entries);
    const kept = entries.filter((entry) => this._isKept(entry));
    const complete = await this._readJournalMessages(replay, kept);
    let messages: JournalMessage[] = [];
    for (const entry of entries) {
      const message = complete.get(entry);
      if (message) messages.push(message);
      const remove = journalRemovals.get(entry.contentType);
      if (!remove) {
        this._takeNotice(entry);
        continue;
      }
      await this._takeJournalMessages(replay, messages);
      messages = [];
      if (this._isSignedIn(replay.account)) await remove(this, entry, replay);
    }
    await this._takeJournalMessages(replay, messages);
    await this._followReads(replay, entries);
    if (!this._isSignedIn(replay.account)) return false;
    await this._takePublicKeys(entries);
    if (!this._isSignedIn(replay.account)) return false; // the next account has a cursor of its own
    const lastHere = replay.unfinished.lastBefore(entries);
    const last = lastHere && page[entries.indexOf(lastHere)]; // as the server knows it
    const { lastSyncId, lastSyncTimestamp } = this.state;
    await this.saveLastSyncId(last?.id ?? lastSyncId, true, last?.time ?? lastSyncTimestamp);
    return last === page.at(-1);
  },

  /** In the open chat. */
  async _showNews(news: ReadonlyMap<string, boolean>): Promise<void> {
    const { selectedContact } = this.state;
    const shown = [...news].filter(([peer]) => this._isOpenChat(peer));
    if (!selectedContact || shown.length === 0) return;
    const isIncoming = shown.some(([, fromPeer]) => fromPeer);
    if (isIncoming) this.mustPlayIncomingSoundAfterSync = true;
    await this.getMessages(selectedContact, { origin: 'journal' });
    if (isIncoming) void this.confirmRead(selectedContact.uri, 'incoming_message');
  },
});

function showProgress(root: Nuvra, part: number): void {
  root.setState({ syncPercentage: Math.min(100, Math.round(part * 100)) }); // pages of an earlier run come on top
}

async function beginReplay(root: Nuvra, { account, readUntil, reads }: JournalSync): Promise<Replay> {
  await root._takeOverDeleted(account);
  const replay: Replay = {
    account,
    lastRemovals: await removedConversations.load(account),
    readUntil,
    stored: new Map(),
    autoAnswers: new Map(),
    unfinished: new UnfinishedTexts(),
    isRenewing: root._renewingMessages,
    news: new Map(),
    overtaken: new Set(),
    entriesApplied: 0,
    keysKnown: null,
  };
  root._noteReads(replay, reads);
  return replay;
}

/** An entry that can't be handled is passed over alone: it must not stop those after it, and would at each start. */
async function applyEntries(root: Nuvra, replay: Replay, entries: JournalEntry[]): Promise<boolean> {
  try {
    return await root._applyPage(replay, entries);
  } catch (error) {
    if (!isFaultOfContent(error)) throw error;
    if (entries.length === 1) {
      timestampedLog('[journal]', entries[0]!.id, 'can not be handled:', error.message);
      return true;
    }
  }
  const middle = Math.ceil(entries.length / 2);
  await applyEntries(root, replay, entries.slice(0, middle));
  return applyEntries(root, replay, entries.slice(middle));
}

/** What the code can't do with a value fails this way; the database and the files fail otherwise. */
const isFaultOfContent = (error: unknown): error is Error =>
  [TypeError, RangeError, SyntaxError, URIError].some((kind) => error instanceof kind);

async function endReplay(root: Nuvra, replay: Replay): Promise<void> {
  for (const note of replay.autoAnswers.values()) root.handleMessageMetadata(replay.account, note);
  await root._renewOvertakenPreviews(replay);
  if (!root._isSignedIn(replay.account)) return;
  void root._openNewestTexts(); // the key may have come after their page
  await root._showNews(replay.news);
  if (replay.entriesApplied > 0 && root._isSignedIn(replay.account)) showStorageBanner(root);
}

/** Once after each sign-in. */
function showStorageBanner(root: Nuvra): void {
  if (root._storageBannerShown) return;
  root._storageBannerShown = true;
  root.setState({ storageUpToDateBanner: true });
  root._storageBannerTimeoutId = phone.timers.after(BANNER_MS, () => root.setState({ storageUpToDateBanner: false }));
  root._session.add(() => phone.timers.cancel(root._storageBannerTimeoutId));
}
