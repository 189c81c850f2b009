import { readingPages } from './conversationPage';
import { dayCounts, pins } from './dayCountsAndPins';
import { storedTexts } from './decryptStored';
import { firstGlance } from './firstGlance';
import { firstSync } from './firstSync';
import { journalContacts } from './journalContacts';
import { journalCursor } from './journalCursor';
import { journalMessages } from './journalMessages';
import { journalNews } from './journalNews';
import { journalNotices } from './journalNotices';
import { journalOperations } from './journalOperations';
import { journalReads } from './journalReads';
import { journalReplay } from './journalReplay';
import { journalRequests } from './journalRequests';
import { journalRoads } from './journalRoads';
import { loadingConversation } from './loadConversation';
import { outgoingJournal } from './outgoingJournal';
import { refetching } from './refetch';
import { sealedNotes } from './sealedNotes';
import { shownMessages } from './shownMessages';
import { storedPieces } from './storedPieces';
import { storedRowRepair } from './storedRowRepair';

export const syncOperations = [
  dayCounts,
  firstGlance,
  firstSync,
  journalContacts,
  journalCursor,
  journalMessages,
  journalNews,
  journalNotices,
  journalOperations,
  journalReads,
  journalReplay,
  journalRequests,
  journalRoads,
  loadingConversation,
  outgoingJournal,
  pins,
  readingPages,
  refetching,
  sealedNotes,
  shownMessages,
  storedPieces,
  storedRowRepair,
  storedTexts,
] as const;
