import { createRef } from 'react';
import type { TextInput } from 'react-native';
import type { Contact } from '../../contacts/contact';
import { Belongings } from '../../foundation/belongings';
import type { ChatMessage } from '../../foundation/chatMessage';
import { lastAnswer } from '../../foundation/lastAnswer';
import { mediaSettings, type RowSettings } from './bubbles/chatRow';
import type { ImageSize } from '../../platform/images';
import type { MessageCategory } from './ChatBoxProps';
import { conversation } from './conversation';
import { pillsOf } from './datePills';
import type { MessageList } from './kit/MessageList';
import { asTheyAre, messagesById, withoutFolded } from './messageLookups';
import { notesByKind } from './messageNotes';
import { pictureBursts } from './pictureBursts';
import { wantedBy, wantedMessages } from './messagePipeline';

/** What the chat screen remembers beside its state: nothing here is drawn. */
export const chatFields = () => ({
  /** Listeners and timers that end with the screen. */
  owned: new Belongings(),
  chatListRef: createRef<MessageList<RowSettings>>(),
  textInputRef: createRef<TextInput>(),

  /** The last question for another part of the conversation, and for its date index: earlier answers don't count. */
  _reload: null as object | null,
  _indexFor: null as object | null,
  /** A gallery was left for the day of one of its pictures. */
  _dayToShow: null as string | null,
  _filterReport: null as string | null,
  /** Each stops its own wait. */
  _loadEarlierTimer: null as (() => void) | null,
  _stopTyping: null as (() => void) | null,
  _stopCounting: null as (() => void) | null,
  /** Transfers that were started because their rows came into view. */
  _fileViewKicked: new Set<string>(),

  /** When the list was scrolled last, and what was measured since. */
  _movedAt: 0,
  _measuredPictures: new Map<string, { message: ChatMessage; size: ImageSize }>(),
  _keptDimensions: new Set<string>(),
  /** The first one is in hand. */
  _videosWithoutStill: [] as ChatMessage[],
  _triedStills: new Set<string>(),
  _measuredSounds: new Set<string>(),
  _audioToggleAt: 0,

  // These remember their last answer: the screen is drawn with every letter typed.
  _notes: lastAnswer(notesByKind),
  _conversation: lastAnswer(conversation),
  _indexOf: lastAnswer((contact: Contact, category: MessageCategory | null, pinned: boolean) => ({
    contact,
    category,
    pinned,
  })),
  _pillsOf: lastAnswer(pillsOf),
  _wanted: lastAnswer(wantedBy),
  _wantedMessages: lastAnswer(wantedMessages),
  _byId: lastAnswer(messagesById),
  _quotedById: lastAnswer(messagesById),
  _listedById: lastAnswer(messagesById),
  _viewableById: lastAnswer(messagesById),
  _withoutFolded: lastAnswer(withoutFolded),
  _burstsOf: lastAnswer(pictureBursts),
  _mediaSettings: lastAnswer(mediaSettings),
  _asTheyAre: lastAnswer(asTheyAre),

  /** The message that gets the emoji chosen next. */
  _pendingReactionTarget: null as ChatMessage | null,
  /** The last question for pictures or videos: earlier answers don't count. */
  _pick: null as object | null,
  /** Picked files that are being handed over. */
  _sharing: null as readonly ChatMessage[] | null,
});

export type ChatFields = ReturnType<typeof chatFields>;
