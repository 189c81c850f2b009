import { bulkDeletes } from './bulkDelete';
import { chatOpened } from './chatOpened';
import { chatSelection } from './chatSelection';
import { chatSounds } from './chatSounds';
import { chatSwitches } from './chatSwitches';
import { contactPreviews } from './contactPreviews';
import { readingPages } from './conversation/conversationPage';
import { dayCounts, pins } from './conversation/dayCountsAndPins';
import { storedTexts } from './conversation/decryptStored';
import { loadingConversation } from './conversation/loadConversation';
import { shownList } from './conversation/shownList';
import { shownMessages } from './conversation/shownMessages';
import { storedPieces } from './conversation/storedPieces';
import { deletingHistory } from './deletingHistory';
import { deletingMessages } from './deletingMessages';
import { earlyReports } from './earlyReports';
import { handingOver } from './handingOver';
import { incomingChunks } from './incomingChunks';
import { messageMetadata } from './messageMetadata';
import { messageRows } from './messageRows';
import { messageStates } from './messageStates';
import { openingBodies } from './openBodies';
import { outgoingRows } from './outgoingRows';
import { ownDeviceMessages } from './ownDeviceMessages';
import { peerAddresses } from './peerAddresses';
import { pendingQueue } from './pendingQueue';
import { readingConversations } from './readingConversations';
import { readReceipts } from './readReceipts';
import { receivingMessages } from './receiveMessages';
import { resending } from './resend';
import { seenReceipts } from './seenReceipts';
import { sendingMessages } from './sendMessage';
import { serverRemovals } from './serverRemovals';
import { stagedFiles } from './stagedFiles';
import { storingIncoming } from './storeIncoming';
import { storingOwnCopies } from './storeOwnCopies';
import { systemMessages } from './systemMessages';
import { takenIds } from './takenIds';
import { unreadTotals } from './unreadTotals';
import { waitingTexts } from './waitingTexts';

export const messagingOperations = [
  bulkDeletes,
  chatOpened,
  chatSelection,
  chatSounds,
  chatSwitches,
  contactPreviews,
  dayCounts,
  deletingHistory,
  deletingMessages,
  earlyReports,
  handingOver,
  incomingChunks,
  loadingConversation,
  messageMetadata,
  messageRows,
  messageStates,
  openingBodies,
  outgoingRows,
  ownDeviceMessages,
  peerAddresses,
  pendingQueue,
  pins,
  readingConversations,
  readingPages,
  readReceipts,
  receivingMessages,
  resending,
  seenReceipts,
  sendingMessages,
  serverRemovals,
  shownList,
  shownMessages,
  stagedFiles,
  storedPieces,
  storedTexts,
  storingIncoming,
  storingOwnCopies,
  systemMessages,
  takenIds,
  unreadTotals,
  waitingTexts,
] as const;
