import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { PasswordChanged } from '../../accounts/PasswordChanged';
import type { ChatMessage } from '../../foundation/chatMessage';
import { PicturesWait } from './bubbles/HtmlPicture';
import { lacksPrivateKey } from './chatModes';
import { chatOperations } from './chatOperations';
import { DatePeriodBar } from './datePeriodBar';
import { MessageList } from './kit/MessageList';
import { Note } from './kit/Note';
import { LoadingVeil, ProcessingVeil } from './veils';

const nothing: readonly ChatMessage[] = [];

export const chatLayout = chatOperations({
  _draw(): ReactNode {
    const { gettingSharedAsset, keyboardOverlap, messagesLoading } = this.state;
    return (
      <PicturesWait value={this.props.isStrangersChat}>
        <View style={[styles.screen, { paddingBottom: keyboardOverlap }]}>
          {this.showChat ? this._drawChat() : null}
          {messagesLoading ? <LoadingVeil /> : null}
          {gettingSharedAsset ? <ProcessingVeil /> : null}
          {this.renderFullScreenImage()}
          {this.renderVideoPlayer()}
          {this.renderFullScreenHtml()}
          {this.renderFullScreenLocation()}
          {this.renderDialogs()}
        </View>
      </PicturesWait>
    );
  },

  _drawChat(): ReactNode {
    const { focusedMessages, messageMenu, showScrollSideButtons } = this.state;
    return (
      <>
        {this._choosesPeriod ? (
          <DatePeriodBar pills={this._datePills} selected={this.state} onSelect={this._selectPeriod} />
        ) : null}
        <View style={styles.list}>
          {this._isGallery ? this.renderGallery() : this._drawMessages()}
          {this._isEmpty() ? <Note>{this._whyEmpty()}</Note> : null}
          {focusedMessages && !messageMenu ? this.renderFocusedMessagesControls() : null}
          {(showScrollSideButtons || focusedMessages) && !messageMenu && !this._isGallery
            ? this.renderScrollingControls()
            : null}
        </View>
        {this.props.signInAnew ? <PasswordChanged signInAnew={this.props.signInAnew} /> : null}
        {this._drawToolbar()}
        {this.renderEmojiPicker()}
      </>
    );
  },

  _drawMessages(): ReactNode {
    return (
      <MessageList
        ref={this.chatListRef}
        messages={this._visibleRows(this._listedMessages())}
        settings={this._rowSettings()}
        renderRow={this.renderMessage}
        renderDay={this.renderDay}
        shouldUpdateRow={this.shouldUpdateMessage}
        canLoadEarlier={this._canLoadEarlier()}
        isLoadingEarlier={this.state.isLoadingEarlier}
        onLoadEarlier={this.loadEarlierMessages}
        isTyping={this.state.isTyping}
        onScroll={this.onScroll}
        onDrag={this.closeEmojiPicker}
        onView={this.onViewableItemsChanged}
      />
    );
  },

  _drawToolbar(): ReactNode {
    if (this._isGallery) return null;
    if (lacksPrivateKey(this.props.keys)) return this.noKeyInputToolbar();
    return this._chatIsReadOnly() || this.props.audioArmed ? null : this.customInputToolbar();
  },

  /** Picked pictures take the conversation's place until they are sent, and a voice memo has the screen for itself. */
  _listedMessages(): readonly ChatMessage[] {
    const { focusedMessages, gettingSharedAsset, sharingMessages } = this.state;
    const { isAudioRecording, recordingFile } = this.props;
    if (gettingSharedAsset || isAudioRecording || recordingFile) return nothing;
    if (focusedMessages) return this._asTheyAre(focusedMessages, this.renderMessages);
    return sharingMessages.length > 0 ? sharingMessages : this.filteredMessages;
  },

  /** While messages are on their way, nobody knows. */
  _isEmpty(): boolean {
    const { gettingSharedAsset, messagesLoading } = this.state;
    const { isAudioRecording, recordingFile, totalMessageExceeded } = this.props;
    const isBusy = messagesLoading || gettingSharedAsset || isAudioRecording || recordingFile !== null;
    return !isBusy && this._listedMessages().length === 0 && (totalMessageExceeded || this._choosesPeriod);
  },

  /** What is filtered comes from the whole conversation, but words are looked for only in what is loaded. */
  _whyEmpty(): string {
    const { isFilterCut, messagesCategoryFilter, pinned, totalMessageExceeded } = this.props;
    if (isFilterCut) return 'Nothing found among the latest messages of this time. Choose a shorter period.';
    if (!this._choosesPeriod) return 'No messages yet';
    const isWhole = totalMessageExceeded || pinned || messagesCategoryFilter !== null || this.state.dateYear !== null;
    if (this._isGallery) return messagesCategoryFilter === 'image' ? 'No images' : 'No videos';
    return isWhole ? 'Nothing found' : 'Nothing found among the latest messages. Choose a year to look further back.';
  },

  _canLoadEarlier(): boolean {
    const { dateYear, focusedMessages, sharingAssets } = this.state;
    const { messagesCategoryFilter, pinned, totalMessageExceeded } = this.props;
    // What is filtered comes whole.
    const isWhole = totalMessageExceeded || pinned || messagesCategoryFilter !== null || dateYear;
    if (isWhole || this.isAnonymous || sharingAssets.length > 0) return false;
    return !focusedMessages && this._listedMessages().length > 0;
  },
});

const styles = StyleSheet.create({
  screen: { flex: 1, minHeight: 0 },
  list: { flex: 1, minHeight: 0 },
});
