import type { ReactNode } from 'react';
import { darkMode } from '../../core/ui/darkMode';
import { shortSide } from '../../core/ui/screen';
import { isConferenceUri } from '../../foundation/addresses';
import type { ChatMessage } from '../../foundation/chatMessage';
import { phone } from '../../platform/phone';
import { Bubble } from './bubbles/Bubble';
import { bubbleFacts, bubblePropsAreEqual } from './bubbles/bubbleFacts';
import type { ChatRow, MediaSettings, RowSettings } from './bubbles/chatRow';
import { DayLine } from './bubbles/DayLine';
import { SwipeReplyRow } from './bubbles/SwipeReplyRow';
import { SystemLine } from './bubbles/SystemLine';
import { chatOperations } from './chatOperations';

const noMessages: ReadonlyMap<string, ChatMessage> = new Map();

export const messageRows = chatOperations({
  _rowSettings(): RowSettings {
    const { localOwnerCoordsByMid, locationData, orderBy, searchString, selectedContact, shareRows, transferProgress } =
      this.props;
    const { audioDurations, dateYear, focusedMessageId, fullSize, replyingTo } = this.state;
    const canReply = !this._chatIsReadOnly();
    const messagesById = this._byId(this.filteredMessages);
    const answered = replyingTo?._id;
    return {
      palette: darkMode.getTheme(),
      shortSide: shortSide(),
      orderBy,
      dayLines: orderBy === 'size' || dateYear ? 'none' : searchString ? 'jumps' : 'names',
      today: new Date().toDateString(),
      peer: selectedContact,
      isRoom: isConferenceUri(this._peerAddress()),
      canReply,
      replyTargetId: canReply && answered && messagesById.has(answered) ? answered : null,
      focusedMessageId,
      fullSize,
      messagesById,
      quotedById: searchString ? noMessages : this._quotedById(this.props.quotedMessages),
      replyMessages: this.replyMessages,
      mediaLabels: this.mediaLabels,
      imageGroups: this.bursts.imageGroups,
      media: this._mediaOfRows(),
      audioDurations,
      transferProgress,
      locationData,
      localOwnerCoordsByMid,
      mirrorRole: this.props.activeRemoteSharesByUri[this._peerAddress()]?.role ?? null,
      shareRows,
      names: `${this.props.myDisplayName}, ${this._peerName()}`,
      hasBeenSeen: this.state.renderedMessageIds,
    };
  },

  _mediaOfRows(): MediaSettings {
    const { imageAspectRatios, selectedImages, thumbnailGridSize, videoMetaCache } = this.state;
    return this._mediaSettings(
      imageAspectRatios,
      this.mediaRotations,
      videoMetaCache,
      thumbnailGridSize,
      selectedImages,
    );
  },

  /** Of the pictures sent in a burst, only the first: it shows them all. */
  _visibleRows(messages: readonly ChatMessage[]): readonly ChatMessage[] {
    return this._withoutFolded(messages, this.bursts.groupOfImage);
  },

  shouldUpdateMessage(before: ChatRow, now: ChatRow): boolean {
    const around = ['dayLines', 'today', 'canReply'] as const;
    return (
      around.some((name) => before[name] !== now[name]) || !bubblePropsAreEqual(bubbleFacts(before), bubbleFacts(now))
    );
  },

  renderDay(row: ChatRow): ReactNode {
    return <DayLine row={row} onJump={this._goToDay} />;
  },

  /** From something found to all that was said on its day. */
  _goToDay(day: string): void {
    phone.keyboard.dismiss();
    this.props.clearMessageSearch();
    this._selectPeriod(day);
  },

  renderMessage(row: ChatRow): ReactNode {
    return row.currentMessage.system ? this.renderSystemMessage(row) : this.renderMessageRow(row);
  },

  renderSystemMessage({ currentMessage: message, palette }: ChatRow): ReactNode {
    return <SystemLine message={message} isDark={palette.isDark} onCall={this._callRecordOf(message)} />;
  },

  /** Opens what is known of the call that a line is about. */
  _callRecordOf({ direction, metadata }: ChatMessage): (() => void) | null {
    const { openCallTrace, openQosSummary } = this.props;
    const [qos, trace] = [metadata['qos'], metadata['trace']];
    if (isOfCall(qos)) return () => void openQosSummary({ ...qos, direction });
    return isOfCall(trace) ? () => void openCallTrace(trace) : null;
  },

  renderBubble(row: ChatRow): ReactNode {
    return (
      <Bubble
        {...row}
        renderMessageText={this.renderMessageText}
        onPress={this.onMessagePress}
        onLongPress={this.onLongMessagePress}
        scrollToMessage={this.goToMessage}
        {...(!row.isRoom && { onResend: this.resendFailedMessage })}
      />
    );
  },

  renderMessageRow(row: ChatRow): ReactNode {
    const { canReply, currentMessage: message } = row;
    const bubble = this.renderBubble(row);
    if (!canReply || message.metadata.preview) return bubble;
    return (
      <SwipeReplyRow onReply={() => this.replyMessage(message)} onHaptic={() => phone.sounds.vibrate(10)}>
        {bubble}
      </SwipeReplyRow>
    );
  },
});

const isOfCall = (record: unknown): record is Record<string, unknown> =>
  !!(record as { callid?: unknown } | undefined)?.callid;
