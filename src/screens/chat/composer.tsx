import type { ReactNode } from 'react';
import { IconButton, TextInput } from 'react-native-paper';
import { phone } from '../../platform/phone';
import { chatOperations } from './chatOperations';
import { InputToolbar } from './kit/InputToolbar';

export const composer = chatOperations({
  customInputToolbar(): ReactNode {
    return <InputToolbar composer={this.renderComposer()} send={this.renderSend()} />;
  },

  renderComposer(): ReactNode {
    const { placeholder, text } = this.state;
    return <TextInput dense value={text} placeholder={placeholder} onChangeText={this.chatInputChanged} />;
  },

  renderSend(): ReactNode {
    return <IconButton icon="send" accessibilityLabel="Send" onPress={this._sendText} />;
  },

  _sendText(): void {
    const id = phone.crypto.uuid();
    this.onSendMessage([
      {
        _id: id,
        key: id,
        text: this.state.text,
        createdAt: new Date(),
        user: {},
        direction: 'outgoing',
        contentType: 'text/plain',
        metadata: {},
      },
    ]);
  },

  /** Why nothing can be sent from this phone. */
  noKeyInputToolbar(): ReactNode {
    return null;
  },

  toggleEmojiPicker(): void {},

  handleEmojiSelected(_emoji: string): void {},

  renderFullSizeToggle(): ReactNode {
    return null;
  },
});
