import { readingPages } from './conversationPage';
import { dayCounts, pins } from './dayCountsAndPins';
import { storedTexts } from './decryptStored';
import { firstGlance } from './firstGlance';
import { loadingConversation } from './loadConversation';
import { shownMessages } from './shownMessages';
import { storedPieces } from './storedPieces';
import { storedRowRepair } from './storedRowRepair';

export const syncOperations = [
  dayCounts,
  firstGlance,
  loadingConversation,
  pins,
  readingPages,
  shownMessages,
  storedPieces,
  storedRowRepair,
  storedTexts,
] as const;
