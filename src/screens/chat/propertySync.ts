import { isSameContact } from '../home/homeRules';
import type { ChatBoxProps } from './ChatBoxProps';
import { chatOperations } from './chatOperations';
import { DEFAULT_PLACEHOLDER, firstComposing } from './chatState';
import { NO_PERIOD, periodOf } from './datePills';

const TYPING_MS = 3000;

/** The screen follows what its owner hands it. */
export const propertySync = chatOperations({
  _syncStateFromProps(before: ChatBoxProps): void {
    const { gettingSharedAsset, isTyping, selectedContact } = this.props;
    // Every message brings another record of the same contact: only another person ends what the user has begun.
    const isOther = !isSameContact(selectedContact, before.selectedContact);
    if (isOther) this.resetContact();
    if (selectedContact) {
      this._followMessages(before, isOther);
      this._followFilters(before);
    }
    if (gettingSharedAsset !== before.gettingSharedAsset) this.setState({ gettingSharedAsset: !!gettingSharedAsset });
    if (isTyping) this._showTyping();
    this._followRecorder(before);
    // On the next turn the list has the message that is to be seen.
    if (this.props.chatScrollTrigger !== before.chatScrollTrigger) this.owned.after(0, this.scrollToBottom);
  },

  /** What was written for one person must not go to another. */
  resetContact(): void {
    if (this.state.sharingMessages.length > 0) this.props.contactStopShare();
    this._fileViewKicked.clear();
    this._reload = null;
    this.setState(({ visit }) => ({
      ...firstComposing,
      ...NO_PERIOD,
      visit: visit + 1,
      justSent: [],
      messagesLoading: false,
    }));
    this.exitFocusMode();
    this._leaveFullScreen();
  },

  _followMessages({ contactMessages: before }: ChatBoxProps, isOther: boolean): void {
    const { contactMessages } = this.props;
    if (contactMessages === before) return;
    this._endLoadingEarlier();
    this._followFocus(before);
    if (contactMessages.length > 0 && (isOther || before.length === 0)) this._firstMessagesCame();
  },

  _firstMessagesCame(): void {
    this.exitFocusMode();
    void this.props.confirmRead(this.props.selectedContact!.uri, 'initial_load');
  },

  /** Some filters ask for other messages than those that are loaded. */
  _followFilters(before: ChatBoxProps): void {
    const { messagesCategoryFilter, pinned, searchMessages } = this.props;
    const isOtherPart = messagesCategoryFilter !== before.messagesCategoryFilter || pinned !== before.pinned;
    const endsPeriod = before.searchMessages && !searchMessages && this.state.dateYear !== null;
    if (!isOtherPart && !endsPeriod) return;
    const day = this._dayToShow;
    this._dayToShow = null;
    void this._reloadMessages(periodOf(day));
  },

  _showTyping(): void {
    this.setState({ isTyping: true });
    this._stopTyping?.();
    this._stopTyping = this.owned.after(TYPING_MS, () => this.setState({ isTyping: false }));
  },

  _followRecorder(before: ChatBoxProps): void {
    const { isAudioRecording, recordingFile } = this.props;
    if (isAudioRecording === before.isAudioRecording && recordingFile === before.recordingFile) return;
    const placeholder = isAudioRecording ? 'Recording audio...' : DEFAULT_PLACEHOLDER;
    this.setState({ placeholder: recordingFile ? 'Delete or send...' : placeholder });
  },
});
