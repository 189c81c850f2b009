import { createRef } from 'react';
import type { TextInput } from 'react-native';
import { Belongings } from '../../foundation/belongings';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { MessageCategory } from './ChatBoxProps';
import type { MessageList } from './kit/MessageList';
import type { RowSettings } from './messageRows';

/** What the chat screen remembers beside its state: nothing here is drawn. */
export const chatFields = () => ({
  /** The screen is gone: work that ends later changes nothing. */
  ended: false,
  /** Listeners and timers that end with the screen. */
  owned: new Belongings(),
  chatListRef: createRef<MessageList<RowSettings>>(),
  textInputRef: createRef<TextInput>(),

  /** The list that was loaded when another one was asked for: ignored until a new one comes. */
  _staleContactMessages: null as readonly ChatMessage[] | null,
  /** The category that was asked for last. */
  _categoryRequested: undefined as MessageCategory | null | undefined,
  /** The next change of category keeps the selected day. */
  _suppressNextCategoryReset: false,
  /** Each stops its own wait. */
  _messagesLoadingTimer: null as (() => void) | null,
  _loadEarlierTimer: null as (() => void) | null,
  /** Counts the questions for the date index: only the last one's answer counts. */
  _dateIndexSeq: 0,
  /** Transfers that were started because their rows came into view. */
  _fileViewKicked: new Set<string>(),

  /** The message that gets the emoji chosen next. */
  _pendingReactionTarget: null as ChatMessage | null,
});

export type ChatFields = ReturnType<typeof chatFields>;
