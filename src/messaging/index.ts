import { chatSounds } from './chatSounds';
import { incomingChunks } from './incomingChunks';
import { journalCursor } from './journalCursor';
import { messageRows } from './messageRows';
import { messageStates } from './messageStates';
import { openChat } from './openChat';
import { outgoingRows } from './outgoingRows';
import { peerAddresses } from './peerAddresses';
import { pendingQueue } from './pendingQueue';
import { resending } from './resend';
import { handingOver, sendingMessages } from './sendMessage';
import { stagedFiles } from './stagedFiles';
import { systemMessages } from './systemMessages';
import { waitingTexts } from './waitingTexts';

export const messagingOperations = [
  chatSounds,
  handingOver,
  incomingChunks,
  journalCursor,
  messageRows,
  messageStates,
  openChat,
  outgoingRows,
  peerAddresses,
  pendingQueue,
  resending,
  sendingMessages,
  stagedFiles,
  systemMessages,
  waitingTexts,
] as const;
