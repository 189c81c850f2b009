import { bulkDeletes } from './bulkDelete';
import { callSignals } from './callSignals';
import { chatSounds } from './chatSounds';
import { contactPreviews } from './contactPreviews';
import { deletingHistory } from './deletingHistory';
import { deletingMessages } from './deletingMessages';
import { earlyReports } from './earlyReports';
import { handingOver } from './handingOver';
import { incomingChunks } from './incomingChunks';
import { messageMetadata } from './messageMetadata';
import { messageRows } from './messageRows';
import { messageStates } from './messageStates';
import { openingBodies } from './openBodies';
import { openChat } from './openChat';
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
import { unreadTotals } from './unreadTotals';
import { waitingTexts } from './waitingTexts';

export const messagingOperations = [
  bulkDeletes,
  callSignals,
  chatSounds,
  contactPreviews,
  deletingHistory,
  deletingMessages,
  earlyReports,
  handingOver,
  incomingChunks,
  messageMetadata,
  messageRows,
  messageStates,
  openChat,
  openingBodies,
  outgoingRows,
  ownDeviceMessages,
  peerAddresses,
  pendingQueue,
  readingConversations,
  readReceipts,
  receivingMessages,
  resending,
  seenReceipts,
  sendingMessages,
  serverRemovals,
  stagedFiles,
  storingIncoming,
  storingOwnCopies,
  systemMessages,
  unreadTotals,
  waitingTexts,
] as const;
