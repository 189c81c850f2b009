import type { JournalEntry } from '../../nuvrartc/types';
import { resolves, standIns } from './standIn';

export const pendingSync = standIns({
  /** Notes which meetings a page of the journal ends, before anything else of it is applied. */
  _endJournalMeetings: resolves<(entries: JournalEntry[]) => Promise<void>>(),
  /** For what a peer has sent. Signals leave no row, so the journal brings them again and again. */
  _storeJournalLocation: resolves<(entry: JournalEntry) => Promise<void>>(),
});
