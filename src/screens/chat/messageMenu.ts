import type { ChatMessage } from '../../foundation/chatMessage';
import { chatOperations } from './chatOperations';

export const messageMenu = chatOperations({
  onMessagePress(_message: ChatMessage): void {},

  onLongMessagePress(_message: ChatMessage): void {},
});
