import type { ChatBoxProps } from './ChatBoxProps';
import { chatOperations } from './chatOperations';
import { DEFAULT_PLACEHOLDER } from './chatState';
import { periodOf } from './datePills';

const TYPING_MS = 3000;

/** The screen follows what its owner hands it. */
export const propertySync = chatOperations({
  _syncStateFromProps(before: ChatBoxProps): void {
    if (this.props.selectedContact) {
      this._followMessages(before);
      this._followDraft();
      this._followFilters(before);
    }
    if (this._chatIsReadOnly() || this._isVoiceMemo) this.closeEmojiPicker();
    this._followTyping();
    this._followRecorder(before);
    const { appState, messagesCategoryFilter } = this.props;
    if (appState !== before.appState && appState !== 'active') this.exitFullScreen();
    if (messagesCategoryFilter !== before.messagesCategoryFilter) {
      this._fileViewKicked.clear(); // what is looked for may be fetched now
      this.setState({ selectedImages: [] });
    }
    // On the next turn the list has the message that is to be seen.
    if (this.props.chatScrollTrigger !== before.chatScrollTrigger) this.owned.after(0, this.scrollToBottom);
  },

  _followMessages({ contactMessages: before }: ChatBoxProps): void {
    const { contactMessages } = this.props;
    if (contactMessages === before) return;
    // Its newest pictures are here, and the others will follow.
    if (this._isGallery && this.state.messagesLoading && contactMessages.length > 0)
      this.setState({ messagesLoading: false });
    this._endLoadingEarlier();
    this._followFocus(before);
    if (this._choosesPeriod && contactMessages.length !== before.length) this._countDaysAgain();
    if (contactMessages.length > 0 && before.length === 0) this._firstMessagesCame();
  },

  _firstMessagesCame(): void {
    this.exitFocusMode();
    void this.props.confirmRead(this.props.selectedContact!.uri, 'initial_load');
  },

  /** Some filters ask for other messages than those that are loaded. */
  _followFilters(before: ChatBoxProps): void {
    const { messagesCategoryFilter, pinned, searchMessages, searchString } = this.props;
    if (searchString && searchString !== before.searchString) this.exitFocusMode();
    const isOtherPart = messagesCategoryFilter !== before.messagesCategoryFilter || pinned !== before.pinned;
    const endsPeriod = before.searchMessages && !searchMessages && this.state.dateYear !== null;
    if (!isOtherPart && !endsPeriod) return;
    const day = this._dayToShow;
    this._dayToShow = null;
    void this._reloadMessages(periodOf(day));
  },

  /** That somebody has stopped isn't always heard. */
  _followTyping(): void {
    const { isTyping } = this.props;
    this._stopTyping?.();
    if (isTyping) this._stopTyping = this.owned.after(TYPING_MS, () => this.setState({ isTyping: false }));
    if (isTyping !== this.state.isTyping) this.setState({ isTyping });
  },

  _followRecorder(before: ChatBoxProps): void {
    const { isAudioRecording, recordingFile } = this.props;
    if (isAudioRecording === before.isAudioRecording && recordingFile === before.recordingFile) return;
    const placeholder = isAudioRecording ? 'Recording audio...' : DEFAULT_PLACEHOLDER;
    this.setState({ placeholder: recordingFile ? 'Delete or send...' : placeholder });
  },
});
