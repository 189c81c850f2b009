import { firstGlance } from './firstGlance';
import { firstSync } from './firstSync';
import { journalContacts } from './journalContacts';
import { journalCursor } from './journalCursor';
import { journalMessages } from './journalMessages';
import { journalNews } from './journalNews';
import { journalNotices } from './journalNotices';
import { journalReads } from './journalReads';
import { journalReplay } from './journalReplay';
import { journalRequests } from './journalRequests';
import { journalRoads } from './journalRoads';
import { outgoingJournal } from './outgoingJournal';
import { refetching } from './refetch';
import { removedMessages } from './removedMessages';
import { sealedNotes } from './sealedNotes';
import { storedRowRepair } from './storedRowRepair';

export const syncOperations = [
  firstGlance,
  firstSync,
  journalContacts,
  journalCursor,
  journalMessages,
  journalNews,
  journalNotices,
  journalReads,
  journalReplay,
  journalRequests,
  journalRoads,
  outgoingJournal,
  refetching,
  removedMessages,
  sealedNotes,
  storedRowRepair,
] as const;
