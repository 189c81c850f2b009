import { createRef } from 'react';
import type { TextInput } from 'react-native';
import { Belongings } from '../../foundation/belongings';
import type { ChatMessage } from '../../foundation/chatMessage';
import { lastAnswer } from '../../foundation/lastAnswer';
import type { MessageCategory, OrderBy, SortOrder } from './ChatBoxProps';
import type { MessageList } from './kit/MessageList';
import { notesByKind } from './messageNotes';
import { wantedMessages } from './messagePipeline';
import type { RowSettings } from './messageRows';

/** What the chat screen remembers beside its state: nothing here is drawn. */
export const chatFields = () => ({
  /** The screen is gone: work that ends later changes nothing. */
  ended: false,
  /** Listeners and timers that end with the screen. */
  owned: new Belongings(),
  chatListRef: createRef<MessageList<RowSettings>>(),
  textInputRef: createRef<TextInput>(),

  /** The other list that is on its way: until it is here, no other one shows. */
  _reload: null as object | null,
  /** What the date index was asked for: an answer to anything else comes too late. */
  _indexFor: null as object | null,
  /** Stops waiting for an earlier page. */
  _loadEarlierTimer: null as (() => void) | null,
  /** Transfers that were started because their rows came into view. */
  _fileViewKicked: new Set<string>(),

  // Both remember their last answer: the screen is drawn with every letter typed.
  _notes: lastAnswer(notesByKind),
  _filter: lastAnswer(
    (
      messages: readonly ChatMessage[],
      captions: ReadonlyMap<string, string>,
      category: MessageCategory | null,
      orderBy: OrderBy,
      sortOrder: SortOrder,
      searchString: string,
      period: string | null,
    ) => wantedMessages(messages, captions, { category, orderBy, sortOrder, searchString, period }),
  ),

  /** The message that gets the emoji chosen next. */
  _pendingReactionTarget: null as ChatMessage | null,
});

export type ChatFields = ReturnType<typeof chatFields>;
