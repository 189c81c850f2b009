import type { ChatMessage } from '../foundation/chatMessage';
import { Turns } from '../foundation/turns';
import type { ConversationFilter } from './conversation/conversationQuery';
import type { IncomingText } from './incomingChunks';
import type { LongText } from './longTexts';

export const messagingFields = () => ({
  /** What the badge and the phone's own counts were last set to. */
  _lastUnreadSnapshot: {} as Record<string, number>,
  _lastUnreadTotal: 0,
  /** Files that are being put where they leave from, also for accounts that are not signed in any more. */
  _stagingTurns: new Turns(),
  incoming_sound_ts: null as number | null,
  outgoing_sound_ts: null as number | null,
});

/** What the user has begun to write to somebody. */
export interface Draft {
  text: string;
  replyingTo: ChatMessage | null;
  /** What a call has taken from the screen: files that were picked, and the message that was being edited. */
  interrupted?: {
    message: ChatMessage | null;
    sharingAssets: readonly { uri: string }[];
    sharingMessages: readonly ChatMessage[];
    fullSize: boolean;
  };
}

export const messagingOfAccount = () => ({
  /** By the other side's address in lower case, and edited texts by the id of their message. */
  _drafts: new Map<string, Draft>(),
  /** Of the open chat, by id. */
  contactMessageIndex: {} as Record<string, ChatMessage>,
  /** What each conversation was last asked for, by address. */
  _conversationLoads: new Map<string, ConversationFilter>(),
  /** Whose messages were read last. */
  _loadedChat: null as string | null,
  /** Messages that have gone since the last reading of a conversation began: what was read of them is old. */
  _removedWhileReading: new Set<string>(),
  messagesConfirmedRead: new Set<string>(),
  /** Receipts on their way; false for those that got lost. */
  _tellings: new Set<Promise<boolean>>(),
  /** By peer. */
  _conversationTurns: new Turns(),
  /** What the unread totals do only once until the app leaves the foreground. */
  _orphanReconcileDoneThisForeground: false,
  _iosBadgeSyncedThisForeground: false,
  mustPlayIncomingSoundAfterSync: false,
  _conversationRemoveFloor: null as number | null,
  /** By address in lower case. */
  _removingConversations: new Set<string>(),
  /** Requests of this run: they come by several roads. */
  _appliedBulkDeletes: new Set<string>(),

  _accountKnown: null as Promise<unknown> | null,
  /** By the ids of the parts. */
  _chunkPartToVisible: new Map<string, LongText>(),
  /** Texts that were just written, and the addresses that the user gave: stored telephone numbers lose their domain. */
  _newTexts: new Map<string, string>(),
  /** What the server has of the texts that still count as waiting. */
  _textsUnderway: new Map<string, 'sent' | 'answered'>(),
  /** Where texts stand that came later than others were written, by the time that their writers gave them. */
  _movedTexts: new Map<number, number>(),
  /** The times of messages that their senders have taken back in this run. */
  _freedPlaces: new Set<number>(),
  /** What the user has sent from other devices, and is still being stored here. */
  _ownCopiesUnderway: new Set<Promise<void>>(),
  /** Messages that the user has deleted in this run: what is just being sealed must not leave any more. */
  _takenBack: new Set<string>(),
  _textsWait: false,
  _sendingTexts: false,
  _pendingReadyFlushArmed: false,
  /** How often the server has said "not now" since it last took a message. */
  _sendsRefused: 0,
  _sendsAgain: false,
  _sendPendingRunning: false,

  /** Texts whose pieces still arrive, live or from the journal, by sender and group. */
  _chunkBuffers: new Map<string, IncomingText>(),
  /** Ids of long texts of which some pieces have not come. */
  _textsWithGaps: new Set<string>(),

  /** By sender in lower case, when they last heard that the account has another key. */
  _toldNewKey: new Map<string, number>(),
});
