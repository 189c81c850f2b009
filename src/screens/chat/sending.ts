import type { ChatMessage } from '../../foundation/chatMessage';
import { chatOperations } from './chatOperations';

export const sending = chatOperations({
  onSendMessage(messages: ChatMessage[]): void {
    const { selectedContact } = this.props;
    if (!selectedContact) return;
    for (const message of messages) void this.props.sendMessage(selectedContact.uri, message);
    this.setState({ text: '', texting: false, replyingTo: null });
  },

  quickReact(_message: ChatMessage, _emoji: string): void {},

  sendEditedMessage(_message: ChatMessage, _text: string): void {},
});
