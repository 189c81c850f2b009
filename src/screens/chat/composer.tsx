import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { darkMode } from '../../core/ui/darkMode';
import { PlatformToggle } from '../../core/ui/PlatformToggle';
import { phone } from '../../platform/phone';
import { chatOperations } from './chatOperations';
import { AnsweredMessage } from './composing/AnsweredMessage';
import { composerColors } from './composing/composerColors';
import { CustomActions } from './composing/CustomActions';
import { fullSizeLabel } from './composing/fullSizeLabel';
import { MessageField } from './composing/MessageField';
import { NoKeyBanner } from './composing/NoKeyBanner';
import { ToolbarButton } from './composing/ToolbarButton';
import { InputToolbar } from './kit/InputToolbar';

const SENDS = '#2196F3';

export const composer = chatOperations({
  customInputToolbar(): ReactNode {
    const { replyingTo, sharingMessages } = this.state;
    const hasAction = !replyingTo && (sharingMessages.length > 0 || this._isVoiceMemo);
    return (
      <InputToolbar
        action={hasAction ? this.renderCustomActions() : null}
        composer={this.renderComposer()}
        send={this.renderSend()}
      />
    );
  },

  /** One is being recorded, or waits to be sent. */
  get _isVoiceMemo(): boolean {
    return this.props.isAudioRecording || this.props.recordingFile !== null;
  },

  renderCustomActions(): ReactNode {
    const { recordAudio, recordingFile, selectedContact } = this.props;
    return (
      <CustomActions
        sendingImage={this.state.sharingMessages.length > 0}
        deleteSharingAssets={this.deleteSharingAssets}
        recordingFile={recordingFile}
        recordAudio={recordAudio}
        selectedContact={selectedContact}
      />
    );
  },

  renderComposer(): ReactNode {
    const { emojiPickerVisible, placeholder, replyingTo, text } = this.state;
    // It may have been opened only since.
    const answered = replyingTo && (this._byId(this.filteredMessages).get(replyingTo._id) ?? replyingTo);
    const { field, icon } = composerColors();
    return (
      <View style={[styles.composer, { backgroundColor: field }]}>
        {answered ? <AnsweredMessage message={answered} onClose={this._endReply} /> : null}
        <View style={styles.line}>
          {this._isVoiceMemo ? (
            <View style={styles.margin} />
          ) : (
            <ToolbarButton
              icon={emojiPickerVisible ? 'keyboard-outline' : 'emoticon-happy-outline'}
              label={emojiPickerVisible ? 'Keyboard' : 'Emoji'}
              color={icon}
              onPress={this.toggleEmojiPicker}
            />
          )}
          <MessageField
            field={this.textInputRef}
            text={text}
            placeholder={replyingTo ? 'Reply with...' : placeholder}
            isEditable={!this._isVoiceMemo}
            onChange={this.chatInputChanged}
            onSend={this._sendWritten}
            onFocus={this.closeEmojiPicker}
          />
        </View>
      </View>
    );
  },

  _endReply(): void {
    phone.keyboard.dismiss();
    this.textInputRef.current?.blur();
    this._write({ replyingTo: null });
  },

  /** What can be done with what the bar is about. With nothing in it, there are other things to send. */
  renderSend(): ReactNode {
    const { replyingTo, sharingMessages, text } = this.state;
    const { isAudioRecording, recordAudio, recordingFile, sendAudioFile } = this.props;
    if (sharingMessages.length > 0)
      return <ToolbarButton icon="send" label="Send" color={SENDS} onPress={this._sendWritten} />;
    if (isAudioRecording)
      return <ToolbarButton icon="stop" label="Stop recording" color="#E53935" onPress={recordAudio} />;
    if (recordingFile)
      return <ToolbarButton icon="send" label="Send voice message" color={SENDS} onPress={sendAudioFile} />;
    if (!text && !replyingTo) return this._renderAttaching();
    const color = text ? SENDS : composerColors().icon;
    return <ToolbarButton icon="send" label="Send" color={color} onPress={this._sendWritten} />;
  },

  _renderAttaching(): ReactNode {
    const { call, canRecordAudio, recordAudio } = this.props;
    const { icon: color } = composerColors();
    return (
      <>
        <ToolbarButton icon="camera" label="Take a photo or video" color={color} onPress={this.aquireFromCamera} />
        <ToolbarButton
          icon="paperclip"
          label="Attach photos or videos"
          hint="Hold it for other files"
          color={color}
          onPress={this.launchImageLibrary}
          onHold={() => void this._pickDocument()}
        />
        {canRecordAudio && !call ? (
          <ToolbarButton icon="microphone" label="Record a voice message" color="green" onPress={recordAudio} />
        ) : null}
      </>
    );
  },

  /** Why nothing can be sent from this phone. */
  noKeyInputToolbar(): ReactNode {
    return <NoKeyBanner />;
  },

  toggleEmojiPicker(): void {
    this._pendingReactionTarget = null;
    if (this.state.emojiPickerVisible) {
      this.setState({ emojiPickerVisible: false }, () => this.textInputRef.current?.focus());
    } else {
      phone.keyboard.dismiss();
      this.setState({ emojiPickerVisible: true });
    }
  },

  /** Several may be picked before the screen is drawn again. */
  handleEmojiSelected(emoji: string): void {
    const target = this._pendingReactionTarget;
    if (!target) return this._write({ text: this._draft.text + emoji });
    this.closeEmojiPicker();
    this.quickReact(target, emoji);
  },

  /** One for all that waits to be sent. */
  renderFullSizeToggle(): ReactNode {
    const { fullSize, sharingMessages } = this.state;
    return (
      <PlatformToggle
        value={fullSize}
        onValueChange={(wanted) => this.setState({ fullSize: wanted })}
        label={fullSizeLabel(sharingMessages)}
        labelStyle={{ color: darkMode.getTheme().bubbleOutgoingText }}
      />
    );
  },
});

const styles = StyleSheet.create({
  composer: { borderRadius: 22, overflow: 'hidden' },
  line: { flexDirection: 'row', alignItems: 'flex-end' },
  margin: { width: 16 },
});
